/*
 * Mounts the training reminder and the pace notice against a started service and follows them as a
 * runner would: wait for a text, press a button, look again. `show` prepares the service, the
 * session and the first view, while `page` and `press` work on the whole document. Two of the
 * tests also ask the service afterwards, to compare what is stored with what the page shows.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { defineComponent, h, type Component } from 'vue'
import { signPageInAs, signPageOut } from '../../tests/support/client.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import type { SampleName } from '../../service/people.ts'
import type { AthleteProfile, PaceAnchorPrompt } from '@/lib/api/profile'
import PaceAnchorNotice from './anchor/PaceAnchorNotice.vue'
import TrainingReminderDialog from './review/TrainingReminderDialog.vue'
import { useProfileReview } from './review/useProfileReview'

afterEach(signPageOut)

/**
 * The sign-in has to come before the mount, because `useProfileReview` reads the runner's id once
 * during setup. `view` is handed back so that a test can mount the component again within the same
 * session.
 */
async function show(component: Component, name: SampleName) {
  const call = clientFor(await startService(), name)
  await signPageInAs(name)
  const view = () => mount(component, { attachTo: document.body })
  return { call, view, shown: view() }
}
/**
 * Reads the whole body, so text that is rendered outside the component's own element is found too.
 */
const page = () => document.body.textContent!
/**
 * The name must match exactly after trimming, and an `aria-label` takes precedence over the text.
 * If there is no such button, the call throws and the test fails there.
 */
const press = (name: string) =>
  [...document.querySelectorAll('button')]
    .find((one) => (one.getAttribute('aria-label') ?? one.textContent!).trim() === name)!
    .click()

/**
 * Joins the dialog to the composable. `due` is read inside the render function, so the dialog is
 * rendered again when it changes.
 */
const Reminder = defineComponent(() => {
  const { due, onClose } = useProfileReview()
  return () => h(TrainingReminderDialog, { prompt: due.value, onClose })
})

test('a profile that is a month old has to be confirmed, and a confirmation that the service refuses doesn’t count', async () => {
  const { call } = await show(Reminder, 'member')
  const profile = async () => (await call<AthleteProfile>('GET', '/ai/athlete-profile')).data
  // The time before any button is pressed, against which both attempts are compared.
  const { updatedAt } = await profile()
  await expect.poll(page).toContain('已超 30 天未确认')
  // Only one refusal is requested, so the second press below can succeed.
  const refusal = { path: '/ai/athlete-profile/confirm-current', msg: 'busy', times: 1 }
  await call('POST', '/sample/refuse', refusal)
  press('暂无变化')
  // Waits until no button is disabled, so that the checks below concern the state after the
  // refusal.
  await expect.poll(() => document.querySelector('button:disabled')).toBeNull()
  expect(page()).toContain('已超 30 天未确认')
  expect((await profile()).updatedAt).toBe(updatedAt)

  press('暂无变化')
  await expect.poll(page).not.toContain('已超 30 天未确认')
  expect((await profile()).updatedAt).not.toBe(updatedAt)
})

test('a reminder that was closed does not come back while the tab is open', async () => {
  const { view, shown } = await show(Reminder, 'member')
  await expect.poll(page).toContain('复核训练档案')
  press('关闭')
  await expect.poll(page).not.toContain('复核训练档案')
  // Unmounting discards the composable's own `dismissed` value, so the second view depends on what
  // was written to session storage.
  shown.unmount()
  view()
  await flushPromises()
  expect(page()).not.toContain('复核训练档案')
})

test('a runner with neither a threshold pace nor best times is told that intensities are a rough estimate, until they dismiss the notice', async () => {
  const { view, shown } = await show(PaceAnchorNotice, 'rentian')
  await expect.poll(page).toContain('强度为粗略估算（未填阈值配速）')
  press('不再提示')
  await expect.poll(page).not.toContain('粗略估算')
  shown.unmount()
  view()
  await flushPromises()
  expect(page()).not.toContain('粗略估算')
})

test('if a recent run beats the best time in the profile, the runner is told that their best times are outdated, until they dismiss the notice', async () => {
  const { call } = await show(PaceAnchorNotice, 'member')
  await expect.poll(page).toContain('近期计时参照偏旧，可确认过往全力跑')
  press('不再提示')
  await expect.poll(page).not.toContain('近期计时参照偏旧')
  const { data } = await call<PaceAnchorPrompt>('GET', '/ai/athlete-profile/pace-anchor-prompt')
  // The dismissal is known to the service, although the faster 10 km run is still listed as a
  // candidate.
  expect(data).toMatchObject({ dismissed: true, candidates: [{ distanceKey: '10k' }] })
})
