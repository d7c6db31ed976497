import { teamTrainSetIdOf, personalTrainSetIdOf } from '../entries/plan-match'
import { isDone, isPlanned, type CalendarSession, type DoneSession, type PlannedSession } from './sessions'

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

/** With several of both, nobody can tell which belong together. */
export function findClaimPairs(sessions: readonly CalendarSession[]): ClaimPair[] {
  const plans = sessions
    .filter(isPlanned)
    .filter(({ isRun, plan, completion }) => isRun && plan.id && !completion)
  const runs = sessions.filter(isDone).filter((run) => run.isRun && !run.isMinor && isFree(run))
  if (plans.length > 1 && runs.length > 1) return []
  return plans.flatMap((plan) => runs.map((run) => ({ plan, run })))
}
