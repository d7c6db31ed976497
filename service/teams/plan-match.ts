import type { ActivityPlanMatch, PlanMatchAction } from '../../src/lib/api/plan-match.ts'
import { isRecord, trimmedText } from '../../src/lib/checks.ts'
import { daysBetween } from '../../src/lib/time.ts'
import { resolveMemberVariant } from '../../src/training/entries/team-plans.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { activityWithId, changeActivity, type Diary } from '../training/diary.ts'
import { pairWithTeam } from '../training/pairing.ts'
import { decide, isOpen, matchOf, MOST_DAYS_APART } from '../training/plan-match.ts'
import type { World } from '../world.ts'
import { changeOf, keepChange } from './changed-sessions.ts'
import { tellOfChange } from './session-notices.ts'
import { ownTeamSession, takesPartIn } from './sessions.ts'

/** A run may have carried out a team's session, too. */

export function matchWithTeam(world: World, diary: Diary, activity: Activity): ActivityPlanMatch | null {
  const match = matchOf(world, diary, activity)
  const { correspondingTeamTrainSetId: linkedId } = activity.item.trainResult
  const session = linkedId ? ownTeamSession(world, diary.userId, linkedId)?.session : undefined
  if (!match || !session) return match
  const { id, teamId, date, details } = resolveMemberVariant(session, diary.userId)
  const plan = { id, teamId, name: details?.name, date, details }
  const changed = changeOf(world, id, diary.userId)
  return {
    ...match,
    band: 'AUTO',
    basis: date === dayOf(activity) ? 'SAME_DAY' : 'NEARBY_DAY',
    confirmed: true,
    plan,
    changed: changed !== null,
    canChange: changed === null && isOpen(world, diary, activity),
    originalPlan: changed && plan,
    changedPlan: changed && { ...plan, name: changed.name, details: changed },
  }
}

/** Does what was asked, or tells why not. */
export function decideWithTeam(
  world: World,
  diary: Diary,
  activity: Activity,
  said: PlanMatchAction,
): string | null {
  const { action, planId, teamId, revision } = said
  const isLinked = Boolean(activity.item.trainResult.correspondingTeamTrainSetId)
  if (teamId && action === 'CHANGE') return changeForOneself(world, diary, activity, said)
  if (!teamId || action !== 'SELECT') {
    const refusal = decide(world, diary, activity, said)
    const isLetGo = !refusal && isLinked && ['UNPLANNED', 'SELECT'].includes(action)
    const standing = activityWithId(diary, activity.item.trainResult.id)!
    if (isLetGo) changeActivity(diary, standing, { correspondingTeamTrainSetId: null })
    return refusal
  }
  if (revision !== matchOf(world, diary, activity)?.revision) return 'plan-match-stale'
  const found = takesPartIn(world, diary.userId, planId) && ownTeamSession(world, diary.userId, planId!)
  if (!found) return 'plan-match-invalid-plan'
  if (Math.abs(daysBetween(found.session.date, dayOf(activity))) > MOST_DAYS_APART)
    return 'plan-match-outside-date-window'
  pairWithTeam(diary, planId!, [changeActivity(diary, activity, { markedUnplanned: null })])
  return null
}

/** The session as it was really run, once; who leads the team hears of it. */
function changeForOneself(
  world: World,
  { userId }: Diary,
  activity: Activity,
  { planId, details }: PlanMatchAction,
): string | null {
  const found = planId && ownTeamSession(world, userId, planId)
  if (!found || activity.item.trainResult.correspondingTeamTrainSetId !== planId)
    return 'plan-match-invalid-plan'
  if (changeOf(world, planId, userId)) return 'plan-match-already-changed'
  if (!isRecord(details)) return 'invalid-request'
  keepChange(world, planId, userId, details)
  tellOfChange(world, found.team, found.session, userId, trimmedText(details.name))
  return null
}
