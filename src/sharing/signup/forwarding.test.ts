/*
 * Checks what the share dialog of a sign-up tells the runner inside a simulated mini-program. One
 * test forwards the same card twice, first with a working postMessage and then with one that
 * throws, and compares the status texts. The fake host is shared by both rounds, so their order
 * matters.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import '../../../service/fake-host.ts'
import SignupShareDialog from './SignupShareDialog.vue'

vi.hoisted(() => sessionStorage.setItem('fake-host.kind', 'mini-program'))
afterEach(signPageOut)

test('a mini-program without a share page lets the runner forward the sign-up, and the dialog says if it refuses the title', async () => {
  await startService()
  await signPageInAs('member')
  // Returning false plays the part of a mini-program that lacks the share page.
  fakeHost.answers.miniProgram!.navigateTo = () => false
  const { miniProgram } = (globalThis as unknown as { wx: { miniProgram: Record<string, unknown> } }).wx
  async function forward() {
    const card = { title: '周六长距离', startAt: null } as InstanceType<
      typeof SignupShareDialog
    >['$props']['card']
    const page = mount(SignupShareDialog, {
      props: { open: true, teamId: 501, messageId: 7, card },
      attachTo: document.body,
    })
    // The button is looked up in the whole document, not in the mounted wrapper, hence also
    // attachTo.
    const button = () =>
      [...document.querySelectorAll('button')].find((one) => one.textContent === '分享到微信群')
    await expect.poll(button).toBeTruthy()
    button()!.click()
    await expect.poll(() => document.querySelector('[role="status"]')?.textContent).toContain('转发到群聊')
    // Read before unmounting, which would take the status away; the next round must not find this
    // one's button or text.
    const text = document.querySelector('[role="status"]')!.textContent
    page.unmount()
    await flushPromises()
    return text
  }
  expect(await forward()).not.toContain('默认标题')
  miniProgram.postMessage = () => {
    throw new Error('postMessage:fail')
  }
  expect(await forward()).toContain('将使用默认标题，点开仍为当前活动')
})
