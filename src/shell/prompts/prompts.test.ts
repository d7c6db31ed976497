import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { signInPage, signOutPage } from '../../../tests/support/client.ts'
import { callsOf } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { activityPlanMatchApi, type ActivityPlanMatch } from '@/lib/api/plan-match'
import { trainingReminderPreferencesApi } from '@/lib/api/preferences'
import { queryClient } from '@/lib/requests/read'
import { pageLeft } from '@/lib/leaving'
import Prompts from './Prompts.vue'

const NOON = '2026-12-23T12:00:00+08:00'
const CALM = 3000
const LOOK_EVERY = 30_000

beforeEach(() => {
  vi.useFakeTimers({
    now: Date.parse(NOON),
    shouldAdvanceTime: true,
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'],
  })
})
afterEach(async () => {
  await signOutPage()
  vi.useRealTimers()
})

const dialogText = () => document.querySelector('[role=dialog][data-state=open]')?.textContent
const press = (text: string) =>
  [...document.querySelectorAll('[role=dialog] button')]
    .find((button): button is HTMLElement => button.textContent.includes(text))!
    .click()

/** One run waits for its session, and how it felt is a question as well. */
async function begin() {
  const runner = callsOf(await startService(), 'runner')
  const { activityId } = (await runner<{ activityId: number }>('POST', '/sample/put-off-run')).data
  setActivePinia(createPinia())
  await signInPage('runner')
  await trainingReminderPreferencesApi.update(true)
  const pending = async () => (await activityPlanMatchApi.pending()).data
  for (const match of await pending()) if (match.activityId !== activityId) await answer(match, 'DISMISS')
  // The first look at the app is the runner's own.
  pageLeft.value = {}
  const prompts = mount(Prompts, { props: { view: 'training', isReading: false } })
  await expect.poll(() => queryClient.isFetching()).toBe(0)
  return { pending, prompts }
}
const answer = ({ activityId, revision }: ActivityPlanMatch, action: 'DISMISS' | 'UNPLANNED') =>
  activityPlanMatchApi.act(activityId, { action, revision })

test('one question waits for the other, and both for hands that are free', async () => {
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  const { pending, prompts } = await begin()
  await vi.advanceTimersByTimeAsync(LOOK_EVERY)
  expect(dialogText()).toBeUndefined()

  field.blur()
  dispatchEvent(new Event('pointerdown'))
  await vi.advanceTimersByTimeAsync(CALM)
  await expect.poll(dialogText).toContain('训练计划匹配')
  press('结构识别')
  await expect.poll(dialogText).toContain('关联后日历记为已完成')
  press('完成')
  dispatchEvent(new Event('pointerdown'))
  await expect.poll(pending).toEqual([])
  await expect.poll(dialogText).toBeUndefined()

  await prompts.setProps({ isReading: true })
  await vi.advanceTimersByTimeAsync(CALM)
  expect(dialogText()).toBeUndefined()
  await prompts.setProps({ isReading: false })
  await expect.poll(dialogText).toContain('练完感觉如何？')
})

test('a question that was answered elsewhere makes way by itself', async () => {
  const { pending } = await begin()
  await vi.advanceTimersByTimeAsync(CALM)
  await expect.poll(dialogText).toContain('是这节，连起来')
  await answer((await pending())[0]!, 'UNPLANNED')
  await vi.advanceTimersByTimeAsync(LOOK_EVERY)
  await expect.poll(dialogText).toContain('练完感觉如何？')
})
