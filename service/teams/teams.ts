import { people, sampleId, type SampleName } from '../people.ts'
import { worldPart, type World } from '../world.ts'

/** Who runs with whom. */
export interface Team {
  id: number
  name: string
  /** By person's id; the first is the captain. */
  members: Map<number, 'OWNER' | 'ADMIN' | 'MEMBER'>
}

const outsiders = new Set<SampleName>(['veteran', 'newcomer', 'friend', 'stranger'])

function teamOf(id: number, name: string, [captain, admin, ...others]: SampleName[]): Team {
  const members: [number, 'OWNER' | 'ADMIN' | 'MEMBER'][] = [
    [sampleId[captain!], 'OWNER'],
    [sampleId[admin!], 'ADMIN'],
    ...others.map((other): [number, 'MEMBER'] => [sampleId[other], 'MEMBER']),
  ]
  return { id, name, members: new Map(members) }
}

export const teams = worldPart('teams', () => {
  const others = (Object.keys(sampleId) as SampleName[]).filter(
    (name) => !outsiders.has(name) && name !== 'captain' && name !== 'admin',
  )
  return [
    teamOf(501, '江湾跑团', ['captain', 'admin', ...others]),
    teamOf(502, '周三夜跑', ['friend', 'veteran', 'runner', 'gaoming', 'tangguo']),
  ]
})

/** The person's own, in the order in which they joined */
export const teamsOf = (world: World, userId: number): Team[] =>
  teams(world).filter(({ members }) => members.has(userId))

export const teamsShared = (world: World, one: number, other: number): Team[] =>
  teamsOf(world, one).filter(({ members }) => members.has(other))

/** Captain and admins */
export const looksAfter = ({ members }: Team, userId: number): boolean =>
  members.has(userId) && members.get(userId) !== 'MEMBER'

/** Who looks after the others: the captain, then the admins */
export const keepersOf = (world: World, { members }: Team) =>
  [...members].flatMap(([id, role]) =>
    role === 'MEMBER' ? [] : [{ name: people(world).get(id)?.nickname ?? '', role }],
  )
