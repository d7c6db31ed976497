import { answerWith, dataOf } from '@/lib/requests/envelope'
import type { TrainSet } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { askToOverwrite } from '@/lib/form'
import { runnerId } from '@/lib/session'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { loadProposals } from '@/training/plan/proposals'
import { isSameTrainTask } from '../run/task-nodes'
import { normalizedTask } from '../tree/stored-tree'
import { mergedSession } from './merging'

/**
 * Reads sessions as they are stored now: another device may have changed one since it was opened, or an earlier attempt
 * may already have created it.
 */

/** How far to look around the old day, because the session may have been moved. Most are found in the first step. */
const SEARCHED_DAYS = [14, 183]

async function ownSessions(dateFrom: DateKey, dateTo = dateFrom): Promise<TrainSet[]> {
  const range = { dateFrom, dateTo, userId: runnerId.value! }
  return (await dataOf(scheduleApi.querySchedule(range))).soloTrainSets
}

/** Undefined if the session isn't on that day */
export const findSessionOnDay = async (id: number, date: DateKey): Promise<TrainSet | undefined> =>
  (await ownSessions(date)).find((session) => session.id === id)

/** Returns `opened` if the session isn't found: it was probably deleted, and the service then refuses to change it. */
export async function rereadSession(opened: TrainSet): Promise<TrainSet> {
  const day = opened.date.slice(0, 10)
  for (const days of SEARCHED_DAYS) {
    const sessions = await ownSessions(shiftDateKey(day, -days), shiftDateKey(day, days))
    const found = sessions.find(({ id }) => id === opened.id)
    if (found) return found
  }
  return opened
}

/** A proposed session with the details that the proposal has now; if it is gone, returns `opened` unchanged */
export async function rereadProposedSession(opened: TrainSet): Promise<TrainSet> {
  const proposals = await dataOf(loadProposals())
  return { ...opened, details: (proposals.find(({ id }) => id === opened.id) ?? opened).details }
}

/** For `overLatest`. If both versions changed the same thing, asks whether to overwrite it; null if not. */
export async function mergeWithLatest(edited: TrainSet, opened: TrainSet, now: TrainSet) {
  const { conflicts, ...merged } = mergedSession(edited, opened, now)
  return !conflicts.length || (await askToOverwrite(conflicts)) ? merged : null
}

/** `findSent` for a new session */
export async function findSentSession(
  [{ date, details }]: readonly [Partial<TrainSet>, ...unknown[]],
  isNew: (one: TrainSet) => boolean,
) {
  const written = (await ownSessions(date!)).find(
    (set) =>
      set.details?.name === details?.name &&
      set.details?.activityType === details?.activityType &&
      isSameTrainTask(normalizedTask(set.details?.trainTask), normalizedTask(details?.trainTask)) &&
      isNew(set),
  )
  return written && answerWith(written)
}
