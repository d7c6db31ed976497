import type { ObjectRef } from '../../src/lib/api/records.ts'
import type { TeamRecruitment } from '../../src/lib/api/team.ts'
import writtenPeople from '../data/people.json'
import writtenTeams from '../data/teams.json'
import { people, sampleId, type SampleName } from '../people.ts'
import { worldPart, type World } from '../world.ts'

export type Role = 'OWNER' | 'ADMIN' | 'MEMBER'

export interface Team {
  id: number
  name: string
  description: string
  contact: string
  avatarObject: ObjectRef | null
  /** By user id */
  members: Map<number, Role>
  /** The number of members who aren't among the sample people */
  unseen: number
  recruitment: TeamRecruitment
  /** Reasons to join, shown to people who have activities */
  reasons: readonly string[]
  /** What members call themselves in this team; `remarks` is what its managers call them. */
  nicknames: Map<number, string>
  remarks: Map<number, string>
  /** Admins whom the captain lets respond to injuries */
  carers: Set<number>
}

const ROLES: Record<string, Role> = { 队长: 'OWNER', 管理员: 'ADMIN' }
const RANKS: Record<Role, number> = { OWNER: 2, ADMIN: 1, MEMBER: 0 }

/** The captain first, then admins, then the other members */
const membersWritten = (teamId: number) =>
  writtenPeople.people
    .flatMap(({ id, teams: own }) => {
      const place = own.find((text) => text.startsWith(String(teamId)))
      return place ? [[id, ROLES[place.split(' ')[1] ?? ''] ?? 'MEMBER'] as const] : []
    })
    .sort(([, one], [, other]) => RANKS[other] - RANKS[one])

function teamWritten(written: (typeof writtenTeams.teams)[number]): Team {
  const { id, name, city, description, contact, recruitment, reasons, memberCount, nicknames = {} } = written
  const members = new Map(membersWritten(id))
  return {
    id,
    name,
    description,
    contact,
    avatarObject: null,
    members,
    unseen: Math.max(0, (memberCount ?? 0) - members.size),
    recruitment: { ...recruitment, tags: [...recruitment.tags], city, contact },
    reasons,
    nicknames: new Map(
      Object.entries<string>(nicknames).map(([who, text]) => [sampleId[who as SampleName], text]),
    ),
    remarks: new Map(),
    carers: new Set([...members].flatMap(([userId, role]) => (role === 'ADMIN' ? [userId] : []))),
  }
}

export const teams = worldPart('teams', () => writtenTeams.teams.map(teamWritten))

/** The teams to which the person belongs */
export const teamsOf = (world: World, userId: number): Team[] =>
  teams(world).filter(({ members }) => members.has(userId))

export const commonTeams = (world: World, one: number, other: number): Team[] =>
  teamsOf(world, one).filter(({ members }) => members.has(other))

/** Everybody else in the person's teams, each once */
export const teammatesOf = (world: World, userId: number): Set<number> =>
  new Set(
    teamsOf(world, userId).flatMap(({ members }) => [...members.keys()].filter((other) => other !== userId)),
  )

export const ownsTeam = ({ members }: Team, userId: number): boolean => members.get(userId) === 'OWNER'

/** Captain and admins */
export const managesTeam = ({ members }: Team, userId: number): boolean =>
  members.has(userId) && members.get(userId) !== 'MEMBER'

/** Only the captain, and admins with the captain's permission, may respond to the injuries that members share. */
export const mayRespondToInjuries = (team: Team, userId: number): boolean =>
  ownsTeam(team, userId) || (managesTeam(team, userId) && team.carers.has(userId))

export const outranks = ({ members }: Team, one: number, other: number): boolean =>
  RANKS[members.get(one) ?? 'MEMBER'] > RANKS[members.get(other) ?? 'MEMBER']

export const teamSizeOf = ({ members, unseen }: Team): number => members.size + unseen

/** Captain and admins */
export const managersOf = (world: World, { members }: Team) =>
  [...members].flatMap(([userId, role]) =>
    role === 'MEMBER' ? [] : [{ userId, name: people(world).get(userId)?.nickname ?? '', role }],
  )

// ---- Founding, leaving ----

const nextId = worldPart('next-team-id', () => ({ id: 601 }))

export function createTeam(
  world: World,
  userId: number,
  { name, description, city, contact }: { name: string; description: string; city: string; contact: string },
): Team {
  const team: Team = {
    id: nextId(world).id++,
    name,
    description,
    contact,
    avatarObject: null,
    members: new Map([[userId, 'OWNER']]),
    unseen: 0,
    recruitment: { open: false, pitch: null, city: city || null, contact: contact || null, tags: [] },
    reasons: [],
    nicknames: new Map(),
    remarks: new Map(),
    carers: new Set(),
  }
  teams(world).push(team)
  return team
}

export function dissolveTeam(world: World, team: Team) {
  const all = teams(world)
  all.splice(all.indexOf(team), 1)
}

/** Removes the person with their names and rights in the team. A team without members is dissolved. */
export function leaveTeam(world: World, team: Team, userId: number) {
  for (const known of [team.members, team.nicknames, team.remarks, team.carers]) known.delete(userId)
  if (!team.members.size) dissolveTeam(world, team)
}

/** The new captain takes over, the old one stays as an admin. */
export function transferTeam({ members, carers: injuryResponders }: Team, from: number, to: number) {
  members.set(to, 'OWNER')
  members.set(from, 'ADMIN')
  injuryResponders.add(from)
}
