import type { TeamSharingLevel } from '../../src/lib/api/preferences.ts'
import { showsFriendsTraining } from '../friendships.ts'
import { sharingOf } from './health-sharing.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import type { Activity } from '../runs/activity.ts'
import { sessionWithId } from '../teams/sessions.ts'
import { mayRespondToInjuries, teamsShared, type Team } from '../teams/teams.ts'
import { sharingLevel } from './training-sharing.ts'
import type { World } from '../world.ts'

/** What one person sees of another. Every answer with somebody's figures is cut to it before it leaves. */
export interface Visibility {
  isOwn: boolean
  /** How the body is, in short */
  body: boolean
  /** The same night by night */
  nights: boolean
  /** Injuries with all that was said of them */
  injuries: boolean
  /** The captain, and whom he lets, also answers to the injuries that the team sees, and changes their status. */
  mayRespond: boolean
  /** Activities that aren't private: all, only those of the team's own plan, or none */
  training: TeamSharingLevel
  isOfTheirPlan: (trainSetId: number) => boolean
  fitness: boolean
  stamina: boolean
  bestEfforts: boolean
}

/** Through no team: as a friend, who sees of the training what its runner lets friends see, and nothing of the body */
export const AS_FRIEND: readonly Team[] = []

/**
 * By what `ownerId` decided for friends and for the teams that both are in, or for those of them alone through which he is
 * looked at.
 */
export function visibilityFor(
  world: World,
  viewerId: number,
  ownerId: number,
  through?: readonly Team[],
): Visibility {
  const isOwn = viewerId === ownerId
  const teams =
    through?.filter(({ members }) => members.has(ownerId)) ?? teamsShared(world, viewerId, ownerId)
  const asFriend = !through?.length && showsFriendsTraining(world, ownerId, viewerId)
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
    isOfTheirPlan: (trainSetId) => planning.some(({ id }) => id === sessionWithId(world, trainSetId)?.teamId),
    fitness: isShown(shareFitnessWithTeam),
    stamina: isShown(shareStaminaWithTeam),
    bestEfforts: isShown(shareBestEffortsWithTeam),
  }
}

/** A private run is nobody else's, whatever is told of it or reckoned from it. */
export const isHiddenFrom = ({ isOwn }: Visibility, { item }: Activity): boolean =>
  !isOwn && item.trainResult.visibility === 'PRIVATE'

export function canSeeActivity(visibility: Visibility, activity: Activity): boolean {
  const { isOwn, training, isOfTheirPlan } = visibility
  const { correspondingTeamTrainSetId } = activity.item.trainResult
  if (isOwn) return true
  if (isHiddenFrom(visibility, activity) || training === 'NONE') return false
  return training === 'FULL' || isOfTheirPlan(Number(correspondingTeamTrainSetId))
}
