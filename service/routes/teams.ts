/*
 * Answers requests about teams and their members, from founding a team to dissolving it, with
 * roles, nicknames, managers' remarks and tags in between. Routes with a team in the address first
 * pass an access check, which is why their handlers use `ownTeam(c)!` without testing it. Many
 * changes are written straight into the Team object and its Maps. Lists of members to remove or
 * promote are checked completely before the first change, so a refusal leaves the team as it was.
 */
import { createMiddleware } from 'hono/factory'
import { isRecord, trimmedText } from '../../src/lib/checks.ts'
import { fail, ok, refuse, type Routes, type ServiceContext, type ServiceEnv } from '../responses.ts'
import { deleteFile, storeFile, uploadedPicture } from '../files.ts'
import { notify } from '../notices.ts'
import { people, personCard } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { endSharing } from '../visibility/health-sharing.ts'
import { captainOnly, managersOnly, membersOnly, ownTeam } from '../teams/team-access.ts'
import { markInvitationsRead } from '../teams/session-notices.ts'
import { addTag, removeTag, tagsOf } from '../teams/participant-tags.ts'
import {
  createTeam,
  dissolveTeam,
  leaveTeam,
  managesTeam,
  outranks,
  ownsTeam,
  teamsOf,
  transferTeam,
  type Team,
} from '../teams/teams.ts'
import type { World } from '../world.ts'

/**
 * Greatest lengths in characters, counted after trimming. When a team is created the texts are
 * matched to these limits by key, so a new field there needs an entry here.
 */
const LONGEST = { name: 20, description: 140, city: 20, contact: 50, nickname: 30, remark: 50 }

const tellOfRole = (world: World, { id: teamId, name: teamName }: Team, userId: number, role: string) =>
  notify(world, userId, {
    type: 'TEAM_ROLE',
    title: '团队角色',
    content: { teamId, teamName, text: `你现在是「${teamName}」的${role}` },
  })

/**
 * Anything but a list counts as no ids. Numbers sent as text are accepted, so ["7", 8] gives [7,
 * 8]; text that isn't a number becomes NaN, which no member has.
 */
const idsIn = (value: unknown): number[] => (Array.isArray(value) ? value.map(Number) : [])

/** Teams, with their members, nicknames and roles */
const routes: Routes = (api) => {
  const path = '/team/:teamId{[0-9]+}'
  const bodyOf = async (c: ServiceContext) => {
    // An empty body parses as null and ends as {}, so a missing body looks to the handlers like
    // one without fields.
    const body: unknown = JSON.parse((await c.req.text()) || 'null')
    return isRecord(body) ? body : {}
  }

  api.get('/user/:userId{[0-9]+}/teams', (c) => {
    const userId = userIdOf(c)
    // The address names a user, but only the caller's own list is given out; another id is refused
    // before any team is read.
    if (Number(c.req.param('userId')) !== userId) return fail(c, 402, 'unauthorized')
    return ok(
      c,
      teamsOf(c.get('world'), userId).map((team) => ({
        id: team.id,
        name: team.name,
        avatarObject: team.avatarObject,
        role: team.members.get(userId),
        groupNickname: team.nicknames.get(userId) ?? null,
      })),
    )
  })

  // ---- The team itself ----

  const detailOf = ({ id, name, description, contact, avatarObject, recruitment }: Team) => ({
    id,
    name,
    description,
    contact,
    avatarObject,
    openForJoinRequests: recruitment.open,
  })

  api.post('/team', async (c) => {
    const body = await bodyOf(c)
    // The result keeps the order of the field names, which the destructuring relies on. The cast
    // is needed because `map` only promises a list of strings, not four of them.
    const [name, description, city, contact] = ['name', 'description', 'city', 'contact'].map((field) =>
      trimmedText(body[field]),
    ) as [string, string, string, string]
    const isShort = Object.entries({ name, description, city, contact }).every(
      ([field, text]) => text.length <= LONGEST[field as keyof typeof LONGEST],
    )
    // A name and a contact are required, while description and city may stay empty. A name of 20
    // characters passes, one of 21 is refused.
    if (!name || !contact || !isShort) return refuse(c, 'invalid-request')
    return ok(c, detailOf(createTeam(c.get('world'), userIdOf(c), { name, description, city, contact })))
  })

  api.get(path, membersOnly, (c) => ok(c, detailOf(ownTeam(c)!)))

  api.put(path, managersOnly, async (c) => {
    const { name, description } = await bodyOf(c)
    const team = ownTeam(c)!
    // A field that is missing or null keeps its present value. An empty description is taken as
    // sent and clears the old one, but an empty name is refused below.
    const wanted = {
      name: trimmedText(name ?? team.name),
      description: trimmedText(description ?? team.description),
    }
    if (!wanted.name || wanted.name.length > LONGEST.name || wanted.description.length > LONGEST.description)
      return refuse(c, 'invalid-request')
    return ok(c, detailOf(Object.assign(team, wanted)))
  })

  api.delete(path, captainOnly, (c) => {
    const team = ownTeam(c)!
    // The captain counts as a member, so a team can be dissolved only when they are the last one
    // in it.
    if (team.members.size > 1) return refuse(c, 'team-not-empty')
    // Sharing is ended for the caller alone, which is enough because nobody else is left by now.
    endSharing(c.get('world'), userIdOf(c), team.id)
    dissolveTeam(c.get('world'), team)
    return ok(c)
  })

  api.post(`${path}/avatar`, managersOnly, async (c) => {
    const picture = await uploadedPicture(c)
    // A refused upload returns before the old avatar is deleted, so the team keeps its picture.
    if (typeof picture === 'string') return refuse(c, picture)
    const team = ownTeam(c)!
    deleteFile(c.get('world'), team.avatarObject)
    team.avatarObject = await storeFile(c.get('world'), 'team-avatar', picture)
    return ok(c, detailOf(team))
  })
  api.delete(`${path}/avatar`, managersOnly, (c) => {
    const team = ownTeam(c)!
    deleteFile(c.get('world'), team.avatarObject)
    team.avatarObject = null
    return ok(c, detailOf(team))
  })

  // ---- Its members ----

  api.get(`${path}/members`, membersOnly, (c) => {
    const { members: everybody, nicknames } = ownTeam(c)!
    const content = [...everybody].flatMap(([id, role]) => {
      const person = people(c.get('world')).get(id)
      // Members without an entry in `people` are left out of the list instead of failing the whole
      // request.
      return person ? [{ user: personCard(person), role, groupNickname: nicknames.get(id) ?? null }] : []
    })
    return ok(c, { content })
  })

  /** Everybody can leave, except the captain. Removing somebody else takes a higher role than theirs. */
  api.delete(`${path}/member`, membersOnly, async (c) => {
    const team = ownTeam(c)!
    const userIds = idsIn((await bodyOf(c)).userIds)
    const userId = userIdOf(c)
    // An empty list has to be refused here, because `every` is true for it and the request would
    // pass the checks below without doing anything.
    if (!userIds.length) return refuse(c, 'invalid-request')
    if (!userIds.every((id) => team.members.has(id))) return refuse(c, 'member-not-found')
    // Must come before the rank check, which lets the caller's own id through and would allow the
    // captain to leave.
    if (ownsTeam(team, userId) && userIds.includes(userId)) return refuse(c, 'owner-cannot-delete-self')
    if (!userIds.every((id) => id === userId || outranks(team, userId, id)))
      return refuse(c, 'not-authorized')
    // Everything tied to membership ends with it: health sharing with this team, open invitations
    // from it, then the membership itself.
    for (const id of userIds) {
      endSharing(c.get('world'), id, team.id)
      markInvitationsRead(c.get('world'), id, 'teamId', team.id)
      leaveTeam(c.get('world'), team, id)
    }
    return ok(c)
  })

  api.put(`${path}/member/privilege`, managersOnly, async (c) => {
    const team = ownTeam(c)!
    // Accepts one change or a list of them: a single {id: 7, privilege: 'ADMIN'} is wrapped and
    // flattened to one entry. Entries that aren't records are dropped, and if none remain the
    // request succeeds without a change.
    const changes = [(await bodyOf(c)).ids].flat().filter(isRecord)
    // Checks every entry before the second loop applies any, so one bad id can't leave half of the
    // changes made.
    for (const { id, privilege } of changes) {
      if (privilege !== 'ADMIN' && privilege !== 'MEMBER') return refuse(c, 'invalid-privilege')
      if (!team.members.has(Number(id))) return refuse(c, 'member-not-found')
      if (ownsTeam(team, Number(id))) return refuse(c, 'cannot-change-owner-role')
    }
    for (const { id, privilege } of changes) {
      // The old role must be read before it is overwritten below. Only a step up from MEMBER sends
      // a notice; making an admin ADMIN again stays silent.
      if (privilege === 'ADMIN' && team.members.get(Number(id)) === 'MEMBER')
        tellOfRole(c.get('world'), team, Number(id), '管理员')
      team.members.set(Number(id), privilege as 'ADMIN' | 'MEMBER')
      // Former admins lose the permission to respond to injuries, and don't regain it with the role.
      if (privilege === 'MEMBER') team.carers.delete(Number(id))
    }
    return ok(c)
  })

  api.put(`${path}/owner`, captainOnly, async (c) => {
    const successor = Number((await bodyOf(c)).userId)
    const team = ownTeam(c)!
    // The team may have been handed over from another device while this request was read.
    if (!ownsTeam(team, userIdOf(c))) return refuse(c, 'not-authorized')
    if (successor === userIdOf(c)) return refuse(c, 'cannot-transfer-to-self')
    if (!team.members.has(successor)) return refuse(c, 'member-not-found')
    transferTeam(team, userIdOf(c), successor)
    tellOfRole(c.get('world'), team, successor, '群主')
    return ok(c)
  })

  api.put(`${path}/my-group-nickname`, membersOnly, async (c) => {
    const groupNickname = trimmedText((await bodyOf(c)).groupNickname)
    if (groupNickname.length > LONGEST.nickname) return refuse(c, 'group-nickname-too-long')
    const { nicknames } = ownTeam(c)!
    // An empty nickname removes the entry, so the member lists show null for it.
    if (groupNickname) nicknames.set(userIdOf(c), groupNickname)
    else nicknames.delete(userIdOf(c))
    return ok(c, { groupNickname: groupNickname || null })
  })

  /** Managers don't learn what the others call them. */
  api.get(`${path}/member-remarks`, managersOnly, (c) =>
    ok(
      c,
      [...ownTeam(c)!.remarks].flatMap(([userId, remark]) =>
        userId === userIdOf(c) ? [] : { userId, remark },
      ),
    ),
  )
  api.put(`${path}/members/:userId{[0-9]+}/remark`, managersOnly, async (c) => {
    const remark = trimmedText((await bodyOf(c)).remark)
    const userId = Number(c.req.param('userId'))
    const { members: everybody, remarks } = ownTeam(c)!
    // A remark can be set only for present members, since the Map would accept any id.
    if (!everybody.has(userId)) return refuse(c, 'member-not-found')
    if (remark.length > LONGEST.remark) return refuse(c, 'remark-too-long')
    if (remark) remarks.set(userId, remark)
    else remarks.delete(userId)
    return ok(c, { remark: remark || null })
  })

  // ---- Named groups of members who often train together ----

  const tags = `${path}/participant-tags`
  // Guards the tag routes by role: a caller without such a team and a member who doesn't manage it
  // both get 402.
  const forManagers = createMiddleware<ServiceEnv>(async (c, next) => {
    const team = ownTeam(c)
    return team && managesTeam(team, userIdOf(c)) ? next() : fail(c, 402, 'unauthorized')
  })
  // Hono runs matching handlers in the order they were registered, so the guard has to stand above
  // the tag routes.
  api.use(tags, forManagers)
  api.use(`${tags}/*`, forManagers)
  api.get(tags, (c) => ok(c, tagsOf(c.get('world'), ownTeam(c)!.id)))
  api.post(tags, async (c) => {
    // The body goes to `addTag` as it came. A string in return is a refusal code, anything else
    // the new tag.
    const tag = addTag(c.get('world'), ownTeam(c)!.id, await c.req.json())
    return typeof tag === 'string' ? refuse(c, tag) : ok(c, tag)
  })
  api.delete(`${tags}/:id{[0-9]+}`, (c) => {
    removeTag(c.get('world'), ownTeam(c)!.id, Number(c.req.param('id')))
    return ok(c)
  })
}

export default routes
