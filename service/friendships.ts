import type { FriendPerson, FriendSettings, Relation } from '../src/lib/api/friends.ts'
import written from './data/direct.json'
import { people, personCard, sampleId, type SampleName } from './people.ts'
import { teamsShared } from './teams/teams.ts'
import { worldPart, type World } from './world.ts'
import { momentOf } from './sample-time.ts'

/** Who is friends with whom, who would like to be, and who has had enough of whom */

interface Request {
  from: number
  to: number
  message: string | null
}

/** The same for both */
const pair = (one: number, other: number) => [one, other].sort((a, b) => a - b).join(' ')
const named = ([one, other]: readonly string[]) => [
  sampleId[one as SampleName],
  sampleId[other as SampleName],
]

/** Most people tell strangers nothing, and friends neither until they say so. */
const BEGINS: FriendSettings = { searchable: true, friendsCanSeeTraining: false, pokeSuffix: '' }
const CHOSEN: Partial<Record<SampleName, Partial<FriendSettings>>> = {
  friend: { friendsCanSeeTraining: true, pokeSuffix: '的听诊器' },
  veteran: { friendsCanSeeTraining: true, pokeSuffix: '的怀表' },
  suxiaobei: { friendsCanSeeTraining: true, pokeSuffix: '的镜头盖' },
  yezhiqiu: { searchable: false, pokeSuffix: '的书签' },
}

const book = worldPart('friendships', (world) => ({
  /** By pair, since when */
  since: new Map(
    written.friendships.map(({ between, messages }) => {
      const [one, other] = named(between)
      return [pair(one!, other!), momentOf(world, messages[0]!.at)]
    }),
  ),
  requests: [
    { from: sampleId.hemiao, to: sampleId.runner, message: '我是周三总跟在你后面的那个 😄' },
    { from: sampleId.runner, to: sampleId.gaoming, message: null },
  ] as Request[],
  /** What one calls the other, by both ids in this order */
  remarks: new Map<string, string>(),
  /** Whom somebody blocked, in this order */
  blocked: new Map<number, Set<number>>(),
  settings: new Map(
    Object.entries(CHOSEN).map(([name, own]) => [sampleId[name as SampleName], { ...BEGINS, ...own }]),
  ),
}))

export const areFriends = (world: World, one: number, other: number): boolean =>
  book(world).since.has(pair(one, other))

export function relationOf(world: World, userId: number, other: number): Relation | null {
  if (areFriends(world, userId, other)) return 'FRIEND'
  const request = book(world).requests.find(({ from, to }) => pair(from, to) === pair(userId, other))
  return request ? (request.from === userId ? 'OUTGOING' : 'INCOMING') : null
}

export const friendIdsOf = (world: World, userId: number): number[] =>
  [...book(world).since.keys()].flatMap((key) => {
    const [one, other] = key.split(' ').map(Number)
    return one === userId ? [other!] : other === userId ? [one!] : []
  })

export const requestsOf = (world: World, userId: number) => {
  const { requests } = book(world)
  return {
    incoming: requests.filter(({ to }) => to === userId).map(({ from }) => from),
    outgoing: requests.filter(({ from }) => from === userId).map(({ to }) => to),
  }
}

/** As `userId` sees them */
export function friendPerson(world: World, userId: number, other: number): FriendPerson {
  const { since, requests, remarks } = book(world)
  return {
    user: personCard(people(world).get(other)!),
    relation: relationOf(world, userId, other),
    remark: remarks.get(`${userId} ${other}`) ?? null,
    sharedTeams: teamsShared(world, userId, other).map(({ name }) => name),
    requestMessage: requests.find(({ from, to }) => from === other && to === userId)?.message ?? null,
    since: since.get(pair(userId, other)) ?? null,
  }
}

export function setRemark(world: World, userId: number, other: number, remark: string): string | null {
  const text = remark.trim().slice(0, 40)
  const { remarks } = book(world)
  if (text) remarks.set(`${userId} ${other}`, text)
  else remarks.delete(`${userId} ${other}`)
  return text || null
}

// ---- Asking, accepting, parting ----

const withoutRequests = (world: World, one: number, other: number) => {
  const all = book(world)
  all.requests = all.requests.filter(({ from, to }) => pair(from, to) !== pair(one, other))
}

export function befriend(world: World, one: number, other: number) {
  withoutRequests(world, one, other)
  const { since } = book(world)
  if (!since.has(pair(one, other))) since.set(pair(one, other), world.now().toISOString())
}

/** Asked twice, it is one request with the later words. */
export function requestFriendship(world: World, from: number, to: number, message: string | null) {
  withoutRequests(world, from, to)
  book(world).requests.push({ from, to, message })
}

/** A friendship, or a request in either direction */
export function unfriend(world: World, one: number, other: number) {
  withoutRequests(world, one, other)
  book(world).since.delete(pair(one, other))
}

// ---- Blocked ----

export const blockedBy = (world: World, userId: number): ReadonlySet<number> =>
  book(world).blocked.get(userId) ?? new Set()

export const isBlocked = (world: World, by: number, whom: number): boolean => blockedBy(world, by).has(whom)

export const isBlockedBetween = (world: World, one: number, other: number): boolean =>
  isBlocked(world, one, other) || isBlocked(world, other, one)

export function block(world: World, userId: number, other: number) {
  unfriend(world, userId, other)
  book(world).blocked.set(userId, new Set([...blockedBy(world, userId), other]))
}

export const unblock = (world: World, userId: number, other: number) =>
  void book(world).blocked.get(userId)?.delete(other)

// ---- What they let others see ----

export const friendSettings = (world: World, userId: number): FriendSettings =>
  book(world).settings.get(userId) ?? BEGINS

export function changeFriendSettings(world: World, userId: number, changes: Partial<FriendSettings>) {
  const changed = { ...friendSettings(world, userId), ...changes }
  book(world).settings.set(userId, changed)
  return changed
}

/** Friends see of each other's training what its runner lets all of them see. */
export const showsFriendsTraining = (world: World, ownerId: number, viewerId: number): boolean =>
  areFriends(world, ownerId, viewerId) && friendSettings(world, ownerId).friendsCanSeeTraining

/** Who may find somebody, and ask: teammates always, strangers if they may */
export const isFoundBy = (world: World, other: number, userId: number): boolean =>
  other !== userId &&
  !isBlockedBetween(world, userId, other) &&
  (friendSettings(world, other).searchable ||
    relationOf(world, userId, other) !== null ||
    teamsShared(world, userId, other).length > 0)

/** The account is gone, and with it whatever stood between them and others. */
export function forgetFriendsOf(world: World, userId: number) {
  const all = book(world)
  for (const other of friendIdsOf(world, userId)) unfriend(world, userId, other)
  all.requests = all.requests.filter(({ from, to }) => from !== userId && to !== userId)
  for (const blocked of all.blocked.values()) blocked.delete(userId)
}
