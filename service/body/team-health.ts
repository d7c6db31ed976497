import type { TeamInjury, TeamInjuryBoard } from '../../src/lib/api/injuries.ts'
import type { MemberStatusBoard } from '../../src/lib/api/status.ts'
import { daysBetween, isDateKey, shiftDateKey } from '../../src/lib/time.ts'
import { mayRunWith } from '../../src/training/body/injury.ts'
import { todayOf } from '../people.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { visibilityFor } from '../visibility/visibility.ts'
import { managesTeam, mayRespondToInjuries, type Team } from '../teams/teams.ts'
import { visibleGroups } from '../teams/training-groups.ts'
import type { World } from '../world.ts'
import { injuriesOf, injuryRecord, type Injury } from './injuries.ts'
import { sharedBodyOf } from './status.ts'

/** The health of a team's members, as far as each of them shares it with the viewer */

export function memberStatuses(world: World, team: Team, viewerId: number): MemberStatusBoard {
  const everybody = [...team.members.keys()]
  const members = everybody.flatMap((userId) => {
    const shared = sharedBodyOf(world, viewerId, userId, [team])
    return shared ? [{ userId, ...shared.status }] : []
  })
  return {
    canView: true,
    memberCount: everybody.length,
    // Viewers may always see themselves, but are only counted and listed here if the other members may see them, too.
    sharedMemberCount: members.filter(({ userId }) => userId !== viewerId || isShown(world, team, userId))
      .length,
    members: members.filter(({ userId }) => userId !== viewerId || isShown(world, team, userId)),
  }
}

/** Stands for a member who has no other relation to the runner */
const ANYBODY = -1
const isShown = (world: World, team: Team, userId: number) =>
  visibilityFor(world, ANYBODY, userId, [team]).body

/** `running` are the members who may run, `fit` those without any injury, as far as the viewer may know. */
export function membersToInvite(world: World, team: Team, viewerId: number) {
  const everybody = [...team.members.keys()]
  const known = everybody.map((userId) => {
    const { body, injuries } = visibilityFor(world, viewerId, userId, [team])
    const open = injuriesOf(world, userId).filter(({ status }) => status !== 'RECOVERED')
    return { userId, open: body || injuries ? open : [] }
  })
  const those = (found: typeof known) => found.map(({ userId }) => userId)
  return {
    everybody,
    running: those(known.filter(({ open }) => mayRunWith(open))),
    fit: those(known.filter(({ open }) => !open.length)),
  }
}

const RECENT_DAYS = 7

/** Has the runner reported the injury, written a note or felt worse since somebody else last responded? */
function awaitsAnswer({ userId, events }: Injury): boolean {
  const [last] = [...events]
    .reverse()
    .filter(
      ({ kind, authorId, trend }) =>
        authorId !== userId ||
        kind === 'OPENED' ||
        kind === 'NOTE' ||
        (kind === 'CHECKIN' && trend === 'WORSE'),
    )
  return last?.authorId === userId
}

function nextRaceOf(world: World, userId: number) {
  const today = todayOf(world, userId)
  const [next] = profileOf(world, userId)
    .raceGoals.filter(({ targetRaceDate }) => isDateKey(targetRaceDate) && targetRaceDate >= today)
    .sort((one, other) => (String(one.targetRaceDate) < String(other.targetRaceDate) ? -1 : 1))
  return next
    ? {
        raceName: String(next.targetRaceName ?? next.raceType ?? '比赛'),
        raceInDays: daysBetween(today, String(next.targetRaceDate)),
      }
    : { raceName: null, raceInDays: null }
}

export function teamInjuries(world: World, team: Team, viewerId: number): TeamInjuryBoard {
  const memberCount = team.members.size
  // Admins see this list only if the captain lets them respond to injuries. Other members see what is shared with the
  // whole team.
  if (managesTeam(team, viewerId) && !mayRespondToInjuries(team, viewerId))
    return { canView: false, sharedMemberCount: 0, memberCount, items: [], recentlyRecovered: [] }
  const sharing = [...team.members.keys()].filter(
    (userId) => userId !== viewerId && visibilityFor(world, viewerId, userId, [team]).injuries,
  )
  const { groups } = visibleGroups(world, team, viewerId)
  const boardItem = (injury: Injury): TeamInjury => ({
    injury: { ...injuryRecord(world, injury, viewerId), awaitingResponse: awaitsAnswer(injury) },
    trainingGroupName: groups.find(({ userIds }) => userIds.includes(injury.userId))?.name ?? null,
    ...nextRaceOf(world, injury.userId),
  })
  const all = sharing.flatMap((userId) => injuriesOf(world, userId))
  const isRecent = ({ userId, recoveredOn }: Injury) =>
    recoveredOn !== null && recoveredOn > shiftDateKey(todayOf(world, userId), -RECENT_DAYS)
  return {
    canView: sharing.length > 0 || managesTeam(team, viewerId),
    sharedMemberCount: sharing.length,
    memberCount,
    items: all.filter(({ status }) => status !== 'RECOVERED').map(boardItem),
    recentlyRecovered: all
      .filter(({ status }) => status === 'RECOVERED')
      .filter(isRecent)
      .map(boardItem),
  }
}
