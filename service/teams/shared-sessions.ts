import type { PlanShareEligibility } from '../../src/lib/api/shares.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { people } from '../people.ts'
import type { Share } from '../shares.ts'
import { sharedGroupsOf } from '../training/share-snapshots.ts'
import type { World } from '../world.ts'
import { sessionSummary, validAnswers } from './session-summary.ts'
import { createInviteCode, joinByCode, joinRecords, teamWithCode } from './joining.ts'
import { joinTeamSession, mayJoin, ownTeamSession } from './sessions.ts'
import { managesTeam, type Team } from './teams.ts'

/** Team sessions that a member shares by a link, and who may join them through it */

/** Only managers can let strangers into the team. That takes an invite code, which they can replace. */
export function allowStrangers(world: World, team: Team, userId: number): boolean {
  if (!managesTeam(team, userId)) return false
  if (!joinRecords(world).codes.has(team.id)) createInviteCode(world, team)
  return true
}

/** Null if the link is closed to the person who asks, or if the session is over and they weren't in it */
function accessFor(world: World, { kind, id, userId, letsIn, updatedAt }: Share, asking: number | null) {
  const found = kind === 'team_plan' && ownTeamSession(world, userId, id)
  if (!found) return null
  const { team, session } = found
  const isMember = asking !== null && team.members.has(asking)
  const opening = joinRecords(world).codes.get(team.id)
  // With a new code, earlier links no longer let strangers in.
  const isValid = letsIn && managesTeam(team, userId) && opening && opening.madeAt <= updatedAt
  const code = isValid ? opening.code : undefined
  if (!isMember && !code) return null
  // A link that lets strangers into the team also opens the session to everybody.
  const isInvited = Boolean(code)
  const isOver = sessionSummary(world, session).isOver
  const isOpen = !isOver && (isInvited || mayJoin(world, session, asking))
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
  return sharedGroupsOf(session).map((group) => ({ ...group, members: isMember ? namesIn(group.id) : null }))
}

export function eligibilityFor(world: World, share: Share, asking: number | null): PlanShareEligibility {
  const access = accessFor(world, share, asking)
  if (!access) return CLOSED
  const { team, session, isMember, code, isOpen, takesPart } = access
  const { date, details } = session
  const { time, told } = sessionSummary(world, session)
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
      goingCount: validAnswers(world, session, team).filter(([, response]) => response === 'GOING').length,
    },
    groups: groupsOf(world, team, session, isMember),
  }
}

/** Returns an error code, or null. Nobody joins the team without joining the session. */
export function joinSharedSession(
  world: World,
  share: Share,
  userId: number,
  { groupId, inviteCode }: Record<string, unknown>,
): string | null {
  const access = accessFor(world, share, userId)
  if (!access?.isOpen) return 'share-plan-not-open'
  const { team, session, isMember, isInvited } = access
  const variants = session.details?.teamPlanGroups?.variants
  if (variants && !variants.some(({ id }) => id === groupId)) return 'team-plan-group-required'
  if (!isMember) {
    if (teamWithCode(world, inviteCode) !== team) return 'invite-code-invalid'
    joinByCode(world, team, userId)
  }
  const fault = joinTeamSession(world, session, userId, groupId, { isInvited })
  return fault === 'user-already-participant' ? null : fault
}
