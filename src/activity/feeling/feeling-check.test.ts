/*
 * Tests the question about how a run felt from two sides: the dialog that saves an answer, and the
 * composable that decides which run is due. Both work against a started service with the reminders
 * switched on first. The composables run inside small components that render nothing, since they
 * need a component's setup. What the dialog changes must also reach the settings confirmation,
 * which is mounted beside it for that reason.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { loadDisplayPreferences, setDisplayPreference } from '@/lib/account/preferences'
import { activityFeedbackApi } from '@/lib/api/activity-feedback'
import type { TrainResultItem } from '@/lib/api/records'
import type { BodyStatus } from '@/lib/api/status'
import { trainingReminderPreferencesApi } from '@/lib/api/preferences'
import { invalidate } from '@/lib/requests/read'
import { todayKey } from '@/lib/time'
import { useSettingsConfirmation } from '@/settings/confirm/useSettingsConfirmation'
import FeelingCheckDialog from './FeelingCheckDialog.vue'
import { feelingPromptsKey } from './saving'
import { useFeelingCheck } from './useFeelingCheck'

test('one press saves how a run felt, also after a failure, and another switches the question off for good', async () => {
  const call = clientFor(await startService(), 'runner')
  const userId = await signPageInAs('runner')
  await trainingReminderPreferencesApi.update(true)
  const { trainResultId: id } = (await call<BodyStatus>('GET', '/status/me/body')).data.status.recentRuns[0]!
  const isAsked = async () => (await activityFeedbackApi.prompt(id)).data!.promptEnabled
  const { data: prompt } = await activityFeedbackApi.prompt(id)
  await loadDisplayPreferences(userId)
  setDisplayPreference('settingsConfirmedAt', null)
  let settings!: ReturnType<typeof useSettingsConfirmation>
  const home = mount(defineComponent(() => ((settings = useSettingsConfirmation()), () => null)))
  const dialog = mount(FeelingCheckDialog, { props: { prompt } })
  const text = () => document.body.textContent
  // Skips disabled buttons, and throws if no enabled one has these words.
  const press = (words: string) =>
    [...document.querySelectorAll('button')]
      .find((button) => button.textContent.includes(words) && !button.disabled)!
      .click()

  await expect.poll(text).toContain('后程偏累、顶着完成')
  // Refuses a single request, so the second press succeeds without resetting the service.
  await call('POST', '/sample/refuse', { path: '/statistic/activity-feedback/*', msg: 'busy', times: 1 })
  press('较吃力')
  await expect.poll(text).toContain('保存失败，重试')
  press('较吃力')
  await expect.poll(() => dialog.emitted('close')).toHaveLength(1)
  // One press answers only the feeling. Pain stays null, which means unanswered and not a no.
  expect((await activityFeedbackApi.get(id)).data).toMatchObject({
    completionFeeling: 'HARD',
    painPresent: null,
  })

  // Saving an answer leaves the questions on, so the change checked below comes from the next
  // press.
  expect(await isAsked()).toBe(true)
  await expect.poll(() => settings.due.value?.asksFeeling).toBe(true)
  press('以后不问了')
  // Emitted events add up over the life of the mounted dialog, so its second close makes two.
  await expect.poll(() => dialog.emitted('close')).toHaveLength(2)
  expect(await isAsked()).toBe(false)
  // The settings dialog must know that the questions are off, or confirming it would switch them on again.
  await expect.poll(() => settings.due.value?.asksFeeling).toBe(false)
  home.unmount()
  dialog.unmount()
  await signPageOut()
})

test('while the runner is asked about one run, the question about a newer one waits', async () => {
  const call = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  await trainingReminderPreferencesApi.update(true)
  const runAt = (time: string) =>
    call<TrainResultItem>('POST', '/statistic/train/manual', {
      date: `${todayKey()}T${time}`,
      activityType: 'RUN',
      distanceKm: 8,
      durationSeconds: 2700,
    })
  // The start times lie at either end of today, so the second run is later than this one at
  // whatever hour the test runs.
  await runAt('00:01')
  let check!: ReturnType<typeof useFeelingCheck>
  const home = mount(defineComponent(() => ((check = useFeelingCheck()), () => null)))
  const askedOf = () => check.due.value?.trainResultId
  await expect.poll(askedOf).toBeTruthy()
  const first = askedOf()
  // Pins the current run. Without this call, `due` would simply follow the latest run.
  check.onShow()

  const { data } = await runAt('23:58')
  // The spy still calls the real method. Awaiting its result below proves that the newer run was
  // read before the test checks that the question stayed the same.
  const read = vi.spyOn(activityFeedbackApi, 'prompt')
  await invalidate(...feelingPromptsKey)
  expect(await read.mock.results[0]!.value).toMatchObject({ data: { trainResultId: data.trainResult.id } })
  expect(askedOf()).toBe(first)
  check.onClose()
  // No polling is needed: the newer run is already loaded, and closing only clears the pinned one.
  expect(askedOf()).toBe(data.trainResult.id)
  home.unmount()
  await signPageOut()
})
