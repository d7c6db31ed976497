/*
 * Follows the link to a sign-up through useSignupLink, signed in as the captain: first with
 * strangers let in, then with that switched off.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { useSignupLink } from './useSignupLink'

afterEach(signPageOut)

test('the link to a sign-up has the team’s invite code only if the captain lets strangers join', async () => {
  await startService()
  await signPageInAs('captain')
  let link: ReturnType<typeof useSignupLink>
  // The composable runs in the setup of a component that renders nothing, so that it has a
  // lifecycle.
  const page = mount({
    setup() {
      link = useSignupLink({ teamId: 501, messageId: 7 })
      return () => null
    },
  })
  await expect.poll(() => link.mayLetIn.value).toBe(true)
  await link!.makeSure()
  await expect.poll(() => link.joinable.value).toBe(true)
  // Kept as a plain string, because the link changes once letsIn is switched off.
  const open = link!.link.value

  link!.letsIn.value = false
  expect(link!.joinable.value).toBe(false)
  expect(link!.link.value.length).toBeLessThan(open.length)
  // Being shorter and a prefix shows that the invite code is at the end and the rest stays the
  // same.
  expect(open.startsWith(link!.link.value)).toBe(true)
  page.unmount()
})
