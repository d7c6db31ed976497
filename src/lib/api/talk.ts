import type { CheckinOverall, PainTrend, RunFeedback } from './status'
import type { ObjectRef } from './records'

/** Messages in a team's discussion and between two people. Whatever others wrote in them is untrusted. */

export type MessageKind =
  | 'TEXT'
  /** Pictures and videos between two people. In a discussion they are attachments of a `TEXT`. */
  | 'MEDIA'
  | 'VOICE'
  | 'STICKER'
  | 'FILE'
  | 'CHEER'
  /** A question to the coach, and his answer */
  | 'AI'
  | 'LOCATION'
  /** A segment, with the sender's best time if there is one */
  | 'SEGMENT_PB'
  | 'FORWARD'
  | 'ACTIVITY'
  | 'RUN_INVITE'
  | 'PLAN'
  | 'POKE'
  /** A stretch of a run */
  | 'SEGMENT'
  | 'STATUS'
  | 'THOUGHT'
  | 'SIGNUP'

export type MediaType = 'IMAGE' | 'VIDEO' | 'AUDIO' | 'FILE'

export interface ChatAttachment {
  /** Above 0 once it is stored */
  id: number
  mediaType: MediaType
  contentType?: string | null
  fileName?: string | null
  sizeBytes?: number | null
  durationMs?: number | null
  /** What was said in a recording, once somebody has requested the transcript */
  transcript?: string | null
  object?: ObjectRef | null
  /** For a file that is still only on this device */
  localUrl?: string
  /** What became of it after it was suggested for the coach's knowledge base */
  kbStatus?: 'SUBMITTED' | 'DUPLICATE' | 'REJECTED' | null
  kbMessage?: string | null
}

export interface MessageReaction {
  emoji: string
  count: number
  mine: boolean
}

/** A picture that came with the app, or one that somebody uploaded */
export interface ChatSticker {
  /** Its path: `paodao/ok.png` */
  builtin?: string | null
  id?: number | null
  object?: ObjectRef | null
}

export interface ChatAiQuestion {
  question: string
  /** Unless this is `DONE` or `FAILED`, the coach is still working on the answer. */
  status: 'PENDING' | 'DONE' | 'FAILED' | (string & {})
  answer?: string | null
  /** As the coach made them, not parsed yet */
  charts?: readonly unknown[] | null
  conversationId?: number | null
  progress?: string | null
  /** The answer so far */
  partial?: string | null
  followUpOf?: number | null
  followUpPreview?: string | null
}

export interface ChatLocation {
  name?: string | null
  address?: string | null
  /** WGS-84 */
  latitude: number
  longitude: number
}

export interface SegmentPbCard {
  segmentId: number
  name?: string | null
  /** It was recommended to the whole team. */
  recommended?: boolean
  distanceMeters?: number | null
  teamRunners?: number | null
  /** In the last 30 days */
  teamRecentRuns?: number | null
  /** The sender's best time; null without one */
  bestMillis?: number | null
  rank?: number | null
  entryCount?: number | null
  leaderName?: string | null
  leaderMillis?: number | null
}

/** Kilometre, seconds per kilometre, heart rate (0 if unknown) */
export type StretchPoint = readonly [km: number, pace: number, heartRate: number]

/** A part of one run, with the averages of the whole run for comparison */
export interface TrackStretch {
  fromKm: number
  toKm: number
  durationSeconds: number | null
  avgPaceSecPerKm: number | null
  firstThirdPaceSecPerKm: number | null
  lastThirdPaceSecPerKm: number | null
  avgBpm: number | null
  startBpm: number | null
  endBpm: number | null
  wholeAvgPaceSecPerKm: number | null
  wholeAvgBpm: number | null
  points: readonly StretchPoint[]
}

export interface SharedActivitySummary {
  activityId: number
  /** The team through which it may be seen */
  teamId?: number | null
  ownerName?: string | null
  name?: string | null
  distanceKm?: number | null
  durationSeconds?: number | null
  avgPaceSecPerKm?: number | null
  avgBpm?: number | null
  routePolyline?: string | null
}

export interface SharedPlanSummary {
  title?: string | null
  teamName?: string | null
  date?: string | null
  /** The session was called off. */
  cancelled?: boolean | null
}

export type SharedStretch = TrackStretch & {
  activity?: SharedActivitySummary | null
  comment?: string | null
}

export interface StatusCard {
  userId: number
  name: string
  checkinAt?: string | null
  overall?: CheckinOverall | null
  note?: string | null
  injuries: readonly { bodySite: string; painScore?: number | null; trend?: PainTrend | null }[]
  /** The newest first */
  runs: readonly Omit<RunFeedback, 'trainResultId'>[]
  weekRuns: number
  weekKm: number
  stamina?: number | null
}

/** A reader's thought or recommendation */
export interface ThoughtCard {
  thoughtId?: number | null
  recommend?: boolean
  /** False once the thought was deleted */
  available?: boolean
  canOpen?: boolean
  source?: string | null
  anchor?: 'BOOK' | 'CHAPTER' | 'PASSAGE' | 'EXPLAIN' | 'TOPIC' | null
  bookTitle?: string | null
  title?: string | null
  /** From 0 */
  chapter?: number | null
  chapterTitle?: string | null
  topicQuestion?: string | null
  quote?: string | null
  body?: string | null
  agreeCount?: number | null
  commentCount?: number | null
}

export interface ForwardCard {
  kind: MessageKind
  authorId?: number | null
  authorName?: string | null
  body?: string | null
  attachments?: readonly ChatAttachment[]
  ai?: ChatAiQuestion | null
  sticker?: ChatSticker | null
  location?: ChatLocation | null
  segmentPb?: SegmentPbCard | null
  sentAt?: string | null
  /** Whether the viewer may open the original message */
  canOpen?: boolean
  sourceType?: 'TEAM_DISCUSSION' | 'DIRECT_MESSAGE' | (string & {})
  sourceTeamId?: number | null
  sourceTeamName?: string | null
  sourceMessageId?: number | null
  sourcePeerName?: string | null
}

export interface MessageReplyRef {
  id: number
  senderId?: number
  kind?: MessageKind
  preview?: string | null
  deleted?: boolean
  /** Set if a private message replies to one in a team's discussion */
  source?: 'TEAM_DISCUSSION' | null
  teamName?: string | null
  authorName?: string | null
}

export type InviteResponse = 'GOING' | 'DECLINED'

/** A private message. Discussions convert some of their messages to this form to show them. */
export interface DirectMessage {
  /** Above 0 once the service has it */
  id: number
  senderId: number
  /** In a discussion either the team's id or 0 */
  recipientId: number
  /** Chosen by the sender. A message that is sent twice with the same id is stored once. */
  clientRequestId: string
  mine: boolean
  kind: MessageKind
  body?: string | null
  createdAt: string
  readAt?: string | null
  deleted?: boolean
  recallable?: boolean
  /** It is still to be sent from this device. */
  pending?: boolean
  failed?: boolean
  attachments?: readonly ChatAttachment[]
  replyTo?: MessageReplyRef | null
  reactions?: readonly MessageReaction[]
  sticker?: ChatSticker | null
  ai?: ChatAiQuestion | null
  forward?: ForwardCard | null
  location?: ChatLocation | null
  segmentPb?: SegmentPbCard | null
  segment?: SharedStretch | null
  statusCard?: StatusCard | null
  thought?: ThoughtCard | null
  activity?: SharedActivitySummary | null
  plan?: SharedPlanSummary | null
  inviteAt?: string | null
  invitePlace?: string | null
  inviteDistanceKm?: number | null
  inviteResponse?: InviteResponse | null
}

/** The lists that a message's cards must have, for `readRecord` and `readList` */
export const EMPTY_MESSAGE_LISTS = {
  segment: { points: [] },
  statusCard: { injuries: [], runs: [] },
} as const

// ---- What a discussion's message refers to ----

export type ReferenceKind = 'PLAN' | 'ACTIVITY'

export interface DiscussionReferenceSummary {
  id: number
  kind: ReferenceKind
  title: string
  planDate?: string | null
  participantCount?: number | null
  activityDate?: string | null
  activityType?: string | null
  ownerId?: number | null
  ownerName?: string | null
  distanceKm?: number | null
  durationSeconds?: number | null
  routePolyline?: string | null
}

export interface DiscussionReference {
  kind: ReferenceKind
  id: number
  summary?: DiscussionReferenceSummary | null
  /** False if the viewer can't see it */
  available?: boolean
}
