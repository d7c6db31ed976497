import type { TeamSharingLevel } from '../../src/lib/api/preferences.ts'
import { canFriendSeeTraining } from '../friendships.ts'
import { sharingOf } from './health-sharing.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import type { Activity } from '../runs/activity.ts'
import { sessionWithId } from '../teams/sessions.ts'
import { commonTeams, mayRespondToInjuries, type Team } from '../teams/teams.ts'
import { sharingLevel } from './training-sharing.ts'
import type { World } from '../world.ts'

/** What one person may see of another */
export interface Visibility {
  isOwn: boolean
  /** The summary of their health */
  body: boolean
  /** Every night's values */
  nights: boolean
  /** Injuries, with the notes about them */
  injuries: boolean
  /** Whether one of the teams that see these injuries lets the viewer respond to them, see `mayRespondToInjuries` */
  mayRespond: boolean
  /** Activities that aren't private: all, only those linked to the team's sessions, or none */
  training: TeamSharingLevel
  isOfTeamPlan: (trainSetId: number) => boolean
  fitness: boolean
  stamina: boolean
  bestEfforts: boolean
}

/** For `through`: only what the person shares with friends */
export const AS_FRIEND: readonly Team[] = []

/**
 * What `viewerId` may see of `ownerId`, by what the latter shares with friends and with the teams that both are in.
 * `through` limits it to what is shared with certain teams.
 */
export function visibilityFor(
  world: World,
  viewerId: number,
  ownerId: number,
  through?: readonly Team[],
): Visibility {
  const isOwn = viewerId === ownerId
  const teams =
    through?.filter(({ members }) => members.has(ownerId)) ?? commonTeams(world, viewerId, ownerId)
  const asFriend = !through?.length && canFriendSeeTraining(world, ownerId, viewerId)
  const { summary, nights, injuries } = sharingOf(world, ownerId)
  const areTeammates = teams.length > 0
  const body = isOwn || (areTeammates && summary)
  const levels = teams.map(({ id }) => sharingLevel(world, ownerId, id))
  const planning = teams.filter((_, place) => levels[place] !== 'NONE')
  const seeingInjuries = teams.filter((team) => {
    const scope = injuries.get(team.id)
    return scope === 'TEAM' || (scope === 'ADMINS' && mayRespondToInjuries(team, viewerId))
  })
  const { shareFitnessWithTeam, shareStaminaWithTeam, shareBestEffortsWithTeam } = profileOf(world, ownerId)
  const isShown = (choice: unknown) => isOwn || ((areTeammates || asFriend) && choice !== false)
  return {
    isOwn,
    body,
    nights: isOwn || (body && teams.some(({ id }) => nights.has(id))),
    injuries: isOwn || seeingInjuries.length > 0,
    mayRespond: !isOwn && seeingInjuries.some((team) => mayRespondToInjuries(team, viewerId)),
    training:
      isOwn || asFriend
        ? 'FULL'
        : ((['FULL', 'MATCHED'] as const).find((level) => levels.includes(level)) ?? 'NONE'),
    isOfTeamPlan: (trainSetId) => planning.some(({ id }) => id === sessionWithId(world, trainSetId)?.teamId),
    fitness: isShown(shareFitnessWithTeam),
    stamina: isShown(shareStaminaWithTeam),
    bestEfforts: isShown(shareBestEffortsWithTeam),
  }
}

/** Only the runner sees their own private activities. */
export const isHiddenFrom = ({ isOwn }: Pick<Visibility, 'isOwn'>, { item }: Activity): boolean =>
  !isOwn && item.trainResult.visibility === 'PRIVATE'

export function canSeeActivity(
  visibility: Pick<Visibility, 'isOwn' | 'training' | 'isOfTeamPlan'>,
  activity: Activity,
): boolean {
  const { isOwn, training, isOfTeamPlan } = visibility
  const { correspondingTeamTrainSetId } = activity.item.trainResult
  if (isOwn) return true
  if (isHiddenFrom(visibility, activity) || training === 'NONE') return false
  return training === 'FULL' || isOfTeamPlan(Number(correspondingTeamTrainSetId))
}
