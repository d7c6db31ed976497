import { teamTrainSetIdOf, personalTrainSetIdOf } from '../entries/plan-match'
import { fitOf, SAME } from '../entries/likeness'
import {
  isDone,
  isPlanned,
  isStillOpen,
  type CalendarSession,
  type DoneSession,
  type PlannedSession,
} from './sessions'

/** A run that was done for no session, and the session that it may have been. */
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

/** With several of both, nobody can tell which belong together; what one run plainly was isn't offered to another. */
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

/** Whoever has taken a link away has said that it wasn't that session: it leaves a null. */
const isUnasked = ({ entry }: DoneSession) => {
  const { correspondingTrainSetId: own, correspondingTeamTrainSetId: teams } = entry.raw.trainResult
  return own !== null && teams !== null
}

const MOST_MINUTES_EARLY = 120

/** Whoever jogs in the morning still has the evening's session before him. */
const isBefore = (run: DoneSession, plan: PlannedSession) =>
  run.startMinute !== null &&
  (plan.startMinute === null
    ? plan.isAfternoon && !run.isAfternoon
    : run.startMinute < plan.startMinute - MOST_MINUTES_EARLY)

/** The runs that plainly were a session, though nobody has linked them: each was at most one. */
export function likelyRuns(
  plans: readonly PlannedSession[],
  done: readonly DoneSession[],
  isToday: boolean,
): Map<PlannedSession, DoneSession> {
  const open = plans.filter(({ outcome, completion }) => !completion && isStillOpen(outcome))
  const free = done.filter((run) => !run.isMinor && isFree(run) && isUnasked(run))
  const pairs = open
    .flatMap((plan) => free.map((run) => ({ plan, run, fit: fitOf(plan.entry.details, run.entry.raw) })))
    .filter(({ plan, run, fit }) => fit >= SAME && !(isToday && isBefore(run, plan)))
    .sort((a, b) => b.fit - a.fit)
  const found = new Map<PlannedSession, DoneSession>()
  const taken = new Set<DoneSession>()
  for (const { plan, run } of pairs) {
    if (found.has(plan) || taken.has(run)) continue
    found.set(plan, run)
    taken.add(run)
  }
  return found
}
