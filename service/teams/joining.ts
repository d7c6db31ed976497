/*
 * Keeps the requests, invitations and codes of the teams in one store in the world, and adds
 * people to a team through them. Requests and invitations start as open records that notify
 * whoever has to answer, and a decision closes the record and its notice. An approved request, an
 * accepted invitation and a code all end in letIn, which adds the member and settles what else is
 * open between that person and the team. The last part describes recruiting teams for
 * recommendations and the search.
 */
import { randomInt } from 'node:crypto'
import type { JoinRequest, RecruitingTeam } from '../../src/lib/api/team.ts'
import { isRecord } from '../../src/lib/checks.ts'
import writtenTeams from '../data/teams.json'
import { markQuestionAnswered, notify } from '../notices.ts'
import { people, sampleId, type SampleName } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { photosOf } from './photos.ts'
import { managersOf, teams, teamSizeOf, type Team } from './teams.ts'

/** The ways into a team: a request, an invitation, or a code that lets people in at once */

export interface StoredJoinRequest extends JoinRequest {
  teamId: number
  status: 'PENDING' | 'APPROVED' | 'REJECTED'
}
export interface Invitation {
  id: number
  teamId: number
  invitor: number
  invitee: number
  status: 'SEND' | 'ACCEPT' | 'REJECT' | 'WITHDRAW'
}

interface JoinRecords {
  requests: StoredJoinRequest[]
  invitations: Invitation[]
  codes: Map<number, { code: string; useCount: number; madeAt: string }>
  /**
   * Requests and invitations draw from the same counter, so no two of these records share an id,
   * whichever kind they are.
   */
  nextId: number
}

export const joinRecords = worldPart('team-doors', (): JoinRecords => {
  let nextId = 1
  const requests = writtenTeams.teams.flatMap(({ id: teamId, joinRequests = [] }) =>
    joinRequests.map(({ from, intro, note }): StoredJoinRequest => {
      const requesterId = sampleId[from as SampleName]
      // The stored name stays null. pendingJoinRequests fills it in when the requests are read, so
      // a changed nickname shows up at once.
      return { id: nextId++, teamId, requesterId, requesterName: null, intro, note, status: 'PENDING' }
    }),
  )
  // By now flatMap has numbered the written requests, so nextId is one past the last: after three
  // requests with the ids 1 to 3, it is 4.
  return { requests, invitations: [], codes: new Map(), nextId }
})

const join = ({ members }: Team, userId: number) => void members.set(userId, 'MEMBER')

/** Whichever way somebody joins, their open requests and invitations to the team are settled, too. */
function letIn(world: World, team: Team, userId: number) {
  join(team, userId)
  // A request or invitation that led here has already been given its final status, so the loops
  // find only the others, such as an open invitation to somebody whose request was just approved.
  const { requests, invitations } = joinRecords(world)
  for (const request of requests)
    if (request.teamId === team.id && request.requesterId === userId && request.status === 'PENDING') {
      request.status = 'APPROVED'
      markQuestionAnswered(world, 'TEAM_JOIN_REQUEST', 'requestId', request.id)
    }
  for (const invitation of invitations)
    if (invitation.teamId === team.id && invitation.invitee === userId && invitation.status === 'SEND') {
      invitation.status = 'ACCEPT'
      markQuestionAnswered(world, 'TEAM_INVITATION', 'id', invitation.id)
    }
}

// ---- Requests ----

export const pendingJoinRequests = (world: World, teamId: number): StoredJoinRequest[] =>
  joinRecords(world)
    .requests.filter((request) => request.teamId === teamId && request.status === 'PENDING')
    .map((request) => ({
      ...request,
      requesterName: people(world).get(request.requesterId)?.nickname ?? null,
    }))

/**
 * Counted in characters as JavaScript's length does, and applied to the intro and the note
 * separately.
 */
const LONGEST_WORDS = 200

/** Returns an error code, or null */
export function askToJoin(world: World, team: Team, userId: number, input: unknown): string | null {
  // A missing body or field counts as an empty text, which is accepted. The defaults don't replace
  // null, so an explicit null is refused below.
  const { intro = '', note = '' } = isRecord(input) ? input : {}
  const isShort = (text: unknown): text is string => typeof text === 'string' && text.length <= LONGEST_WORDS
  if (!isShort(intro) || !isShort(note)) return 'invalid-request'
  if (team.members.has(userId)) return 'member-in-team'
  if (!team.recruitment.open) return 'team-join-requests-closed'
  // The last of the checks. Nothing is stored and nobody is notified until they have all passed,
  // so a refused request leaves no trace.
  if (pendingJoinRequests(world, team.id).some(({ requesterId }) => requesterId === userId))
    return 'join-request-pending'
  const records = joinRecords(world)
  const request: StoredJoinRequest = {
    id: records.nextId++,
    teamId: team.id,
    requesterId: userId,
    requesterName: null,
    intro,
    note,
    status: 'PENDING',
  }
  records.requests.push(request)
  // The person must exist in the world, or this throws after the request has already been stored.
  const { nickname: requesterName } = people(world).get(userId)!
  // The content carries the request's id as requestId, the field by which decideRequest and letIn
  // mark the question as answered.
  for (const manager of managersOf(world, team))
    notify(world, manager.userId, {
      type: 'TEAM_JOIN_REQUEST',
      title: '团队加入申请',
      content: {
        requestId: request.id,
        teamId: team.id,
        teamName: team.name,
        requesterId: userId,
        requesterName,
      },
      senderId: userId,
    })
  return null
}

/** Returns an error code, or null */
export function decideRequest(
  world: World,
  team: Team,
  request: StoredJoinRequest,
  isWelcome: boolean,
): string | null {
  // The first decision stands: if two managers answer the same request, the second gets this error
  // and changes nothing.
  if (request.status !== 'PENDING') return 'join-request-not-pending'
  request.status = isWelcome ? 'APPROVED' : 'REJECTED'
  markQuestionAnswered(world, 'TEAM_JOIN_REQUEST', 'requestId', request.id)
  // If the person no longer exists, an approved request is still closed, but nobody joins and no
  // notice is sent.
  if (!isWelcome || !people(world).has(request.requesterId)) return null
  letIn(world, team, request.requesterId)
  notify(world, request.requesterId, {
    type: 'TEAM_JOINED',
    title: '加入申请已通过',
    content: { teamId: team.id, teamName: team.name, text: `你已加入「${team.name}」` },
  })
  return null
}

// ---- Invitations ----

/** Returns an error code, or null */
export function inviteToTeam(world: World, team: Team, invitor: number, invitee: number): string | null {
  if (!people(world).has(invitee)) return 'user-not-found'
  if (team.members.has(invitee)) return 'member-in-team'
  const records = joinRecords(world)
  // Only an unanswered invitation stands in the way. After a rejected or withdrawn one, the same
  // person can be invited again.
  const isOpen = ({ teamId, invitee: other, status }: Invitation) =>
    teamId === team.id && other === invitee && status === 'SEND'
  if (records.invitations.some(isOpen)) return 'previous-invitation-proceeding'
  const invitation: Invitation = { id: records.nextId++, teamId: team.id, invitor, invitee, status: 'SEND' }
  records.invitations.push(invitation)
  const { nickname: invitorName } = people(world).get(invitor)!
  const content = { id: invitation.id, teamId: team.id, teamName: team.name, invitor, invitorName }
  notify(world, invitee, { type: 'TEAM_INVITATION', title: '团队邀请', content, senderId: invitor })
  return null
}

/** Returns an error code, or null */
export function answerInvitation(
  world: World,
  invitation: Invitation,
  answer: 'ACCEPT' | 'REJECT' | 'WITHDRAW',
): string | null {
  // An invitation holds only the id of its team, so the team is looked up before anything changes.
  // If it is gone, the invitation keeps its status.
  const team = teams(world).find(({ id }) => id === invitation.teamId)
  if (!team) return 'invitation-not-found'
  if (invitation.status !== 'SEND') return 'invitation-not-pending'
  invitation.status = answer
  markQuestionAnswered(world, 'TEAM_INVITATION', 'id', invitation.id)
  if (answer === 'ACCEPT') letIn(world, team, invitation.invitee)
  return null
}

// ---- A code ----

/** Without characters that look alike: 0, 1, I and O */
const SIGNS = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ'

export function createInviteCode(world: World, team: Team) {
  // randomInt leaves out its upper bound, so the index runs from 0 to 31 over the 32 signs. Eight
  // of them give 32 to the power of 8, or about 1.1 trillion, possible codes.
  const code = Array.from({ length: 8 }, () => SIGNS[randomInt(SIGNS.length)]).join('')
  const made = { code, useCount: 0, madeAt: world.now().toISOString() }
  // The map has one entry for each team, so a new code replaces the old one, which stops working,
  // and its uses are counted from 0 again.
  joinRecords(world).codes.set(team.id, made)
  return made
}

/**
 * Accepts a code however it was typed: "abcd-2345" becomes "ABCD2345". A missing code becomes an
 * empty text, which equals none of the codes, as they have eight signs. Without a match, teamId is
 * undefined and so is the result.
 */
export function teamWithCode(world: World, code: unknown): Team | undefined {
  const wanted = String(code ?? '')
    .replaceAll(/[^a-z\d]/gi, '')
    .toUpperCase()
  const [teamId] = [...joinRecords(world).codes].find(([, known]) => known.code === wanted) ?? []
  return teams(world).find(({ id }) => id === teamId)
}

export function joinByCode(world: World, team: Team, userId: number) {
  // The team must have a code, as one found by teamWithCode does. Otherwise this throws before
  // anybody joins.
  joinRecords(world).codes.get(team.id)!.useCount += 1
  letIn(world, team, userId)
}

// ---- Finding ----

/** A team as recommendations and the search show it */
export function recruitingTeamFor(
  world: World,
  team: Team,
  userId: number,
  knowsRunner: boolean,
): RecruitingTeam {
  const { id, name, avatarObject, description, recruitment, reasons, members } = team
  // Matters only for people outside the team, because membership is looked at first for
  // joinRequestStatus. Somebody with neither gets null.
  const isWaiting = pendingJoinRequests(world, id).some(({ requesterId }) => requesterId === userId)
  return {
    id,
    name,
    avatarObject,
    coverPhotoObject: photosOf(world, id)[0]?.photoObject ?? null,
    pitch: recruitment.pitch,
    description,
    city: recruitment.city,
    memberCount: teamSizeOf(team),
    contact: recruitment.contact,
    tags: recruitment.tags,
    reasons: knowsRunner ? [...reasons] : [],
    joinRequestStatus: members.has(userId) ? 'MEMBER' : isWaiting ? 'PENDING' : null,
  }
}

export const recruitingTeams = (world: World) => teams(world).filter(({ recruitment }) => recruitment.open)

/**
 * The words must already be in lower case, because only the team's texts are converted here. A
 * missing city simply doesn't match.
 */
export const matchesTeamSearch = ({ name, recruitment: { city, tags } }: Team, words: string): boolean =>
  [name, city, ...tags].some((text) => text?.toLowerCase().includes(words))
