/*
 * Tests when `Prompts` puts a question to the runner, on a faked clock that starts at a fixed
 * noon. `begin` prepares the service, signs in and mounts the component; each test then moves the
 * clock, changes the view or hides the page, and reads the open dialog through `dialogText`.
 * Answers from the service take real time, so their effects are awaited with `expect.poll`.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { setNotificationDigestEnabled } from '@/inbox/digest'
import { activityPlanMatchApi, type ActivityPlanMatch } from '@/lib/api/plan-match'
import { trainingReminderPreferencesApi } from '@/lib/api/preferences'
import { trainingKeys } from '@/lib/api/schedule'
import type { ViewKey } from '@/lib/navigation'
import { definePanel } from '@/lib/panels'
import { queryClient } from '@/lib/requests/read'
import { isTodayShown } from '@/home/today-shown'
import { runnerId } from '@/lib/session'
import { pageChange } from '@/lib/leaving'
import StartupQuestions from '@/settings/sheet/StartupQuestions.vue'
import Prompts from './Prompts.vue'

const NOON = '2026-12-23T12:00:00+08:00'
/**
 * How many milliseconds the page is left alone before a question is expected.
 */
const CALM = 3000
const LOOK_EVERY = 30_000
const HALF_AN_HOUR = 30 * 60_000

beforeEach(() => {
  // With `shouldAdvanceTime` the fake clock also follows real time, so polling and requests do not
  // hang between the explicit jumps. Timing functions that are not listed stay real.
  vi.useFakeTimers({
    now: Date.parse(NOON),
    shouldAdvanceTime: true,
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'],
  })
})
afterEach(async () => {
  await signPageOut()
  vi.useRealTimers()
})

/**
 * A dialog whose state is not `open` does not count, even if it is still in the document.
 */
const dialogText = () => document.querySelector('[role=dialog][data-state=open]')?.textContent
const press = (text: string) =>
  [...document.querySelectorAll('[role=dialog] button')]
    .find((button): button is HTMLElement => button.textContent.includes(text))!
    .click()

/** Starts with two questions due: whether a run was a planned session, and how the latest activity felt. */
async function begin(view: ViewKey = 'home') {
  const runner = clientFor(await startService(), 'runner')
  const { activityId } = (await runner<{ activityId: number }>('POST', '/sample/put-off-run')).data
  await signPageInAs('runner')
  // The digest comes before the other two questions in `PROMPTS`, so it is switched off lest it be
  // shown first.
  setNotificationDigestEnabled(runnerId.value!, false)
  await trainingReminderPreferencesApi.update(true)
  const pending = async () => (await activityPlanMatchApi.pending()).data
  // Leaves the prepared run as the only pending match, so that one answer later empties the list.
  for (const match of await pending()) if (match.activityId !== activityId) await answer(match, 'DISMISS')
  // Stays false until the queries have settled, so that the tests start from a known moment.
  isTodayShown.value = false
  const prompts = mount(Prompts, { props: { view, isReading: false } })
  const matchKey = [runnerId.value, ...trainingKeys.match(activityId)]
  await expect.poll(() => queryClient.getQueryData(matchKey)).toBeTruthy()
  await expect.poll(() => queryClient.isFetching()).toBe(0)
  // The runner has just looked at something, so a question may appear once the page has been left alone.
  pageChange.value = {}
  dispatchEvent(new Event('pointerdown'))
  isTodayShown.value = true
  return { pending, prompts }
}
const answer = ({ activityId, revision }: ActivityPlanMatch, action: 'DISMISS' | 'UNPLANNED') =>
  activityPlanMatchApi.act(activityId, { action, revision })

/** Hides the page, and shows it again after `ms`. */
function leaveFor(ms: number) {
  const state = vi.spyOn(document, 'visibilityState', 'get')
  state.mockReturnValue('hidden')
  document.dispatchEvent(new Event('visibilitychange'))
  // This moves the date without firing any timer, as if the page had slept while it was hidden.
  vi.setSystemTime(Date.now() + ms)
  // Restored before the event, so that listeners no longer read `hidden`.
  state.mockRestore()
  document.dispatchEvent(new Event('visibilitychange'))
}

test('a runner who is idle on the home view is asked one question, and the next one only at another visit', async () => {
  // While this field has the focus, even a calm home view brings no question.
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  const { pending, prompts } = await begin('training')
  await vi.advanceTimersByTimeAsync(LOOK_EVERY)
  await prompts.setProps({ view: 'home' })
  await vi.advanceTimersByTimeAsync(CALM)
  expect(dialogText()).toBeUndefined()

  field.blur()
  // Now only the view stands in the way: the field is blurred and the page is left alone, but
  // `training` is not `home`.
  await prompts.setProps({ view: 'training' })
  dispatchEvent(new Event('pointerdown'))
  await vi.advanceTimersByTimeAsync(CALM)
  expect(dialogText()).toBeUndefined()
  await prompts.setProps({ view: 'home' })
  await expect.poll(dialogText).toContain('训练计划匹配')
  press('结构识别')
  await expect.poll(dialogText).toContain('关联后日历记为已完成')
  press('完成')
  await expect.poll(pending).toEqual([])
  await expect.poll(dialogText).toBeUndefined()

  // The question about the feeling is still due, yet it must wait until the runner has been away
  // for half an hour.
  await vi.advanceTimersByTimeAsync(LOOK_EVERY)
  expect(dialogText()).toBeUndefined()
  leaveFor(HALF_AN_HOUR)
  await vi.advanceTimersByTimeAsync(CALM)
  await expect.poll(dialogText).toContain('练完感觉如何？')
})

test('a question that was answered elsewhere closes by itself', async () => {
  const { pending } = await begin()
  await vi.advanceTimersByTimeAsync(CALM)
  await expect.poll(dialogText).toContain('是这节，连起来')
  // The answer goes straight to the API, so the open dialog closes only once the component has
  // looked again.
  await answer((await pending())[0]!, 'UNPLANNED')
  await vi.advanceTimersByTimeAsync(LOOK_EVERY)
  await expect.poll(dialogText).toBeUndefined()
})

test('no question appears while a panel that the runner has opened is still loading', async () => {
  await begin()
  let arrive = () => {}
  const loading = new Promise<{ default: object }>((resolve) => {
    // The executor of a promise runs at once, so `arrive` is already the real function when the
    // panel opens.
    arrive = () => resolve({ default: {} })
  })
  definePanel('slow', () => loading).open()
  await vi.advanceTimersByTimeAsync(2 * CALM)
  expect(dialogText()).toBeUndefined()
  arrive()
  // The calm is counted from the arrival: nothing after 1500 ms, the question by 4500 ms.
  await vi.advanceTimersByTimeAsync(CALM / 2)
  expect(dialogText()).toBeUndefined()
  await vi.advanceTimersByTimeAsync(CALM)
  await expect.poll(dialogText).toContain('是这节，连起来')
})

test('questions that the runner switches off in the settings are no longer asked', async () => {
  const { prompts } = await begin('training')
  // Undoes what `begin` set, so that both switches start on and can be seen to go off.
  setNotificationDigestEnabled(runnerId.value!, true)
  const settings = mount(StartupQuestions)
  await expect.poll(() => settings.findAll('[role=switch][aria-checked=true]')).toHaveLength(2)
  for (const shown of settings.findAll('[role=switch]')) await shown.trigger('click')
  await settings
    .findAll('button')
    .find((button) => button.text() === '不弹')!
    .trigger('click')
  await expect.poll(() => settings.findAll('[role=switch][aria-checked=false]')).toHaveLength(2)
  await expect.poll(() => queryClient.isFetching()).toBe(0)
  await prompts.setProps({ view: 'home' })
  await vi.advanceTimersByTimeAsync(2 * CALM)
  // Another prompt may be open here; only the ones that were switched off are ruled out.
  expect(dialogText() ?? '').not.toMatch(/训练计划匹配|感觉如何|消息/)
  // Choosing a period brings back the question about the plan match, while both switches stay off.
  await settings
    .findAll('button')
    .find((button) => button.text() === '7 天')!
    .trigger('click')
  await vi.advanceTimersByTimeAsync(CALM)
  await expect.poll(dialogText).toContain('训练计划匹配')
})
