/*
 * Sends the runner's changes to the service and has the affected days read again if they succeed;
 * a failed change leaves the list as it is. While a change is under way its rows are listed in
 * `changing`, until the reading that follows has ended. Linking and unlinking undo each other, and
 * so do merging and taking apart. Where a row disappears, the focus is handed on before the
 * reading starts, so that the heir is known when the list changes.
 */
import { shallowRef } from 'vue'
import { undoToastOptions, useCalendarEntryActions } from '@/training/changing/entry-actions'
import type { TrainSet } from '@/lib/api/records'
import type { DateKey } from '@/lib/time'
import { useConfirmDialog } from '@/lib/confirm'
import { toast } from '@/lib/toast'
import {
  daysBetweenDates,
  isActivityEntry,
  type ActivityEntry,
  planEntryKey,
  type PlanEntry,
  type PlanLink,
  type TrainingEntry,
} from '@/training/entries/entries'
import { personalTrainSetIdOf, teamTrainSetIdOf } from '@/training/entries/plan-match'
import { invalidateTraining } from '@/training/reading'
import { canPair } from './pairing'
import { activityKey, neighbourKeyOf, recordKey, useRowFocus } from './rows'

/** Enough to tell a plan from all others */
export type PlanRef = Pick<PlanLink, 'id' | 'source'>
type Days = readonly DateKey[]

/**
 * The source is compared too, since an id alone doesn't tell a team plan from a personal one. Null
 * equals no plan.
 */
export const isSamePlan = (a: PlanRef | null, b: PlanRef) => a?.id === b.id && a.source === b.source

/** Changes to the runner's training. After each one that succeeds, the weeks that it affects are read again. */
export function useRecordChanges(
  entries: () => readonly TrainingEntry[],
  planOf: (plan: PlanRef) => TrainSet | undefined,
) {
  const service = useCalendarEntryActions()
  const { confirm } = useConfirmDialog()
  const passFocus = useRowFocus(entries)

  const activities = () => entries().filter(isActivityEntry)
  // A plan that isn't loaded gives an empty list, which callers flatten away, so it adds no day.
  const dayOf = (plan: PlanRef) => planOf(plan)?.date ?? []
  // The activity's own day and its plan's, which may differ: an activity of the 10th linked with a
  // plan of the 12th needs both read again.
  const daysOf = ({ date, plan }: ActivityEntry): Days => [date, ...(plan ? [dayOf(plan)].flat() : [])]

  // The latest reading. It starts out resolved, so a change that fails before any reading stops
  // dimming its rows at once.
  let reading: Promise<unknown> = Promise.resolve()
  function invalidateDays(days: Days) {
    reading = invalidateTraining({ days })
  }
  /** The rows that are dimmed: their change is being sent, or its result is being read. */
  const changing = shallowRef<readonly string[]>([])
  // Returns the answer as soon as the change is done, while the rows stay dimmed until the reading
  // ends. Two overlapping changes list a shared row twice, and each removes one copy, so the row
  // stays dimmed until both have finished.
  async function whileChanging<Answer>(rows: readonly string[], change: () => Promise<Answer>) {
    changing.value = [...changing.value, ...rows]
    try {
      return await change()
    } finally {
      // `reading` is looked up only now, after the change had its chance to replace it. Waiting
      // for it here would hold back the answer.
      void reading.finally(() => {
        const others = [...changing.value]
        for (const row of rows) others.splice(others.indexOf(row), 1)
        changing.value = others
      })
    }
  }

  // ---- Pairing ----

  async function link(plan: PlanRef, activityId: number, days: Days) {
    // The same days are passed on, so an undo refreshes what the change did, and can itself be
    // undone.
    const undo = () => unlink(plan, activityId, days)
    await whileChanging([planEntryKey(plan), activityKey(activityId)], async () => {
      if (await service.pairActivityWithPlan(plan, activityId, undo)) invalidateDays(days)
    })
  }
  async function unlink(plan: PlanRef, activityId: number, days: Days) {
    const undo = () => link(plan, activityId, days)
    await whileChanging([activityKey(activityId)], async () => {
      if (await service.unpairActivity(plan.id, activityId, undo)) invalidateDays(days)
    })
  }

  /** Does nothing if the two can't be linked any more. */
  async function pairWith(plan: PlanEntry, activityId: number) {
    // Looks the activity up again by its id, since it may have gone or got a plan since it was
    // offered.
    const activity = activities().find(({ id }) => id === activityId)
    if (!activity || !canPair(plan, activity)) return
    const daysApart = daysBetweenDates(plan.date, activity.date)
    // On the same day the question is skipped.
    const isWanted =
      daysApart === 0 ||
      (await confirm({
        title: '日期对不上，确定要配对吗？',
        description: `计划排在 ${plan.date}，这次训练在 ${activity.date}，相差 ${daysApart} 天。配对之后这次训练会计入这节计划的完成度。`,
        confirmText: '仍然配对',
      }))
    if (isWanted) await link(plan, activityId, [plan.date, activity.date])
  }

  async function unpair(activity: ActivityEntry) {
    const { trainResult } = activity.raw
    // A team plan takes precedence over a personal one. Without either id nothing is sent.
    const teamId = teamTrainSetIdOf(trainResult)
    const id = teamId ?? personalTrainSetIdOf(trainResult)
    if (id) await unlink({ id, source: teamId ? 'team' : 'personal' }, activity.id, daysOf(activity))
  }

  // ---- One activity ----

  async function changeVisibility(activity: ActivityEntry, visibility: 'PRIVATE' | 'TEAM') {
    await whileChanging([recordKey(activity)], async () => {
      if (await service.changeVisibility(activity.id, visibility)) invalidateDays([activity.date])
    })
  }

  async function remove(activity: ActivityEntry) {
    const key = recordKey(activity)
    // Must be found while the row is still on the page; afterwards the key would have no position,
    // and the first row would be returned.
    const next = neighbourKeyOf(key)
    await whileChanging([key], async () => {
      if (!(await service.deleteActivity(activity.id))) return
      passFocus(key, next)
      invalidateDays(daysOf(activity))
    })
  }

  // ---- Activities that are one workout ----

  async function join(ids: readonly number[], days: Days): Promise<boolean> {
    // Without an id the merge didn't happen: the result is false, and the caller keeps its
    // selection.
    const id = await service.mergeActivities(ids, days)
    if (!id) return false
    // The merged activity has a row of its own, which takes over the focus from the first chosen
    // one.
    passFocus(activityKey(ids[0]!), activityKey(id))
    invalidateDays(days)
    const undo = undoToastOptions(() => takeApart(id, days))
    toast.success(`已把 ${ids.length} 条合成一条`, undo)
    return true
  }
  async function takeApart(id: number, days: Days) {
    const parts = await service.unmergeActivity(id)
    if (!parts) return
    const ids = parts.map(({ trainResult }) => trainResult.id)
    if (ids[0]) passFocus(activityKey(id), activityKey(ids[0]))
    // The parts may lie on days that the merged activity doesn't show. The first ten characters of
    // a part's timestamp are its day.
    const allDays = [...days, ...parts.map(({ trainResult }) => trainResult.date.slice(0, 10))]
    invalidateDays(allDays)
    toast.success(`已拆回 ${ids.length} 条`)
  }
  /** Resolves to whether they were merged. */
  function merge(chosen: readonly ActivityEntry[]) {
    const ids = chosen.map(({ id }) => id)
    return whileChanging(ids.map(activityKey), () => join(ids, chosen.flatMap(daysOf)))
  }
  async function split(activity: ActivityEntry) {
    const isWanted = await confirm({
      title: '拆开合并？',
      description: '合并后加上的名称、体感、笔记和照片会一并清除，无法恢复。',
      confirmText: '拆开',
      variant: 'destructive',
    })
    if (isWanted) await whileChanging([recordKey(activity)], () => takeApart(activity.id, daysOf(activity)))
  }

  // ---- Plans ----

  /** Call it after plans were deleted. The activities that belonged to them stay, without a plan. */
  function plansAreGone(plans: readonly PlanRef[]) {
    // Finds the activities by the links that the list still holds, so this must run before the
    // list is read again. Their days are added because they can differ from those of the plans.
    const linked = activities().filter(({ plan }) => plans.some((gone) => isSamePlan(plan, gone)))
    invalidateDays([...plans.flatMap(dayOf), ...linked.map(({ date }) => date)])
  }
  /** Resolves to whether they are gone. */
  function deletePlans(ids: readonly number[]): Promise<boolean> {
    // The ids are those of personal plans; naming the source keeps a team plan with the same id
    // out of the matching.
    const plans = ids.map((id) => ({ id, source: 'personal' }) as const)
    return whileChanging(plans.map(planEntryKey), async () => {
      const count = await service.deletePlans(ids)
      // Null means failure and keeps the selection. Zero counts as success, only without a
      // message.
      if (count === null) return false
      if (count) toast.success(`已删除 ${count} 节计划`)
      plansAreGone(plans)
      return true
    })
  }

  return { changing, pairWith, unpair, changeVisibility, remove, merge, split, deletePlans, plansAreGone }
}
