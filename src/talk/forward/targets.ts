import type { FriendsOverview } from '@/lib/api/friends'
import { objectAccessUrl } from '@/lib/api/objects'
import type { OwnTeam } from '@/lib/api/team'
import { isRecord } from '@/lib/checks'
import { readSaved, saveForRunner } from '@/lib/runner-storage'
import { personName } from '@/lib/person-name'
import { momentMillis } from '@/lib/time'

/** A friend or team to whom a message can be forwarded */
export interface ForwardTarget {
  /** `dm:1031` or `team:501` */
  key: string
  type: 'dm' | 'team'
  id: number
  name: string
  avatarUrl: string | null
  hint: string
  /** When the conversation was last used, as far as this device knows; 0 for never */
  lastAt: number
}

const RECENT = 'talk-recent'
const MAX_RECENT = 60
const KEPT_DAYS = 365

export function readRecentTouches(): Readonly<Record<string, number>> {
  const kept = readSaved(RECENT)
  return isRecord(kept) ? (kept as Record<string, number>) : {}
}

/** Remembers that the runner has just read or written in this conversation. */
export function touchRecentTarget(key: string, now = Date.now()) {
  const latest = Object.entries({ ...readRecentTouches(), [key]: now }).sort(([, a], [, b]) => b - a)
  saveForRunner(RECENT, Object.fromEntries(latest.slice(0, MAX_RECENT)), undefined, KEPT_DAYS)
}

/** The most recently used conversations come first. */
export function forwardTargets(
  friends: FriendsOverview['friends'],
  teams: readonly OwnTeam[],
  touches: Readonly<Record<string, number>>,
): ForwardTarget[] {
  const people = friends
    .filter(({ person }) => person.relation === 'FRIEND')
    .map(({ person: { user, remark }, lastMessage }): ForwardTarget => {
      const key = `dm:${user.id}`
      return {
        key,
        type: 'dm',
        id: user.id,
        name: personName({ ...user, remark }),
        avatarUrl: user.avatarUrl || objectAccessUrl(user.avatarObject) || null,
        hint: '好友',
        lastAt: Math.max(momentMillis(lastMessage?.createdAt) || 0, touches[key] ?? 0),
      }
    })
  const groups = teams.map(({ id, name, avatarUrl }): ForwardTarget => {
    const key = `team:${id}`
    return {
      key,
      type: 'team',
      id,
      name,
      avatarUrl: avatarUrl ?? null,
      hint: '团队讨论',
      lastAt: touches[key] ?? 0,
    }
  })
  return [...people, ...groups].sort((a, b) => b.lastAt - a.lastAt || a.name.localeCompare(b.name, 'zh-CN'))
}
