/*
 * Mounts the record actions around a small list of activities, backed by the test service, and
 * works them through their menus, dialogs and messages. Each row's text says whether its activity
 * has a plan, so the tests can read the outcome of a change from the page. The state of the
 * confirm dialog is shared, which lets a test answer a question without finding its buttons.
 */
import { mount } from '@vue/test-utils'
import { toast as notices } from 'vue-sonner'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { useConfirmDialog } from '@/lib/confirm'
import { post } from '@/lib/requests/requests'
import { markToastHostReady } from '@/lib/toast'
import { provideTrainingList } from '@/records/training-list'
import { isActivityEntry, type ActivityEntry } from '@/training/entries/entries'
import ActivityItem from './ActivityItem.vue'
import { canJoinMerge, isMerged } from './merge-selection'
import RecordActions from './RecordActions.vue'

markToastHostReady()
/** In the weeks before this day there is a race that can be merged with its warm-up. */
beforeEach(() => void vi.setSystemTime('2026-12-23T12:00:00+08:00'))
afterEach(async () => {
  await signPageOut()
  vi.useRealTimers()
})

/** The activities of the last weeks, each saying whether it has a plan. */
async function openList() {
  await startService()
  await signPageInAs('runner')
  // Assigned during the component's setup, so `activities` can be called only after `mount`.
  let list!: ReturnType<typeof provideTrainingList>
  const activities = () => list.entries.value.filter(isActivityEntry)
  const Page = defineComponent(() => {
    list = provideTrainingList()
    const { entries, shown, plans, thisMonday } = list
    // Passed as the slot and called while rendering, so the rows follow the list when it is read
    // again.
    const rows = () =>
      activities().map((activity) =>
        h(ActivityItem, { key: activity.id, activity }, () => (activity.planned ? '有计划' : '没有计划')),
      )
    return () =>
      h(
        RecordActions,
        { entries: entries.value, shown: shown.value, plans: plans.value, thisMonday: thisMonday.value },
        rows,
      )
  })
  // The page must be in the document, because rows, buttons and the merge bar are looked up there.
  const page = mount(Page, { attachTo: document.body })
  // The list loads after mounting; the tests pick their activities from it right away, so they
  // must wait for it.
  await expect.poll(() => activities().length).toBeGreaterThan(5)

  const rowOf = ({ id }: { id: number }) => page.find(`[data-record="activity-${id}"]`)
  // Searches the whole document, not just the mounted page, and clicks the first button or menu
  // item that contains the text. It waits up to a minute for one to appear.
  async function press(text: string) {
    const button = await vi.waitUntil(
      () =>
        [...document.querySelectorAll<HTMLElement>('button, [role=menuitem]')].find(({ textContent }) =>
          textContent?.includes(text),
        ),
      60_000,
    )
    button.click()
  }
  async function choose(activity: ActivityEntry, action: string) {
    await rowOf(activity).get('[aria-label=更多操作]').trigger('click')
    await press(action)
  }
  return { activities, rowOf, press, choose }
}

test('before an activity is linked with a plan of another day, the runner is asked', async () => {
  const { activities, rowOf, press, choose } = await openList()
  const { confirmState, handleConfirm, handleCancel } = useConfirmDialog()
  const activity = activities().find(({ planned, isRun }) => !planned && isRun)!
  await choose(activity, '配对计划')
  // Picks the first plan whose button mentions a difference in days, so the question about the
  // dates has to follow.
  await press('差 ')
  await expect.poll(() => confirmState.title).toBe('日期对不上，确定要配对吗？')
  expect(confirmState.description).toContain(`这次训练在 ${activity.date}，相差 `)
  handleCancel()
  // Opens the choice of plans again after the refusal; the row must still say that it has no plan.
  await choose(activity, '配对计划')
  expect(rowOf(activity).text()).toBe('没有计划')

  await press('差 ')
  await expect.poll(() => confirmState.open).toBe(true)
  handleConfirm()
  await expect.poll(() => rowOf(activity).text()).toBe('有计划')
})

test('a refused merge says why and keeps the selection; a successful one can be undone at once, and the runner is asked before it is split', async () => {
  const { activities, rowOf, choose } = await openList()
  const before = activities().map(({ id }) => id)
  // Pairs each activity with the first other one that could join it in a merge. The pairs are
  // flattened, so the first two items belong together: if 3 goes with 7, the list begins with 3,
  // 7.
  const [first, second] = activities().flatMap((activity) => {
    const next = activities().find((other) => other.id !== activity.id && canJoinMerge([activity], other))
    return next ? [activity, next] : []
  }) as [ActivityEntry, ActivityEntry]
  await choose(first, '合并…')
  await rowOf(second).get('[aria-pressed]').trigger('click')

  // Makes the service refuse one merge. The first attempt below fails and the second, with the
  // same selection, goes through.
  const refusal = { path: '/statistic/train/merge', msg: 'merge-activities-corrected', times: 1 }
  await post('/sample/refuse', refusal)
  const [error, success] = [vi.spyOn(notices, 'error'), vi.spyOn(notices, 'success')]
  const merge = () => document.querySelector<HTMLElement>('[aria-label=合并训练] button:last-child')!.click()
  merge()
  await expect.poll(() => error).toHaveBeenCalledWith('含已校正记录，请先撤销校正', expect.anything())
  // The selection survives the refusal, so the second attempt needs no new choice.
  expect(document.body.textContent).toContain('已选 2 条')

  merge()
  // Two activities become one, so the list is one shorter.
  await expect.poll(() => activities()).toHaveLength(before.length - 1)
  expect(document.querySelector('[aria-label=合并训练]')).toBeNull()
  const { confirmState, handleCancel } = useConfirmDialog()
  await choose(activities().find(isMerged)!, '拆开合并')
  await expect.poll(() => confirmState.title).toBe('拆开合并？')
  // Declining the question leaves the merged activity whole, which the undo below relies on.
  handleCancel()
  // The latest success message carries the undo action. Calling it splits the activity without the
  // question that the menu asks.
  const [text, options] = success.mock.calls.at(-1)!
  expect(text).toBe('已把 2 条合成一条')
  ;(options!.action as { onClick: () => void }).onClick()
  // The parts come back with their old ids and in their old places.
  await expect.poll(() => activities().map(({ id }) => id)).toEqual(before)
})
