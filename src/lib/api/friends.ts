import { background, get } from '../requests/requests'
import type { ObjectRef } from './records'

export const friendsKey = ['friends'] as const

export interface FriendPerson {
  user: {
    id: number
    name: string
    nickname?: string | null
    avatarUrl?: string | null
    avatarObject?: ObjectRef | null
  }
  relation?: 'FRIEND' | 'OUTGOING' | 'INCOMING' | null
  /** What the runner calls them */
  remark?: string | null
  sharedTeams?: readonly string[]
}

/** The last word of a conversation, as far as lists and notices tell of it */
export interface LastMessage {
  id: number
  mine: boolean
  kind: string
  body?: string | null
  createdAt: string
  deleted?: boolean
  attachments?: readonly { mediaType: string; fileName?: string | null; durationMs?: number | null }[]
  inviteAt?: string | null
  invitePlace?: string | null
}

export interface FriendEntry {
  person: FriendPerson
  unread: number
  lastMessage?: LastMessage | null
}

export interface FriendsOverview {
  friends: readonly FriendEntry[]
  /** Teammates who aren't friends, but write */
  others?: readonly FriendEntry[]
  incoming: readonly FriendPerson[]
  outgoing: readonly FriendPerson[]
  unreadTotal: number
}

export const friendsApi = {
  overview: () => get<FriendsOverview>('/friends', background),
}
