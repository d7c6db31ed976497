/*
 * Opens the join dialog with an invite code whose preview is refused, cancels it and looks at the
 * held link. After a server error the link is kept; after an answer that the code is invalid it is
 * gone.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { signInPage, signOutPage } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { holdLink, readHeldLink } from '@/lib/held-link'
import { post } from '@/lib/requests/requests'
import JoinDesk from './JoinDesk.vue'

afterEach(signOutPage)

test.each([
  [{ status: 500 }, '/the-link'],
  [{ status: 200, body: { code: 404, msg: 'invite-code-invalid' } }, null],
])('an invitation that %j was said of: closed, its link is %s', async (refusal, held) => {
  await startService()
  await signInPage('stranger')
  // Has to come before mounting, because the dialog asks for the preview without a click.
  await post('/sample/refuse', { path: '/team/invite-code/preview', ...refusal })
  holdLink('/the-link')
  mount(JoinDesk, { props: { request: { code: 'ABCDEFGH' } }, global: { plugins: [createPinia()] } })
  await expect.poll(() => document.querySelector('[role=alert]')?.textContent).toBeTruthy()
  ;[...document.querySelectorAll('button')].find((one) => one.textContent!.trim() === '取消')!.click()
  // The link is read only once the dialog has gone.
  await expect.poll(() => document.querySelector('[role=dialog]')).toBeNull()
  expect(readHeldLink()).toBe(held)
})
