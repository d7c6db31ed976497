import { createHash } from 'node:crypto'
import type { ActivityPlanMatch, MatchPlan, PlanMatchAction } from '../../src/lib/api/plan-match.ts'
import { type TrainSet } from '../../src/lib/api/records.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { daysBetween, shiftDateKey } from '../../src/lib/time.ts'
import { pairKey } from '../../src/training/days/claims.ts'
import { CERTAIN_MATCH, matchScoreOf, POSSIBLE_MATCH } from '../../src/training/entries/likeness.ts'
import { normalizeSportType } from '../../src/training/workout/sport.ts'
import { todayOf } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { changeActivity, replaceRecord, trainSetWithId, withLaps, type Diary } from './diary.ts'
import { linkRuns, unlinkRuns } from './linking.ts'

/** Finds the planned session that a run fulfilled. The calendar uses the same link. */

/** What the runner decided, besides the link */
interface Verdict {
  confirmedId?: number
  change?: { originalPlan: MatchPlan; changedPlan: MatchPlan }
}

/** By activity id; an empty one means that the runner dismissed the question. */
const verdicts = worldPart('plan-match-verdicts', () => new Map<number, Verdict>())

/** A run may fulfil a session that was planned up to so many days before or after it. */
export const MAX_DAYS_APART = 2
/** After so many days, the runner isn't asked about a run's match any more. */
const DAYS_TO_DECIDE = 30

const daysApart = ({ date }: TrainSet, activity: Activity) => Math.abs(daysBetween(date, dayOf(activity)))
const isRun = ({ details }: TrainSet) => normalizeSportType(details?.activityType ?? 'RUN') === 'RUN'
export const isMatchOpen = (world: World, { userId }: Diary, activity: Activity) =>
  daysBetween(dayOf(activity), todayOf(world, userId)) < DAYS_TO_DECIDE

/** A team's session is only suggested for runs on its day. */
function isStillOpen({ activities }: Diary, session: TrainSet, activity: Activity): boolean {
  if (!session.teamId) return !session.correspondingTrainResultId
  const wasRun = activities.some(({ item }) => item.trainResult.correspondingTeamTrainSetId === session.id)
  return !wasRun && session.date === dayOf(activity)
}

/** Does the session rather belong to a run of its own day that isn't linked yet? */
function hasRunOfItsDay(diary: Diary, sessions: readonly TrainSet[], session: TrainSet): boolean {
  const sameDay = sessions.filter(({ date }) => date === session.date)
  return diary.activities.some((activity) => {
    const { id, correspondingTrainSetId, correspondingTeamTrainSetId, markedUnplanned } =
      activity.item.trainResult
    return (
      dayOf(activity) === session.date &&
      !(correspondingTrainSetId || correspondingTeamTrainSetId || markedUnplanned) &&
      !diary.unlinked.has(pairKey(id, session.id)) &&
      likeliest(diary, sameDay, activity) === session
    )
  })
}

/** Of the sessions that haven't been run yet, the one most like this run; of several, the one nearest in time */
function likeliest(diary: Diary, sessions: readonly TrainSet[], activity: Activity): TrainSet | undefined {
  const run = withLaps(activity)
  const candidates = sessions
    .filter((session) => isStillOpen(diary, session, activity))
    .map((session) => ({ session, fit: Math.min(matchScoreOf(session.details, run), CERTAIN_MATCH) }))
    .filter(({ fit }) => fit >= POSSIBLE_MATCH)
    .filter(({ session }) => session.date === dayOf(activity) || !hasRunOfItsDay(diary, sessions, session))
  candidates.sort((a, b) => b.fit - a.fit || daysApart(a.session, activity) - daysApart(b.session, activity))
  return candidates[0]?.session
}

// ---- The match ----

export const matchPlanOf = ({ id, teamId, date, details }: TrainSet): MatchPlan => ({
  id,
  teamId: teamId ?? null,
  name: details?.name ?? null,
  date,
  details: details ?? null,
})

/**
 * Null if the activity isn't a run. `withOthers` are the team sessions in which the runner takes part, in the version
 * for their group.
 */
export function matchOf(
  world: World,
  diary: Diary,
  activity: Activity,
  withOthers: readonly TrainSet[],
): ActivityPlanMatch | null {
  const { id, activityType, correspondingTrainSetId, correspondingTeamTrainSetId, markedUnplanned } =
    activity.item.trainResult
  if (normalizeSportType(activityType) !== 'RUN') return null
  const verdict = verdicts(world).get(id)
  const around = [...diary.trainSets, ...withOthers]
    .filter((session) => isRun(session) && daysApart(session, activity) <= MAX_DAYS_APART)
    .sort((one, other) => one.date.localeCompare(other.date))
  const linked = correspondingTrainSetId ? trainSetWithId(diary, correspondingTrainSetId) : undefined
  const isTaken = markedUnplanned || correspondingTeamTrainSetId
  const session = linked ?? (isTaken ? undefined : likeliest(diary, around, activity))
  const isSameDay = session?.date === dayOf(activity)
  const canStillChange = isMatchOpen(world, diary, activity)
  const fits = session !== undefined && matchScoreOf(session.details, withLaps(activity)) >= CERTAIN_MATCH
  const change = linked && verdict?.change?.originalPlan.id === linked.id ? verdict.change : null
  // If the id is null, a link was removed, so the runner has decided, too.
  const isUndecided = !verdict && correspondingTrainSetId === undefined
  const isWaiting = session !== undefined && !isSameDay && canStillChange && isUndecided
  const match = {
    activityId: id,
    band: linked && (fits || !canStillChange) ? 'AUTO' : fits ? 'REVIEW' : 'CHANGE',
    basis: session ? (isSameDay ? 'SAME_DAY' : 'NEARBY_DAY') : null,
    // Links to a session on another day are never automatic.
    confirmed: linked !== undefined && (verdict?.confirmedId === linked.id || !isSameDay),
    changed: change !== null,
    canChange: session !== undefined && canStillChange && !verdict?.change,
    notificationPending: isWaiting,
    notificationKind: isWaiting ? 'NEW' : null,
    activityDate: dayOf(activity),
    plan: session ? matchPlanOf(session) : null,
    originalPlan: change?.originalPlan ?? null,
    changedPlan: change?.changedPlan ?? null,
    alternatives: around.map(matchPlanOf),
  }
  return { ...match, revision: createHash('sha256').update(JSON.stringify(match)).digest('hex').slice(0, 16) }
}

// ---- What the runner says ----

/** Applies the runner's decision about their own sessions. Returns an error code, or null. */
export function decidePlanMatch(
  world: World,
  diary: Diary,
  activity: Activity,
  match: ActivityPlanMatch,
  { action, planId, details }: PlanMatchAction,
): string | null {
  const { id, correspondingTrainSetId: linkedId } = activity.item.trainResult
  const verdict = verdicts(world).get(id)
  const say = (more: Verdict) => void verdicts(world).set(id, { ...verdict, ...more })

  if (action === 'DISMISS') {
    say({})
    return null
  }
  if (match.changed || (action === 'CHANGE' && verdict?.change)) return 'plan-match-already-changed'
  if (action === 'UNPLANNED') {
    const standing = changeActivity(diary, activity, { markedUnplanned: true })
    if (linkedId) unlinkRuns(diary, linkedId, [standing])
    return null
  }

  if (action !== 'CONFIRM' && action !== 'SELECT' && action !== 'CHANGE') return 'invalid-request'
  const session = planId ? trainSetWithId(diary, planId) : undefined
  if (!session || !isRun(session)) return 'plan-match-invalid-plan'
  const isMatched = session.id === match.plan?.id && !match.plan.teamId
  if (!isMatched && daysApart(session, activity) > MAX_DAYS_APART) return 'plan-match-outside-date-window'
  if (!isMatched && action !== 'SELECT') return 'plan-match-invalid-plan'
  if (action === 'CHANGE' && !match.canChange) return 'plan-match-change-unavailable'
  if (action === 'CHANGE' && !isRecord(details)) return 'invalid-request'

  const originalPlan = matchPlanOf(session)
  const changedPlan = { ...originalPlan, name: details?.name, details }
  say({ confirmedId: session.id, ...(action === 'CHANGE' && { change: { originalPlan, changedPlan } }) })
  linkRuns(diary, session.id, [changeActivity(diary, activity, { markedUnplanned: null })])
  return null
}

// ---- For tests ----

/** Unlinks the latest linked run and moves its session to the day before, so that the runner is asked about it. */
export function moveSessionBeforeLastRun(diary: Diary) {
  const isPlanned = ({ item: { trainResult } }: Activity) =>
    trainResult.activityType === 'RUN' && trainSetWithId(diary, trainResult.correspondingTrainSetId ?? 0)
  const run = diary.activities.filter(isPlanned).at(-1)!
  const session = trainSetWithId(diary, run.item.trainResult.correspondingTrainSetId!)!
  const plan = { date: shiftDateKey(session.date, -1), correspondingTrainResultId: null }
  replaceRecord(diary.trainSets, session, { ...session, ...plan, completionPercentage: null })
  changeActivity(diary, run, { correspondingTrainSetId: undefined })
  return { activityId: run.item.trainResult.id, sessionId: session.id }
}
