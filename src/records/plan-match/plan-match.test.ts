/*
 * Runs the match panel against a started service, so that each test checks both what the page
 * shows and what the service stored. `begin` prepares a run and signs the runner in, `openPanel`
 * mounts the panel and waits for the suggestion, and the tests then press buttons by their text.
 * The last test needs no page: it checks the figures of planned sessions alone.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { activityPlanMatchApi } from '@/lib/api/plan-match'
import type { TrainResultItem, TrainTaskNode } from '@/lib/api/records'
import { useConfirmDialog } from '@/lib/confirm'
import ActivityPlanMatchPanel from './ActivityPlanMatchPanel.vue'
import { usePlanMatch } from '@/training/reading'
import { planFacts } from './texts'

const NOON = '2026-12-23T12:00:00+08:00'
// Without fake timers, this changes only the date, so polling still runs in real time. `void`
// drops the return value, which Vitest could otherwise take for a cleanup function.
beforeEach(() => void vi.setSystemTime(NOON))
afterEach(async () => {
  await signPageOut()
  vi.useRealTimers()
})

async function begin() {
  const call = clientFor(await startService(), 'runner')
  const { data } = await call<{ activityId: number; sessionId: number }>('POST', '/sample/put-off-run')
  await signPageInAs('runner')
  // Asks the service anew at each call, so a test can compare the link before and after an action.
  const linkOf = async () =>
    (await call<TrainResultItem>('GET', `/statistic/train/${data.activityId}`)).data.trainResult
      .correspondingTrainSetId
  return { ...data, linkOf }
}

/** Opens the panel as a page shows it. */
async function openPanel() {
  const world = await begin()
  // The panel gets its match through the same query as a page does, so a changed match redraws it.
  const Page = defineComponent(() => {
    const { data: match } = usePlanMatch(world.activityId)
    return () => match.value && h(ActivityPlanMatchPanel, { match: match.value })
  })
  const page = mount(Page, { attachTo: document.body })
  const press = (text: string) =>
    page
      .findAll('button')
      .find((button) => button.text().includes(text))!
      .trigger('click')
  // Buttons exist only once the match has loaded; pressing earlier would find none.
  await expect.poll(() => page.text()).toContain('是这节，连起来')
  return { ...world, page, press }
}

test('a run is linked with its likely session once the runner confirms the match', async () => {
  const { page, press, linkOf, sessionId } = await openPanel()
  await expect.poll(() => page.text()).toContain('结构识别：6 × 100 米')
  await press('是这节，连起来')
  await expect.poll(() => page.text()).toContain('已关联')
  expect(await linkOf()).toBe(sessionId)
  expect(page.findAll('button')).toHaveLength(0)
})

test('if the match was changed elsewhere meanwhile, it is read again, and the runner is asked to choose again', async () => {
  const { page, press, linkOf, activityId } = await openPanel()
  const { data } = await activityPlanMatchApi.get(activityId)
  // Changes the match without the page, which still holds the revision it read before.
  await activityPlanMatchApi.act(activityId, { action: 'DISMISS', revision: data!.revision })

  await press('换一节计划')
  expect(document.activeElement?.textContent).toBe('选择计划')
  await press('4 × 2500 米')
  await expect.poll(() => page.find('[role=alert]').text()).toBe('匹配已更新，请重选')
  await expect.poll(() => page.text()).not.toContain('选择计划')
  // The refused choice must not have linked anything; the same choice succeeds below, after the
  // match was read again.
  expect(await linkOf()).toBeUndefined()

  await press('换一节计划')
  await press('4 × 2500 米')
  await expect.poll(() => page.text()).toContain('已关联')
  expect(page.find('[role=alert]').exists()).toBe(false)
})

test('before a run is marked as extra training, the runner is asked', async () => {
  const { page, press, linkOf } = await openPanel()
  const { confirmState, handleConfirm, handleCancel } = useConfirmDialog()
  await press('这次是额外练的')
  expect(confirmState).toMatchObject({ open: true, title: '标记为额外训练？' })
  handleCancel()
  // Lets the cancelled action finish; otherwise the text could be checked before a wrong change
  // shows.
  await flushPromises()
  expect(page.text()).toContain('待确认')

  await press('这次是额外练的')
  handleConfirm()
  await expect.poll(() => page.text()).toBe('')
  expect(await linkOf()).toBe(undefined)
})

const run = (name: string, km: number, from: number, to: number): TrainTaskNode => ({
  kind: 'SINGLE',
  name,
  targetType: 'DISTANCE',
  targetValue: { targetType: 'DISTANCE', value: km, unit: 'KM' },
  intensityType: 'RUNNING_PACE',
  intensityValue: { mode: 'ABSOLUTE', from, to },
})
/**
 * The repeat count applies to all children: `reps` is 6 × (1 + 0.4) = 8.4 km, and 10.4 km with a
 * warm-up of 2 km.
 */
const group = (repeatance: number, ...children: TrainTaskNode[]) => ({ kind: 'GROUP', repeatance, children })
const easy = run('训练', 8, 310, 320)
const reps = group(6, run('训练', 1, 229, 233), run('恢复', 0.4, 400, 420))

// The easy run with strides totals 8 + 6 × 0.2 = 9.2 km and names no part. The long run names its
// 10 km part and the total of 27. The last two cases differ only in name: a title that already
// says the repetitions keeps them out of the figures.
test.each([
  [
    '有氧跑',
    group(1, easy, group(6, run('训练', 0.1, 183, 187), run('恢复', 0.1, 400, 420))),
    "9.2 公里 · 5'10–5'20/公里",
  ],
  [
    '长距离',
    group(1, run('热身', 17, 300, 310), run('训练', 10, 260, 265)),
    "10 公里 · 4'20–4'25/公里 · 共 27 公里",
  ],
  ['间歇', group(1, run('热身', 2, 300, 310), reps), "6 × 1000 米 · 3'49–3'53/公里 · 共 10.4 公里"],
  ['6 × 1000 米', group(1, run('热身', 2, 300, 310), reps), "3'49–3'53/公里 · 共 10.4 公里"],
])('the figures of the planned session %s say what it is about', (name, trainTask, facts) => {
  const details = { activityType: 'RUN', name, trainTask }
  expect(planFacts({ id: 1, date: '2026-12-22', name, details }).join(' · ')).toBe(facts)
})
