/*
 * Extends the matching of runs with planned sessions to the sessions of teams. matchWithTeam
 * offers the team sessions near a run as candidates, and describes the match as confirmed once the
 * run is linked to one. decideTeamMatch works that match out again, checks the runner's decision
 * against it, and sends it either to linkToTeam or to the matching with the runner's own plan.
 * What a member ran instead is stored apart from the team's session, which stays as it is.
 */
import type { ActivityPlanMatch, PlanMatchAction } from '../../src/lib/api/plan-match.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { isRecord, trimmedText } from '../../src/lib/checks.ts'
import { daysBetween, shiftDateKey } from '../../src/lib/time.ts'
import { resolveMemberVariant } from '../../src/training/entries/team-plans.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { activityWithId, changeActivity, type Diary } from '../training/diary.ts'
import { linkToTeamSession } from '../training/linking.ts'
import { decidePlanMatch, isMatchOpen, matchOf, matchPlanOf, MAX_DAYS_APART } from '../training/plan-match.ts'
import type { World } from '../world.ts'
import { memberVersionOf, saveMemberVersion } from './changed-sessions.ts'
import { notifyOfMemberVersion } from './session-notices.ts'
import { ownTeamSession, takesPartIn, teamSessionsOf } from './sessions.ts'

/** A run can match a session of the runner's own plan, or one of a team. */

/**
 * The runner's team sessions around the day of the run, in the version of their own group. The other groups don't
 * matter for the match.
 */
function teamSessionsAround(world: World, { userId }: Diary, activity: Activity): TrainSet[] {
  const day = dayOf(activity)
  const [from, to] = [shiftDateKey(day, -MAX_DAYS_APART), shiftDateKey(day, MAX_DAYS_APART)]
  return teamSessionsOf(world, userId, from, to).map((session) => {
    // The group has to be resolved before teamPlanGroups is cleared, because it decides which
    // details apply. The spreads make new objects, so the session itself keeps its groups.
    const { details } = resolveMemberVariant(session, userId)
    return { ...session, details: { ...details, teamPlanGroups: null } }
  })
}

export function matchWithTeam(world: World, diary: Diary, activity: Activity): ActivityPlanMatch | null {
  const match = matchOf(world, diary, activity, teamSessionsAround(world, diary, activity))
  const { correspondingTeamTrainSetId: linkedId } = activity.item.trainResult
  // The link alone isn't enough: if the session can't be found among the runner's teams any more,
  // the match is returned as matchOf made it.
  const session = linkedId ? ownTeamSession(world, diary.userId, linkedId)?.session : undefined
  if (!match || !session) return match
  // Built from the team's session in the version of the runner's group, not from what the member
  // recorded, so it can serve as originalPlan after a change.
  const plan = matchPlanOf(resolveMemberVariant(session, diary.userId))
  const changed = memberVersionOf(world, session.id, diary.userId)
  // The fields after the spread override those of the match. The rest, such as the revision that a
  // decision must repeat, comes through unchanged.
  return {
    ...match,
    band: 'AUTO',
    basis: plan.date === dayOf(activity) ? 'SAME_DAY' : 'NEARBY_DAY',
    confirmed: true,
    plan,
    changed: changed !== null,
    canChange: changed === null && isMatchOpen(world, diary, activity),
    originalPlan: changed && plan,
    changedPlan: changed && { ...plan, name: changed.name, details: changed },
  }
}

/** Newest first */
export const pendingMatches = (world: World, diary: Diary): ActivityPlanMatch[] =>
  diary.activities
    .filter((activity) => isMatchOpen(world, diary, activity))
    .flatMap((activity) => matchWithTeam(world, diary, activity) ?? [])
    .filter(({ notificationPending }) => notificationPending)
    .reverse()

/** Applies the runner's decision. Returns an error code, or null. */
export function decideTeamMatch(
  world: World,
  diary: Diary,
  activity: Activity,
  decision: PlanMatchAction,
): string | null {
  const match = matchWithTeam(world, diary, activity)
  if (!match) return 'plan-match-invalid-plan'
  // The runner may have decided on a match that looks different by now. Nothing has been written
  // yet, so the client can fetch the match again and retry.
  if (decision.revision !== match.revision) return 'plan-match-stale'
  if (decision.teamId) return linkToTeam(world, diary, activity, match, decision)
  const refusal = decidePlanMatch(world, diary, activity, match, decision)
  // Looked up again by its id, so that the link is read as it stands after decidePlanMatch.
  const standing = activityWithId(diary, activity.item.trainResult.id)!
  const wasTeamSession = !refusal && standing.item.trainResult.correspondingTeamTrainSetId
  // An accepted decision without a team ends the link to a team session, except for DISMISS, which
  // leaves it in place.
  if (wasTeamSession && decision.action !== 'DISMISS')
    changeActivity(diary, standing, { correspondingTeamTrainSetId: null })
  return refusal
}

function linkToTeam(
  world: World,
  diary: Diary,
  activity: Activity,
  { plan }: ActivityPlanMatch,
  { action, planId, details }: PlanMatchAction,
): string | null {
  const { userId } = diary
  const found = planId && ownTeamSession(world, userId, planId)
  // The suggested session can be confirmed, changed or selected. Any other needs SELECT, and the
  // runner must take part in it. A missing planId leaves found empty and is refused, too.
  const isMatched = Boolean(plan?.teamId) && plan?.id === planId
  if (!found || !(isMatched || (action === 'SELECT' && takesPartIn(world, userId, planId))))
    return 'plan-match-invalid-plan'
  const { team, session } = found
  // Applies to the suggested session as well, and counts the days in both directions.
  if (Math.abs(daysBetween(session.date, dayOf(activity))) > MAX_DAYS_APART)
    return 'plan-match-outside-date-window'
  // A change needs no confirmation first, as it goes on to link the run below. Both checks come
  // before the save, so a refused change neither uses up the one chance nor notifies anybody.
  if (action === 'CHANGE') {
    if (memberVersionOf(world, planId, userId)) return 'plan-match-already-changed'
    if (!isRecord(details)) return 'invalid-request'
    // Members can record what they really ran, but only once. The team's managers are notified.
    saveMemberVersion(world, planId, userId, details)
    notifyOfMemberVersion(world, team, session, userId, trimmedText(details.name))
  } else if (action !== 'SELECT' && action !== 'CONFIRM') return 'invalid-request'
  // Clears the mark that the run was unplanned, and links the updated activity that changeActivity
  // returns rather than the one passed in.
  linkToTeamSession(diary, planId, [changeActivity(diary, activity, { markedUnplanned: null })])
  return null
}
