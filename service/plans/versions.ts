import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { updatedSessionName } from '../../src/training/session/reps.ts'
import type { PlanSession } from '../plan-maker/records.ts'
import { detailsOf } from '../runs/plan-sessions.ts'
import { weekOf } from './plan-days.ts'
import { daysOf, type SavedPlan } from './saved-plans.ts'

/**
 * Edits, new paces and changes in the calendar make new versions of a planned session. All of them have its key: the day
 * and place for which it was first planned, such as `2027-01-15 0`. The calendar has each key of a plan once at most.
 */
export interface SessionVersion {
  key: string
  /** How this version was last in the calendar, with the runner's name and note, and 今天不练 */
  details?: TrainSetDetails
}

export const keyOf = ({ versions }: Pick<SavedPlan, 'versions'>, session: PlanSession): string =>
  versions.get(session)!.key

export const dayOfKey = (key: string): DateKey => key.slice(0, 10)

const detailsByCoach = (saved: SavedPlan, session: PlanSession) =>
  detailsOf(saved, weekOf(saved, dayOfKey(keyOf(saved, session))), session)

/** The session for the calendar: as it was last there, or else as the coach planned it */
export const calendarDetails = (saved: SavedPlan, session: PlanSession): TrainSetDetails =>
  saved.versions.get(session)!.details ?? detailsByCoach(saved, session)

/** The version that the plan has now, or in `saved.first`, to which 恢复原版 leads */
export const sessionWithKey = (saved: SavedPlan, key: string, plan = saved.plan): PlanSession | undefined =>
  daysOf({ plan })
    .flatMap(({ sessions }) => sessions)
    .find((session) => keyOf(saved, session) === key)

/** Stores how a version is in the calendar. If only its words have changed, the first version gets them, too. */
export function remember(saved: SavedPlan, session: PlanSession, { key, details }: SessionVersion) {
  const last = saved.versions.get(session)?.details
  saved.versions.set(session, { key, details })
  const first = last && last !== details && sessionWithKey(saved, key, saved.first)
  if (first && first !== session) keepWords(saved, session, first)
}

/** Passes on what the runner has written about a session, and 今天不练, to the version that replaces it. */
export function keepWords(saved: SavedPlan, before: PlanSession, after: PlanSession) {
  const { versions } = saved
  if (!versions.has(after)) versions.set(after, { key: keyOf(saved, before) })
  const { name, description = null, trainTask, source, planSkipped } = calendarDetails(saved, before)
  const [byCoach, now] = [detailsByCoach(saved, before), calendarDetails(saved, after)]
  const details = {
    ...now,
    source,
    planSkipped,
    ...(name && name !== byCoach.name && { name: updatedSessionName(name, trainTask, now.trainTask) }),
    ...(description !== byCoach.description && { description }),
  }
  versions.set(after, { key: keyOf(saved, before), details })
}
