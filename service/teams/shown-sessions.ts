import type { PlanShareEligibility } from '../../src/lib/api/shares.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { people } from '../people.ts'
import type { Share } from '../shares.ts'
import { groupsShown } from '../training/shown.ts'
import type { World } from '../world.ts'
import { sessionSummary, validAnswers } from './session-summary.ts'
import { joinByCode, joinRecords, newCode, teamWithCode } from './joining.ts'
import { joinTeamSession, mayJoin, ownTeamSession } from './sessions.ts'
import { managesTeam, type Team } from './teams.ts'

/** A team's session that a member shows to others: who may run it with them */

/** Only who leads the team opens it to others, by a code that it may take back. */
export function openTeam(world: World, team: Team, userId: number): boolean {
  if (!managesTeam(team, userId)) return false
  if (!joinRecords(world).codes.has(team.id)) newCode(world, team)
  return true
}

/** Null where its team no longer runs it, where it is over, or closed to who asks */
function doorFor(world: World, { kind, id, userId, letsIn, updatedAt }: Share, asking: number | null) {
  const found = kind === 'team_plan' && ownTeamSession(world, userId, id)
  if (!found) return null
  const { team, session } = found
  const isMember = asking !== null && team.members.has(asking)
  const opening = joinRecords(world).codes.get(team.id)
  // A new code closes the links that were sent out with the one before it.
  const isValid = letsIn && managesTeam(team, userId) && opening && opening.madeAt <= updatedAt
  const code = isValid ? opening.code : undefined
  if (!isMember && !code) return null
  // A link that lets strangers into the team lets them into its session, too.
  const isInvited = Boolean(code)
  const isOver = sessionSummary(world, session).isOver
  const isOpen = !isOver && (isInvited || mayJoin(world, session, asking))
  // What is over is shown to those who were in.
  const takesPart = asking !== null && Boolean(session.engagedUsers?.includes(asking))
  if (isOver && !takesPart) return null
  return { team, session, isMember, code, isOpen, isInvited, takesPart }
}

const CLOSED: PlanShareEligibility = {
  joinable: false,
  alreadyParticipant: false,
  member: false,
  groupMode: false,
}

function groupsOf(world: World, { nicknames }: Team, session: TrainSet, isMember: boolean) {
  const { assignments = {} } = session.details?.teamPlanGroups ?? {}
  const namesIn = (groupId: string) =>
    Object.keys(assignments)
      .filter((userId) => assignments[userId] === groupId)
      .map((userId) => nicknames.get(Number(userId)) ?? people(world).get(Number(userId))?.nickname ?? '')
  return groupsShown(session).map((group) => ({ ...group, members: isMember ? namesIn(group.id) : null }))
}

export function eligibilityFor(world: World, share: Share, asking: number | null): PlanShareEligibility {
  const door = doorFor(world, share, asking)
  if (!door) return CLOSED
  const { team, session, isMember, code, isOpen, takesPart } = door
  const { date, details } = session
  const { time, told } = sessionSummary(world, session)
  const coming = validAnswers(world, session, team).filter(([, response]) => response === 'GOING')
  const groups = details?.teamPlanGroups
  return {
    joinable: isOpen,
    alreadyParticipant: takesPart,
    member: isMember,
    groupMode: Boolean(groups),
    selectedGroupId: groups?.assignments[String(asking)] ?? null,
    inviteCode: isOpen && !isMember && asking !== null ? code : null,
    teamId: team.id,
    teamTrainSetId: session.id,
    sessionDate: date.slice(0, 10),
    activity: {
      teamName: team.name,
      date: date.slice(0, 10),
      time,
      location: told.place,
      goingCount: coming.length,
    },
    groups: groupsOf(world, team, session, isMember),
  }
}

/** Null when it is done, else why not. Nobody is left in the team without the session. */
export function joinShown(
  world: World,
  share: Share,
  userId: number,
  { groupId, inviteCode }: Record<string, unknown>,
): string | null {
  const door = doorFor(world, share, userId)
  if (!door?.isOpen) return 'share-plan-not-open'
  const { team, session, isMember, isInvited } = door
  const variants = session.details?.teamPlanGroups?.variants
  if (variants && !variants.some(({ id }) => id === groupId)) return 'team-plan-group-required'
  if (!isMember) {
    if (teamWithCode(world, inviteCode) !== team) return 'invite-code-invalid'
    joinByCode(world, team, userId)
  }
  const fault = joinTeamSession(world, session, userId, groupId, { isInvited })
  return fault === 'user-already-participant' ? null : fault
}
