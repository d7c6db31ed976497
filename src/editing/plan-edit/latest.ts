import { unwrapEnvelope } from '@/lib/requests/envelope'
import type { TrainSet, TrainTaskNode } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { askToOverwrite, conflictsOf, mergeFields } from '@/lib/form'
import { runnerId } from '@/lib/session'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { loadProposals } from '@/training/plan/proposals'
import { isSameTrainTask } from '../run/task-nodes'
import { normalizedTask } from '../tree/stored-tree'
import { planFormOf, type PlanForm } from './plan-form'

/** The session may have been changed on another device since it was opened, or stand already. */

/** It may have been moved to another week. */
const NEAR_DAYS = 14

async function ownSessions(dateFrom: DateKey, dateTo = dateFrom): Promise<TrainSet[]> {
  const range = { dateFrom, dateTo, userId: runnerId.value! }
  return unwrapEnvelope(await scheduleApi.querySchedule(range)).data.soloTrainSets
}

/** Undefined when it isn't there */
export const sessionNow = async (id: number, date: DateKey): Promise<TrainSet | undefined> =>
  (await ownSessions(date)).find((session) => session.id === id)

/** One that is gone is refused by the service, in its own words. */
export async function asStoredNow(opened: TrainSet): Promise<TrainSet> {
  const day = opened.date.slice(0, 10)
  const near = await ownSessions(shiftDateKey(day, -NEAR_DAYS), shiftDateKey(day, NEAR_DAYS))
  return near.find(({ id }) => id === opened.id) ?? opened
}

/** The same for what the coach has only proposed */
export async function asProposedNow(opened: TrainSet): Promise<TrainSet> {
  const proposals = unwrapEnvelope(await loadProposals()).data
  return { ...opened, details: (proposals.find(({ id }) => id === opened.id) ?? opened).details }
}

const LABELS: Partial<Record<keyof PlanForm | 'task', string>> = {
  date: '日期',
  activityType: '运动',
  name: '名称',
  description: '说明',
  task: '训练内容',
}

/** The tree editor writes a workout in a way of its own, also one that nobody has touched. */
const isSameWorkout = (one: unknown, other: unknown) =>
  isSameTrainTask(normalizedTask(one), normalizedTask(other))

interface Edited {
  form: PlanForm
  task: TrainTaskNode
}

/**
 * What is to be saved over the session as it stands now: only what was changed here. Asks where both changed the same;
 * null leaves everything as it is.
 */
export async function overLatest(
  opened: TrainSet,
  edited: Edited,
  readNow = asStoredNow,
): Promise<(Edited & { plan: TrainSet }) | null> {
  const plan = await readNow(opened)
  const [before, now] = [planFormOf(opened), planFormOf(plan)]
  const task = { before: opened.details?.trainTask, now: plan.details?.trainTask }
  const isTaskMine = !isSameWorkout(edited.task, task.before)
  const isTaskTheirs = !isSameWorkout(task.before, task.now) && task.now != null
  const conflicts: (keyof PlanForm | 'task')[] = conflictsOf(edited.form, before, now)
  if (isTaskMine && isTaskTheirs && !isSameWorkout(edited.task, task.now)) conflicts.push('task')
  if (conflicts.length && !(await askToOverwrite(conflicts.map((field) => LABELS[field])))) return null
  return {
    plan,
    form: mergeFields(edited.form, before, now),
    task: isTaskTheirs && !isTaskMine ? task.now! : edited.task,
  }
}

/** `findSent` for a new session */
export async function findSession(
  [{ date, details }]: readonly [Partial<TrainSet>, ...unknown[]],
  isNew: (one: TrainSet) => boolean,
) {
  const written = (await ownSessions(date!)).find(
    (set) =>
      set.details?.name === details?.name &&
      set.details?.activityType === details?.activityType &&
      isSameWorkout(set.details?.trainTask, details?.trainTask) &&
      isNew(set),
  )
  return written && { code: 200, data: written }
}
