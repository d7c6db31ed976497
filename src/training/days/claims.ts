import { teamTrainSetIdOf, personalTrainSetIdOf } from '../entries/plan-match'
import {
  CERTAIN_MATCH,
  completedShareOf,
  ENOUGH_DONE_SHARE,
  likeness,
  matchScoreOf,
} from '../entries/likeness'
import {
  isDone,
  isPlanned,
  isUnfinished,
  type CalendarSession,
  type DoneSession,
  type PlannedSession,
} from './sessions'

/** A run without a link, and the session that it may have been */
export interface ClaimPair {
  plan: PlannedSession
  run: DoneSession
}

const isFree = ({ entry }: DoneSession) => {
  const { trainResult } = entry.raw
  return (
    !trainResult.markedUnplanned &&
    personalTrainSetIdOf(trainResult) === null &&
    teamTrainSetIdOf(trainResult) === null
  )
}

/**
 * None if there are several plans and several runs: nobody can tell which belong together. If one run clearly was the
 * session, no other run is offered for it.
 */
export function findClaimPairs(sessions: readonly CalendarSession[]): ClaimPair[] {
  const plans = sessions
    .filter(isPlanned)
    .filter(({ isRun, plan, completion }) => isRun && plan.id && !completion)
  const runs = sessions.filter(isDone).filter((run) => run.isRun && !run.isMinor && isFree(run))
  if (plans.length > 1 && runs.length > 1) return []
  return plans.flatMap((plan) =>
    runs.filter((run) => !plan.ran || plan.ran === run).map((run) => ({ plan, run })),
  )
}

/** The key of a run and a session in `UnlinkedPairs` */
export const pairKey = (activityId: number, planId: number) => `${activityId} ${planId}`
export type UnlinkedPairs = ReadonlySet<string>
const NONE_UNLINKED: UnlinkedPairs = new Set()

const MAX_MINUTES_EARLY = 120

/** Whether a run began long before the session's start. A session without an exact start may be run at any time. */
const isBefore = (run: DoneSession, plan: PlannedSession, minutes = MAX_MINUTES_EARLY) =>
  run.startMinute !== null && plan.startMinute !== null && run.startMinute < plan.startMinute - minutes

const LONGEST_WARM_UP = { km: 10, minutes: 30 }

/**
 * A run of more than half a race's length fits the race better than any training session, unless the run was clearly
 * longer than the race or may have been its warm-up.
 */
function raceFitOf(race: PlannedSession, run: DoneSession): number {
  const share = completedShareOf(race.entry.details, run.entry.raw)
  const isWarmUp = run.km <= LONGEST_WARM_UP.km || isBefore(run, race, LONGEST_WARM_UP.minutes)
  return share > ENOUGH_DONE_SHARE && share <= 1 && !isWarmUp ? 1 + share : likeness(1, share)
}

const HALF_A_DAY = 12 * 60

/** If a run fits several sessions equally well, the nearest in time counts. */
function minutesApart(run: DoneSession, { startMinute, half, isAfternoon }: PlannedSession): number {
  if (run.startMinute === null || half === null) return HALF_A_DAY / 2
  if (startMinute !== null) return Math.abs(run.startMinute - startMinute)
  return run.isAfternoon === isAfternoon ? 0 : HALF_A_DAY
}

/**
 * Whether more than `share` of a planned run was done; for sessions with repetitions, `fit` is compared instead.
 * Always false for races, because a short run before one is a warm-up.
 */
const isMoreThan = (
  share: number,
  { isRun, isRace, facts, entry }: PlannedSession,
  run: DoneSession,
  fit: number,
) => isRun && !isRace && (facts.reps ? fit : completedShareOf(entry.details, run.entry.raw)) > share

/**
 * Finds the runs that clearly were one of the sessions, though nobody has linked them. No run counts for two sessions.
 * Today less is required: more than `share` of a planned run, unless it is a race.
 */
export function likelyRuns(
  plans: readonly PlannedSession[],
  done: readonly DoneSession[],
  isToday: boolean,
  unlinked = NONE_UNLINKED,
  share = ENOUGH_DONE_SHARE,
): Map<PlannedSession, DoneSession> {
  const unfinished = plans.filter(({ outcome, completion }) => !completion && isUnfinished(outcome))
  const free = done.filter((run) => !run.isMinor && isFree(run))
  const pairs = unfinished
    .flatMap((plan) =>
      free.map((run) => ({
        plan,
        run,
        fit: plan.isRace ? raceFitOf(plan, run) : matchScoreOf(plan.entry.details, run.entry.raw),
        apart: minutesApart(run, plan),
      })),
    )
    .filter(({ plan, run, fit }) => fit >= CERTAIN_MATCH || (isToday && isMoreThan(share, plan, run, fit)))
    .filter(({ plan, run }) => !(isToday && isBefore(run, plan)))
    .filter(({ plan, run }) => !unlinked.has(pairKey(run.entry.id, plan.plan.id)))
    .sort((a, b) => b.fit - a.fit || a.apart - b.apart || b.run.km - a.run.km)
  const found = new Map<PlannedSession, DoneSession>()
  const taken = new Set<DoneSession>()
  for (const { plan, run } of pairs) {
    if (found.has(plan) || taken.has(run)) continue
    found.set(plan, run)
    taken.add(run)
  }
  return found
}
