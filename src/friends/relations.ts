import type { FriendPerson, FriendRelation } from '@/lib/api/friends'

/** The relation between the runner and another person, as text and as the next step */

function sharedTeamsText({ sharedTeams = [] }: FriendPerson): string {
  if (!sharedTeams.length) return ''
  return sharedTeams.length === 1 ? `同在「${sharedTeams[0]}」` : `同在 ${sharedTeams.length} 个团队`
}
const joined = (...parts: readonly string[]) => parts.filter(Boolean).join(' · ')

/** @shennanxing · 同在「江湾跑团」 */
export const friendPersonSubtitle = (person: FriendPerson): string =>
  joined(`@${person.user.name ?? ''}`, sharedTeamsText(person))

const DAY_MS = 86_400_000
export function friendshipText(person: FriendPerson, now: number = Date.now()): string {
  const days = person.since ? Math.max(1, Math.round((now - Date.parse(person.since)) / DAY_MS)) : 0
  return joined(`@${person.user.name}`, days ? `好友 ${days} 天` : '', sharedTeamsText(person))
}

/** What somebody wrote with their friend request, or else a shared team or a general text */
export function requestText(person: FriendPerson, friendWord: string): string {
  const message = person.requestMessage?.trim()
  if (message) return `“${message}”`
  return person.sharedTeams?.[0] ? `同在「${person.sharedTeams[0]}」` : `申请加${friendWord}`
}

type RelationAction = 'chat' | 'request' | 'accept' | 'none'

const ACTIONS: Record<FriendRelation, { label: string; action: RelationAction; primary: boolean }> = {
  FRIEND: { label: '发消息', action: 'chat', primary: false },
  OUTGOING: { label: '已申请', action: 'none', primary: false },
  INCOMING: { label: '同意', action: 'accept', primary: true },
}
const TO_BE = { label: '加好友', action: 'request', primary: true } as const

export const friendRelationAction = (relation: FriendRelation | null | undefined) =>
  (relation && ACTIONS[relation]) || TO_BE

/** How far both ran this week, in percent of the longer distance */
export function weekMileageBars(theirKm: number | null | undefined, myKm: number | null | undefined) {
  const [theirs, mine] = [theirKm, myKm].map((km) => Math.max(0, km ?? 0)) as [number, number]
  const most = Math.max(theirs, mine)
  const share = (km: number) => (most ? Math.round((km / most) * 100) : 0)
  return { theirs: share(theirs), mine: share(mine) }
}
