/*
 * Exercises the deleting and merging actions against a sample service, with the page signed in as
 * a runner. Most tests first tell the service how to answer one path, start an action, and settle
 * the dialog through the shared `confirmState`. They then compare the returned value, the error
 * toasts and, for races and merges, what the service holds afterwards. The last test needs no
 * service, because it only checks how a selection is built.
 */
import { toast as notices } from 'vue-sonner'
import { expect, test, vi } from 'vitest'
import { signPageInAs } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { useConfirmDialog } from '@/lib/confirm'
import { post } from '@/lib/requests/requests'
import { athleteProfileApi } from '@/lib/api/profile'
import { scheduleApi } from '@/lib/api/schedule'
import { runnerId } from '@/lib/session'
import { todayKey } from '@/lib/time'
import { markToastHostReady } from '@/lib/toast'
import { asRecordList } from '../races/race-goals'
import { addToBatchSelection } from './batch-selection'
import { useCalendarEntryActions } from './entry-actions'

markToastHostReady()
const { confirmState, handleConfirm, handleCancel } = useConfirmDialog()

/**
 * The service must be started and the page signed in before an answer can be set for `path`. The
 * spy sits on the error toasts of the toast library, so tests see the text that the runner would
 * see.
 */
async function begin(path: string, answer: object | '') {
  await startService()
  await signPageInAs('runner')
  await post('/sample/refuse', { path, status: 200, body: answer })
  return { actions: useCalendarEntryActions(), error: vi.spyOn(notices, 'error') }
}

// The number from the service wins over the number of chosen ids, even if it is 0. Only an answer
// without a number, as in the second row, falls back to the three ids.
test.each([
  [{ code: 200, data: 2 }, 2, []],
  [{ code: 200 }, 3, []],
  [{ code: 200, data: 0 }, 0, []],
  [{ code: 500, msg: 'trainset-not-found' }, null, ['训练套装不存在']],
])('if the service answers %o, deleting three sessions returns %s', async (answer, gone, reasons) => {
  const { actions, error } = await begin('/schedule/trainset/batch-delete', answer)
  // Not awaited yet: the promise settles only once the dialog is answered, and the dialog has to
  // be open for the title check.
  const kept = actions.deletePlans([1, 2, 3])
  expect(confirmState.title).toBe('删除 3 节计划？')
  handleCancel()
  expect(await kept).toBeNull()

  const deleted = actions.deletePlans([1, 2, 3])
  handleConfirm()
  expect(await deleted).toBe(gone)
  await expect.poll(() => error.mock.calls.map(([text]) => text)).toEqual(reasons)
})

test('a merge fails if the answer contains no activity', async () => {
  const { actions, error } = await begin('/statistic/train/merge', { code: 200, msg: 'success' })
  expect(await actions.mergeActivities([1, 2], ['2026-12-20'])).toBeNull()
  await expect.poll(() => error).toHaveBeenCalledWith('操作失败，请稍后重试', expect.anything())
})

test('if the answer to a merge is lost, the merged activity is found', async () => {
  await startService()
  const userId = await signPageInAs('runner')
  const { data } = await scheduleApi.querySchedule({ dateFrom: '2020-01-01', dateTo: '2100-01-01', userId })
  const runs = data.trainResults.filter(({ trainResult }) => trainResult.activityType === 'RUN')
  const days = runs.map(({ trainResult }) => trainResult.date.slice(0, 10))
  // Finds two neighbouring runs of the same day, so that one day is enough to search for the
  // merged activity.
  const at = days.findIndex((day, index) => day === days[index + 1])
  const ids = runs.slice(at, at + 2).map(({ trainResult }) => trainResult.id)
  const { mergeActivities } = useCalendarEntryActions()
  await post('/sample/cut', { path: '/statistic/train/merge', times: 1 })
  const merged = await mergeActivities(ids, [days[at]!])
  const { trainResult } = (await scheduleApi.getTrainResultById(merged!)).data
  // Both lists are sorted, because the order of the parts doesn't matter.
  expect(trainResult.nativeMetricsJson!.merge!.trainResultIds!.sort()).toEqual(ids.sort())
})

test('deleting a race also deletes its goal, unless the service refuses to delete the race', async () => {
  const { actions } = await begin('/schedule/trainset/*', { code: 500, msg: 'busy' })
  const userId = runnerId.value!
  const { data } = await scheduleApi.querySchedule({ dateFrom: todayKey(), dateTo: '2100-01-01', userId })
  // Searching from today on matters: `deletePlan` leaves the goal of a past race alone.
  const race = data.soloTrainSets.find(({ details }) => details?.raceGoalId)!
  const hasGoal = async () =>
    asRecordList((await athleteProfileApi.getCurrentProfile()).data?.raceGoals).some(
      ({ goalId }) => goalId === race.details!.raceGoalId,
    )
  const remove = () => {
    const removed = actions.deletePlan(race)
    expect(confirmState.description).toContain('比赛目标会一并删除')
    handleConfirm()
    return removed
  }
  // Array elements are evaluated in order, so the goal is looked up after the removal has settled.
  expect([await remove(), await hasGoal()]).toEqual([false, true])
  await post('/sample/behave', {})
  expect([await remove(), await hasGoal()]).toEqual([true, false])
})

test('deleting a session that is already gone succeeds, even if the answer is empty', async () => {
  const { actions, error } = await begin('/schedule/trainset/*', '')
  const userId = runnerId.value!
  const { data } = await scheduleApi.querySchedule({ dateFrom: todayKey(), dateTo: '2100-01-01', userId })
  const session = data.soloTrainSets.find(({ details }) => !details?.raceGoalId)!
  const remove = () => {
    const removed = actions.deletePlan(session)
    handleConfirm()
    return removed
  }
  // While the session still exists, an empty answer doesn't count as success.
  expect(await remove()).toBe(false)
  await post('/sample/behave', {})
  // Deletes the session behind the back of the actions, so the next removal meets one that is
  // already gone.
  await scheduleApi.deleteTrainSet(session.id, userId)
  // Forgets the toast of the failed first attempt; the final check covers only the two later
  // removals.
  error.mockClear()
  expect(await remove()).toBe(true)
  await post('/sample/refuse', { path: '/schedule/trainset/*', status: 200, body: '' })
  expect(await remove()).toBe(true)
  expect(error).not.toHaveBeenCalled()
})

test('deleting a record without a valid id fails before the runner is asked to confirm', async () => {
  const { actions, error } = await begin('*', { code: 200 })
  // Nobody answers a dialog here, so the test would hang if one were opened.
  expect([await actions.deleteActivity(0), await actions.deleteActivity(Number.NaN)]).toEqual([false, false])
  expect(confirmState.open).toBe(false)
  await expect.poll(() => error).toHaveBeenCalledWith('记录 ID 无效，请刷新重试')
})

test('a selection holds at most 200 sessions, and none of them twice', () => {
  const ids = Array.from({ length: 250 }, (_, index) => index + 1)
  expect(addToBatchSelection([], ids)).toEqual(ids.slice(0, 200))
  // With 199 ids already chosen, the 250 offered ones add 51 new ids, of which only id 200 still
  // fits.
  expect(addToBatchSelection(ids.slice(0, 199), ids)).toEqual(ids.slice(0, 200))
})
