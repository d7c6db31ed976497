import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { updatedSessionName } from '../../src/training/session/reps.ts'
import type { PlanSession } from '../plan-maker/records.ts'
import { detailsOf } from '../runs/plan-sessions.ts'
import { weekOf } from './plan-days.ts'
import { daysOf, type SavedPlan } from './saved-plans.ts'

/**
 * Edits, new paces and changes in the calendar make new versions of a planned session, each with its words. What the
 * runner writes later goes to the version that the plan has now, and to the first, to which 恢复原版 leads. All have the
 * same key, the day and place for which the session was first planned: the calendar has it once at most.
 */
export interface SessionVersion {
  /** Such as `2027-01-15 0` */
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

/** What runners write about a session; `source` is "AI" until they do. */
const WORDS = ['source', 'name', 'description', 'planSkipped', 'scheduledTime', 'location'] as const

/** Copies the words in which `after` differs from `before` to another version of the session. */
function passWords(saved: SavedPlan, version: PlanSession, before: TrainSetDetails, after: TrainSetDetails) {
  const now = calendarDetails(saved, version)
  const isChanged = (word: (typeof WORDS)[number]) => (before[word] ?? null) !== (after[word] ?? null)
  const details = {
    ...now,
    ...Object.fromEntries(WORDS.filter(isChanged).map((word) => [word, after[word]])),
  }
  // A session always has a name: without the runner's, the coach's. Its numbers follow the workout.
  if (isChanged('name'))
    details.name = after.name
      ? updatedSessionName(after.name, after.trainTask, now.trainTask)
      : detailsByCoach(saved, version).name
  saved.versions.set(version, { key: keyOf(saved, version), details })
}

/** Passes what the runner has written in a save to the first version, to which 恢复原版 leads. */
export function writeWords(saved: SavedPlan, key: string, before: TrainSetDetails, after: TrainSetDetails) {
  const first = sessionWithKey(saved, key, saved.first)
  if (!first) return
  // A name that was saved with another workout may only describe that one, such as 轻松跑 4 公里. So may the name of a
  // session that the runner has turned into another kind, such as 和小李骑车: then it has no purpose any more.
  const mayFit = before.planCoach === after.planCoach && after.purpose
  passWords(saved, first, before, mayFit || !after.name ? after : { ...after, name: before.name })
}

/** Adds a version with other segments or paces, and with the runner's words. */
export function addVersion(saved: SavedPlan, before: PlanSession, after: PlanSession) {
  if (saved.versions.has(after)) return
  saved.versions.set(after, { key: keyOf(saved, before) })
  passWords(saved, after, detailsByCoach(saved, before), calendarDetails(saved, before))
}
