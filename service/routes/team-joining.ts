/*
 * Covers the ways into a team: finding one that recruits, asking to join, being invited and using
 * a code. Requests, invitations and codes are all kept in joinRecords, and the functions of the
 * joining module act on them. The handlers mainly settle who may act. Where the path names a team,
 * managersOnly does this for the managers' routes; where it names a request or an invitation, the
 * handler finds the team or the invited person itself.
 */
import { isRecord, listOrEmpty, trimmedText } from '../../src/lib/checks.ts'
import { TEAM_RECRUITMENT_LIMITS as LIMITS } from '../../src/training/teams/recruitment.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { people, personCard } from '../people.ts'
import { publicRoute, userIdOf } from '../sign-in-sessions.ts'
import { managersOnly, ownTeam } from '../teams/team-access.ts'
import {
  answerInvitation,
  askToJoin,
  createInviteCode,
  decideRequest,
  inviteToTeam,
  joinByCode,
  joinRecords,
  matchesTeamSearch,
  pendingJoinRequests,
  recruitingTeamFor,
  recruitingTeams,
  teamWithCode,
} from '../teams/joining.ts'
import { managesTeam, teams, teamSizeOf, teamsOf, type Team } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'

/** Finding and joining teams, by request, invitation or code */
const routes: Routes = (api) => {
  const path = '/team/:teamId{[0-9]+}'
  // An empty body, or one that isn't a record, becomes {}, so callers can read fields without a
  // check and find them undefined. Malformed JSON still throws.
  const bodyOf = async (c: ServiceContext) => {
    const body: unknown = JSON.parse((await c.req.text()) || 'null')
    return isRecord(body) ? body : {}
  }
  // A fault is a refusal code, and null means that the step succeeded.
  const done = (c: ServiceContext, fault: string | null) => (fault ? refuse(c, fault) : ok(c))

  // ---- Finding ----

  const found = (c: ServiceContext, those: readonly Team[]) => {
    const [world, userId] = [c.get('world'), userIdOf(c)]
    // Tells recruitingTeamFor whether the caller has any activities, so that a runner without a
    // history can be treated differently.
    const knowsRunner = diaryOf(world, userId).activities.length > 0
    return ok(
      c,
      those.map((team) => recruitingTeamFor(world, team, userId, knowsRunner)),
    )
  }
  api.get('/teams/recommendations', (c) => {
    // The caller's own teams are removed before the list is cut, so they don't take up places. The
    // search below doesn't remove them.
    const others = recruitingTeams(c.get('world')).filter(({ members }) => !members.has(userIdOf(c)))
    // Without a usable limit, six teams are answered.
    return found(c, others.slice(0, Number(c.req.query('limit')) || 6))
  })
  api.get('/teams/search', (c) => {
    const words = (c.req.query('keyword') ?? '').trim().toLowerCase()
    if (!words) return refuse(c, 'invalid-request')
    return found(
      c,
      recruitingTeams(c.get('world')).filter((team) => matchesTeamSearch(team, words)),
    )
  })

  api.get(`${path}/recruitment`, managersOnly, (c) => ok(c, ownTeam(c)!.recruitment))
  api.put(`${path}/recruitment`, managersOnly, async (c) => {
    const { open, tags, ...texts } = await bodyOf(c)
    const [pitch, city, contact] = [texts.pitch, texts.city, texts.contact].map(trimmedText) as [
      string,
      string,
      string,
    ]
    // Blank tags are dropped before the count, so they don't use up the limit.
    const chosen = listOrEmpty(tags).map(trimmedText).filter(Boolean)
    const isShort =
      pitch.length <= LIMITS.pitch && city.length <= LIMITS.city && contact.length <= LIMITS.contact
    const areFew = chosen.length <= LIMITS.tagCount && chosen.every((tag) => tag.length <= LIMITS.tag)
    // One text or tag that is too long refuses the whole change, and nothing is shortened. The
    // lengths are those of the trimmed texts.
    if (typeof open !== 'boolean' || !isShort || !areFew) return refuse(c, 'invalid-request')
    // Empty texts are stored as null, so there is only one form for "not given".
    const recruitment = {
      open,
      pitch: pitch || null,
      city: city || null,
      contact: contact || null,
      tags: chosen,
    }
    // The whole record is replaced. A pitch, city, contact or list of tags left out of the request
    // is therefore cleared, not kept.
    return ok(c, (ownTeam(c)!.recruitment = recruitment))
  })

  // ---- Requests ----

  api.post(`${path}/join-requests`, async (c) => {
    // Searches all teams instead of using ownTeam, because somebody who asks to join isn't a
    // member yet.
    const team = teams(c.get('world')).find(({ id }) => id === Number(c.req.param('teamId')))
    if (!team) return refuse(c, 'team-not-found')
    return done(c, askToJoin(c.get('world'), team, userIdOf(c), await bodyOf(c)))
  })
  api.get(`${path}/join-requests`, managersOnly, (c) =>
    ok(c, pendingJoinRequests(c.get('world'), ownTeam(c)!.id)),
  )

  // The path names only the request, so the team is looked up through it among the caller's own
  // teams. Outsiders are told that the request wasn't found, just as for an unknown id. Members
  // who don't manage the team get team-admin-required.
  const decide = (isWelcome: boolean) => (c: ServiceContext) => {
    const world = c.get('world')
    const request = joinRecords(world).requests.find(({ id }) => id === Number(c.req.param('id')))
    const team = teamsOf(world, userIdOf(c)).find(({ id }) => id === request?.teamId)
    if (!request || !team) return refuse(c, 'join-request-not-found')
    if (!managesTeam(team, userIdOf(c))) return refuse(c, 'team-admin-required')
    return done(c, decideRequest(world, team, request, isWelcome))
  }
  api.patch('/team/join-request/:id{[0-9]+}/approve', decide(true))
  api.patch('/team/join-request/:id{[0-9]+}/reject', decide(false))

  // ---- Invitations ----

  /** Only a complete account name finds somebody. */
  api.get('/user/search', (c) => {
    const wanted = (c.req.query('username') ?? '').trim().toLowerCase()
    const person = [...people(c.get('world')).values()].find(({ name }) => name.toLowerCase() === wanted)
    // Nobody found is an empty list, not a refusal.
    return ok(c, person ? [{ ...personCard(person), username: person.name }] : [])
  })
  api.get(`${path}/invitations`, managersOnly, (c) => {
    const { id } = ownTeam(c)!
    // The filter makes a new array, so reversing it below leaves the stored order alone.
    const content = joinRecords(c.get('world')).invitations.filter(({ teamId }) => teamId === id)
    return ok(c, { content: content.reverse() })
  })
  api.post(`${path}/invitations`, managersOnly, async (c) => {
    // Entries that aren't records are dropped. An invitee that isn't a number becomes NaN and is
    // left to inviteToTeam.
    const invitees = listOrEmpty((await bodyOf(c)).content)
      .filter(isRecord)
      .map(({ invitee }) => Number(invitee))
    if (!invitees.length) return refuse(c, 'invalid-request')
    // Invitations are made in turn. The first fault ends the loop and is answered, while those
    // made before it stand.
    for (const invitee of invitees) {
      const fault = inviteToTeam(c.get('world'), ownTeam(c)!, userIdOf(c), invitee)
      if (fault) return refuse(c, fault)
    }
    return ok(c)
  })
  // Accepting and rejecting belong to the invited person, withdrawing to the managers of the team
  // that invited them. Everybody else gets the same answer as for an unknown id.
  const answer = (kind: 'ACCEPT' | 'REJECT' | 'WITHDRAW') => (c: ServiceContext) => {
    const world = c.get('world')
    const invitation = joinRecords(world).invitations.find(({ id }) => id === Number(c.req.param('id')))
    const isTheirs =
      kind === 'WITHDRAW'
        ? teamsOf(world, userIdOf(c)).some(
            (team) => team.id === invitation?.teamId && managesTeam(team, userIdOf(c)),
          )
        : invitation?.invitee === userIdOf(c)
    if (!invitation || !isTheirs) return refuse(c, 'invitation-not-found')
    return done(c, answerInvitation(world, invitation, kind))
  }
  api.patch('/team/invitation/:id{[0-9]+}/accept', answer('ACCEPT'))
  api.patch('/team/invitation/:id{[0-9]+}/reject', answer('REJECT'))
  api.patch('/team/invitation/:id{[0-9]+}/withdraw', answer('WITHDRAW'))

  // ---- Invite codes ----

  const codes = `${path}/invite-code`
  // Gives a team without a code an answer with the same fields instead of nothing.
  const none = { code: null, useCount: 0 }
  api.get(codes, managersOnly, (c) => ok(c, joinRecords(c.get('world')).codes.get(ownTeam(c)!.id) ?? none))
  api.post(codes, managersOnly, (c) => ok(c, createInviteCode(c.get('world'), ownTeam(c)!)))
  api.delete(codes, managersOnly, (c) => {
    // Deleting succeeds even if the team has no code, so the request can be repeated.
    joinRecords(c.get('world')).codes.delete(ownTeam(c)!.id)
    return ok(c)
  })
  // People can see what they are invited to before they have an account.
  api.post('/team/invite-code/preview', publicRoute, async (c) => {
    const team = teamWithCode(c.get('world'), (await bodyOf(c)).code)
    if (!team) return refuse(c, 'invite-code-invalid')
    // Only these few fields go out, as the caller may be a stranger. Members appear as a number
    // and not by name.
    const { id: teamId, name, description, avatarObject, members } = team
    // Without a sign-in there is no user id, and 0 is looked up instead.
    const alreadyMember = members.has(c.get('userId') ?? 0)
    return ok(c, { teamId, name, memberCount: teamSizeOf(team), description, avatarObject, alreadyMember })
  })
  api.post('/team/invite-code/join', async (c) => {
    const team = teamWithCode(c.get('world'), (await bodyOf(c)).code)
    if (!team) return refuse(c, 'invite-code-invalid')
    const alreadyMember = team.members.has(userIdOf(c))
    // Using a code again as a member changes nothing and still succeeds, with alreadyMember set to
    // true.
    if (!alreadyMember) joinByCode(c.get('world'), team, userIdOf(c))
    return ok(c, { teamId: team.id, name: team.name, alreadyMember })
  })
}

export default routes
