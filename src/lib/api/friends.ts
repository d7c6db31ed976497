import { isRecord, recordsIn } from '../checks'
import type { ApiEnvelope } from '../requests/envelope'
import { backgroundOptions, get, post, put, remove, upload } from '../requests/requests'
import type { MessageRecord } from './coach'
import { convertAnswer, readList, readRecord } from './forms'
import {
  EMPTY_MESSAGE_LISTS,
  type ChatSticker,
  type DirectMessage,
  type InviteResponse,
  type MediaType,
  type SharedActivitySummary,
} from './talk'
import type { ObjectRef, TrainResultItem, TrainSet } from './records'

/** Cache keys about friends begin with it, also for messages and runs together, but not for a friend's training. */
export const friendsKey = ['friends'] as const
/** The runner's own stickers */
export const stickersKey = ['stickers'] as const

export type FriendRelation = 'FRIEND' | 'OUTGOING' | 'INCOMING'

export interface FriendPerson {
  user: {
    id: number
    name: string
    nickname?: string | null
    avatarUrl?: string | null
    avatarObject?: ObjectRef | null
  }
  /** Not set if there is neither a friendship nor a request; `OUTGOING` is the runner's own request. */
  relation?: FriendRelation | null
  /** What the runner calls them */
  remark?: string | null
  sharedTeams?: readonly string[]
  /** What they wrote with their request */
  requestMessage?: string | null
  /** When they became friends */
  since?: string | null
}

/** The last message of a conversation, with at least the fields that lists and notifications need */
export type LastMessage = Pick<DirectMessage, 'id' | 'mine' | 'kind' | 'createdAt'> & Partial<DirectMessage>

export interface FriendEntry {
  person: FriendPerson
  unread: number
  lastMessage?: LastMessage | null
  /** They have written, and the runner has never replied. */
  awaitingMyReply?: boolean
}

export interface FriendsOverview {
  friends: readonly FriendEntry[]
  /** Teammates who aren't friends, but with whom the runner has a conversation */
  others?: readonly FriendEntry[]
  incoming: readonly FriendPerson[]
  outgoing: readonly FriendPerson[]
  unreadTotal: number
}

export interface FriendSettings {
  /** Whether strangers can find the runner by name */
  searchable: boolean
  friendsCanSeeTraining: boolean
  /** The text after 拍了拍你; empty for the default */
  pokeSuffix: string
}

/** A recent activity: one of the runner's own that can be shared, or a friend's */
export interface RecentActivity extends SharedActivitySummary {
  date?: string | null
}

export interface FriendProfile {
  person: FriendPerson
  trainingVisible: boolean
  /** Whether both share their training */
  comparisonAvailable: boolean
  theirWeekKm?: number | null
  myWeekKm?: number | null
  recentActivities?: readonly RecentActivity[]
}

/** A run that the runner did together with another person */
export interface RunTogether {
  groupRunId: number | string
  startedAt: string
  place?: string | null
  teamName?: string | null
  minutesTogether?: number | null
  myDistanceKm?: number | null
  myPaceSecPerKm?: number | null
  theirDistanceKm?: number | null
  theirPaceSecPerKm?: number | null
  person?: FriendPerson | null
}

export interface RunInvite {
  messageId: number
  inviteAt: string
  invitePlace?: string | null
  inviteDistanceKm?: number | null
  inviteResponse?: InviteResponse | null
  /** The runner sent it. */
  mine: boolean
  person: FriendPerson
}

/** What may be sent to somebody now */
export interface DirectMessageAccess {
  level: 'FRIEND' | 'TEAMMATE' | 'NONE'
  canSend: boolean
  /** Whether more than text can be sent */
  canSendRich: boolean
  waitingForReply: boolean
}

export interface DirectConversationPage {
  /** Pages of older messages lack this field and the next three. */
  person?: FriendPerson | null
  access?: DirectMessageAccess | null
  runTogether?: RunTogether | null
  /** For requesting newer messages */
  cursor?: string | null
  messages: readonly DirectMessage[]
  /** There are older messages. */
  hasMore?: boolean
}

/** A message with the fields of its kind. If it is sent twice with the same `clientRequestId`, it is stored once. */
export interface DirectMessagePayload {
  kind: DirectMessage['kind']
  clientRequestId: string
  body?: string
  [field: string]: unknown
}

export const directReportReasons = {
  HARASSMENT: '辱骂或骚扰',
  SPAM: '垃圾信息或广告',
  INAPPROPRIATE: '不适宜的内容',
  OTHER: '其他',
}
export type DirectReportReason = keyof typeof directReportReasons

interface AttachmentDetails {
  fileName?: string
  /** For a recording */
  durationMs?: number
  mediaType?: MediaType
  /** Gets the part that has been sent, from 0 to 1 */
  onProgress?: (fraction: number) => void
}

const ENTRIES = [{ lastMessage: EMPTY_MESSAGE_LISTS }] as const

const talk = (userId: number) => `/direct-messages/${userId}`
const isPerson = (person: unknown) => isRecord(person) && isRecord(person.user)
/** Leaves out entries without a person, so that the rest of the list can be shown. */
function withPeople({ friends, others, incoming, outgoing, ...rest }: FriendsOverview): FriendsOverview {
  const entries = (value: unknown) =>
    (recordsIn(value) as unknown as FriendEntry[]).filter(({ person }) => isPerson(person))
  const people = (value: unknown) => (recordsIn(value) as unknown as FriendPerson[]).filter(isPerson)
  return {
    ...rest,
    friends: entries(friends),
    others: entries(others),
    incoming: people(incoming),
    outgoing: people(outgoing),
  }
}

const message = (id: number) => `/direct-messages/messages/${id}`
const messageIn = (answer: Promise<ApiEnvelope>) => readRecord<DirectMessage>(answer, EMPTY_MESSAGE_LISTS)

export const friendsApi = {
  overview: () =>
    convertAnswer(
      readRecord<FriendsOverview>(get('/friends', backgroundOptions), {
        friends: ENTRIES,
        'others?': ENTRIES,
        incoming: [],
        outgoing: [],
      }),
      (overview) => overview && withPeople(overview),
    ),
  search: (q: string) => readList<FriendPerson>(get('/friends/search', { params: { q } })),
  suggestions: () => readList<FriendPerson>(get('/friends/suggestions', backgroundOptions)),
  request: (userId: number, text?: string) =>
    post<{ relation: FriendRelation }>(`/friends/${userId}/request`, { message: text }),
  accept: (userId: number) => post<{ relation: FriendRelation }>(`/friends/${userId}/accept`),
  /** Ends a friendship, or removes a request in either direction */
  remove: (userId: number) => remove(`/friends/${userId}`),
  setRemark: (userId: number, remark: string) =>
    put<{ remark: string | null }>(`/friends/${userId}/remark`, { remark }),
  getSettings: () => get<FriendSettings>('/friends/settings'),
  updateSettings: (changes: Partial<FriendSettings>) => put<FriendSettings>('/friends/settings', changes),
  profile: (userId: number) => get<FriendProfile>(`/friends/${userId}/profile`),
  myRecentActivities: () => readList<RecentActivity>(get('/friends/my-recent-activities')),
  runTogether: () => readList<RunTogether>(get('/friends/run-together', backgroundOptions)),

  messages: (userId: number, before?: number, options: { background?: boolean } = {}) =>
    readRecord<DirectConversationPage>(
      get(talk(userId), { params: { before }, ...(options.background && backgroundOptions) }),
      { messages: [EMPTY_MESSAGE_LISTS] },
    ),
  messagesSince: (userId: number, since: string) =>
    readRecord<DirectConversationPage>(get(talk(userId), { params: { since }, ...backgroundOptions }), {
      messages: [EMPTY_MESSAGE_LISTS],
    }),
  /** Returns the ids of the messages that contain the text */
  searchMessages: (userId: number, q: string) =>
    readList<number>(get(`${talk(userId)}/search`, { params: { q } })),
  send: (userId: number, sent: DirectMessagePayload) =>
    messageIn(post(talk(userId), sent, backgroundOptions)),
  recall: (id: number) => messageIn(remove(message(id))),
  react: (id: number, emoji: string) => messageIn(put(`${message(id)}/reaction`, { emoji })),
  report: (id: number, report: { reason: DirectReportReason; detail?: string }) =>
    post(`${message(id)}/report`, report),
  transcribe: (id: number) => messageIn(post(`${message(id)}/transcribe`, undefined, { timeout: 60_000 })),
  submitToKb: (id: number, attachmentId?: number) =>
    messageIn(
      post(`${message(id)}/kb-submit`, undefined, {
        params: attachmentId === undefined ? undefined : { attachmentId },
        timeout: 90_000,
      }),
    ),
  /** What the coach did and said for a question, for its asker only */
  getAiTurn: (id: number) => readList<MessageRecord>(get(`${message(id)}/ai-turn`, backgroundOptions)),
  activityDetail: (id: number) => get<TrainResultItem>(`${message(id)}/activity`),
  planDetail: (id: number) => get<TrainSet>(`${message(id)}/plan`),
  runInvites: () => readList<RunInvite>(get('/direct-messages/run-invites', backgroundOptions)),
  respondInvite: (id: number, response: InviteResponse) =>
    messageIn(post(`${message(id)}/invite-response`, { response })),

  /** Uploads a file for a message that is about to be sent. A recording has no name of its own. */
  uploadAttachment(file: Blob, { fileName, durationMs, mediaType, onProgress }: AttachmentDetails = {}) {
    const form = new FormData()
    form.append('file', file, fileName || (file instanceof File && file.name) || 'voice')
    if (durationMs) form.append('durationMs', String(Math.round(durationMs)))
    return upload<{ id: number }>('/direct-messages/attachments', form, {
      params: mediaType && { mediaType },
      asItIs: mediaType === 'FILE',
      isStored: true,
      onProgress,
      ...backgroundOptions,
    })
  },

  /** The runner's own stickers */
  stickers: () => readList<ChatSticker>(get('/direct-messages/stickers')),
  uploadSticker(picture: Blob) {
    const form = new FormData()
    form.append('file', picture)
    return upload<ChatSticker>('/direct-messages/stickers', form)
  },
  /** Saves a sticker from a message, or one of its pictures as a sticker */
  favoriteSticker: (id: number, attachmentId?: number) =>
    post<ChatSticker>(`${message(id)}/favorite-sticker`, undefined, {
      params: attachmentId === undefined ? undefined : { attachmentId },
    }),
  deleteSticker: (id: number) => remove(`/direct-messages/stickers/${id}`),
}
