/*
 * Mounts the subscription dialog against a started service, with a clipboard that rejects each
 * write, and waits for the error toast.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { toast as sonner } from 'vue-sonner'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import CalendarSubscribeDialog from './CalendarSubscribeDialog.vue'

afterEach(async () => {
  vi.unstubAllGlobals()
  await signPageOut()
})

test('if the browser refuses to copy the link, the runner is told so', async () => {
  // The feed is created before the dialog is mounted, so that there is a link to copy.
  await clientFor(await startService(), 'runner')('POST', '/schedule/calendar-feed')
  await signPageInAs('runner')
  const refuse = () => Promise.reject(new Error('not-allowed'))
  // Spreading copies own properties only, and `userAgent` usually sits on the prototype, so it is
  // given explicitly.
  vi.stubGlobal('navigator', { ...navigator, userAgent: '', clipboard: { writeText: refuse } })

  const dialog = mount(CalendarSubscribeDialog, { props: { open: true }, attachTo: document.body })
  // Searches the whole document anew at each poll, as the button may appear late.
  const copy = () =>
    [...document.querySelectorAll('button')].find((one) => one.textContent.trim() === '复制链接')
  await expect.poll(copy).toBeTruthy()
  copy()!.click()
  await expect.poll(() => sonner.getHistory().at(-1)).toMatchObject({ type: 'error', title: /^复制失败/ })
  dialog.unmount()
})
