import type { FriendPerson, FriendRelation, FriendSettings } from '../src/lib/api/friends.ts'
import samples from './data/direct.json'
import { people, personCard, sampleId, type SampleName } from './people.ts'
import { commonTeams } from './teams/teams.ts'
import { worldPart, type World } from './world.ts'
import { momentOf } from './sample-time.ts'

/** Friendships, friend requests, blocked people, and what friends may see */

interface Request {
  from: number
  to: number
  message: string | null
}

/** The same for two people in either order */
const pairKey = (one: number, other: number) => [one, other].sort((a, b) => a - b).join(' ')
const idsOf = ([one, other]: readonly string[]) => [
  sampleId[one as SampleName],
  sampleId[other as SampleName],
]

/** By default, being friends isn't enough to see each other's training. */
const DEFAULT_SETTINGS: FriendSettings = { searchable: true, friendsCanSeeTraining: false, pokeSuffix: '' }
const SAMPLE_SETTINGS: Partial<Record<SampleName, Partial<FriendSettings>>> = {
  friend: { friendsCanSeeTraining: true, pokeSuffix: '的听诊器' },
  veteran: { friendsCanSeeTraining: true, pokeSuffix: '的怀表' },
  suxiaobei: { friendsCanSeeTraining: true, pokeSuffix: '的镜头盖' },
  yezhiqiu: { searchable: false, pokeSuffix: '的书签' },
}

const friendRecords = worldPart('friendships', (world) => ({
  /** When each friendship began, by `pairKey` */
  since: new Map(
    samples.friendships.map(({ between, messages }) => {
      const [one, other] = idsOf(between)
      return [pairKey(one!, other!), momentOf(world, messages[0]!.at)]
    }),
  ),
  requests: [
    { from: sampleId.hemiao, to: sampleId.runner, message: '我是周三总跟在你后面的那个 😄' },
    { from: sampleId.runner, to: sampleId.gaoming, message: null },
  ] as Request[],
  /** The names that people give their friends. The key is `${userId} ${friendId}`. */
  remarks: new Map<string, string>(),
  /** The people whom each person has blocked */
  blocked: new Map<number, Set<number>>(),
  settings: new Map(
    Object.entries(SAMPLE_SETTINGS).map(([name, own]) => [
      sampleId[name as SampleName],
      { ...DEFAULT_SETTINGS, ...own },
    ]),
  ),
}))

export const areFriends = (world: World, one: number, other: number): boolean =>
  friendRecords(world).since.has(pairKey(one, other))

export function relationOf(world: World, userId: number, other: number): FriendRelation | null {
  if (areFriends(world, userId, other)) return 'FRIEND'
  const request = friendRecords(world).requests.find(
    ({ from, to }) => pairKey(from, to) === pairKey(userId, other),
  )
  return request ? (request.from === userId ? 'OUTGOING' : 'INCOMING') : null
}

export const friendIdsOf = (world: World, userId: number): number[] =>
  [...friendRecords(world).since.keys()].flatMap((key) => {
    const [one, other] = key.split(' ').map(Number)
    return one === userId ? [other!] : other === userId ? [one!] : []
  })

export const friendRequestsOf = (world: World, userId: number) => {
  const { requests } = friendRecords(world)
  return {
    incoming: requests.filter(({ to }) => to === userId).map(({ from }) => from),
    outgoing: requests.filter(({ from }) => from === userId).map(({ to }) => to),
  }
}

/** `other`, as `userId` sees them */
export function friendPerson(world: World, userId: number, other: number): FriendPerson {
  const { since, requests, remarks } = friendRecords(world)
  return {
    user: personCard(people(world).get(other)!),
    relation: relationOf(world, userId, other),
    remark: remarks.get(`${userId} ${other}`) ?? null,
    sharedTeams: commonTeams(world, userId, other).map(({ name }) => name),
    requestMessage: requests.find(({ from, to }) => from === other && to === userId)?.message ?? null,
    since: since.get(pairKey(userId, other)) ?? null,
  }
}

export function setRemark(world: World, userId: number, other: number, remark: string): string | null {
  const text = remark.trim().slice(0, 40)
  const { remarks } = friendRecords(world)
  if (text) remarks.set(`${userId} ${other}`, text)
  else remarks.delete(`${userId} ${other}`)
  return text || null
}

// ---- Requesting, accepting, ending ----

const withoutRequests = (world: World, one: number, other: number) => {
  const all = friendRecords(world)
  all.requests = all.requests.filter(({ from, to }) => pairKey(from, to) !== pairKey(one, other))
}

export function befriend(world: World, one: number, other: number) {
  withoutRequests(world, one, other)
  const { since } = friendRecords(world)
  if (!since.has(pairKey(one, other))) since.set(pairKey(one, other), world.now().toISOString())
}

/** Replaces any earlier request between the two, in either direction. */
export function requestFriendship(world: World, from: number, to: number, message: string | null) {
  withoutRequests(world, from, to)
  friendRecords(world).requests.push({ from, to, message })
}

/** Ends a friendship, or removes a request in either direction. */
export function unfriend(world: World, one: number, other: number) {
  withoutRequests(world, one, other)
  friendRecords(world).since.delete(pairKey(one, other))
}

// ---- Blocked ----

export const blockedBy = (world: World, userId: number): ReadonlySet<number> =>
  friendRecords(world).blocked.get(userId) ?? new Set()

export const isBlocked = (world: World, by: number, whom: number): boolean => blockedBy(world, by).has(whom)

export const isBlockedBetween = (world: World, one: number, other: number): boolean =>
  isBlocked(world, one, other) || isBlocked(world, other, one)

export function block(world: World, userId: number, other: number) {
  unfriend(world, userId, other)
  friendRecords(world).blocked.set(userId, new Set([...blockedBy(world, userId), other]))
}

export const unblock = (world: World, userId: number, other: number) =>
  void friendRecords(world).blocked.get(userId)?.delete(other)

// ---- What runners let others see ----

export const friendSettings = (world: World, userId: number): FriendSettings =>
  friendRecords(world).settings.get(userId) ?? DEFAULT_SETTINGS

export function changeFriendSettings(world: World, userId: number, changes: Partial<FriendSettings>) {
  const changed = { ...friendSettings(world, userId), ...changes }
  friendRecords(world).settings.set(userId, changed)
  return changed
}

/** May a friend see the owner's training? The owner decides it for all friends at once. */
export const canFriendSeeTraining = (world: World, ownerId: number, viewerId: number): boolean =>
  areFriends(world, ownerId, viewerId) && friendSettings(world, ownerId).friendsCanSeeTraining

/**
 * May `userId` find `other` and send a request? Never if one has blocked the other; otherwise if `other` is searchable,
 * or if a team, a friendship or a request connects the two.
 */
export const isFoundBy = (world: World, other: number, userId: number): boolean =>
  other !== userId &&
  !isBlockedBetween(world, userId, other) &&
  (friendSettings(world, other).searchable ||
    relationOf(world, userId, other) !== null ||
    commonTeams(world, userId, other).length > 0)

/** Removes a deleted account's friendships and requests, and takes it out of other people's lists of blocked people. */
export function forgetFriendsOf(world: World, userId: number) {
  const all = friendRecords(world)
  for (const other of friendIdsOf(world, userId)) unfriend(world, userId, other)
  all.requests = all.requests.filter(({ from, to }) => from !== userId && to !== userId)
  for (const blocked of all.blocked.values()) blocked.delete(userId)
}
