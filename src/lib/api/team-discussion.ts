/*
 * Reads and changes a team's discussion: its messages, attachments, pins and sign-ups. Paths grow
 * from the team's id and the message's id, and nothing is remembered between calls, so callers
 * pass on ids and cursors themselves. Calls that change a message usually answer with it, and
 * `messageIn` reads that answer with the same lists as a page's items, which gives both the same
 * form. An attachment is uploaded first, and its id then goes into the new message.
 */
import type { ApiEnvelope } from '../requests/envelope'
import type { RequestOptions } from '../requests/http'
import { backgroundOptions, get, patch, post, put, remove, upload } from '../requests/requests'
import type { MessageRecord } from './coach'
import { readList, readRecord } from './forms'
import type { ObjectRef } from './records'
import {
  EMPTY_MESSAGE_LISTS,
  type ChatAiQuestion,
  type ChatAttachment,
  type ChatLocation,
  type ChatSticker,
  type DiscussionReference,
  type DiscussionReferenceSummary,
  type ForwardCard,
  type MediaType,
  type MessageKind,
  type MessageReaction,
  type ReferenceKind,
  type SegmentPbCard,
  type SharedStretch,
  type StatusCard,
  type ThoughtCard,
} from './talk'
import { teamKey } from './team'

/**
 * Begins with the team's key: `discussionKey(7, 'pins')` is `['team', 7, 'discussion', 'pins']`.
 * Whatever matches keys by the beginning `['team', 7]` therefore reaches the discussion too.
 */
export const discussionKey = (teamId: number, ...part: unknown[]) => teamKey(teamId, 'discussion', ...part)
/**
 * Holds no team id, in line with `getDiscussionUnreadSummary`, which gets the counts of several
 * teams in one answer.
 */
export const discussionUnreadKey = ['discussion-unread'] as const

// ---- Sign-ups ----

export interface SignupPaceGroup {
  id: number
  name: string
  pace?: string | null
  goingCount?: number | null
  /** How many people are expected in this group; some of them may not have answered */
  expectedCount?: number | null
}

export interface SignupPerson {
  userId: number
  displayName?: string | null
  avatarObject?: ObjectRef | null
}

export type SignupResponse = 'GOING' | 'DECLINED'

/** What a sign-up for one of the team's sessions says about that session */
interface SignupWorkout {
  activity?: string | null
  format?: string | null
  steps?: readonly { label?: string | null; text: string }[]
  total?: string | null
  teamTrainSetId?: number | null
}

export interface TeamSignup extends SignupWorkout {
  title: string
  startAt?: string | null
  /** Nobody can answer after it. */
  deadline?: string | null
  place?: string | null
  note?: string | null
  paceGroups?: readonly SignupPaceGroup[]
  /** Only as many people as a card shows */
  going: readonly SignupPerson[]
  /**
   * Take the number from here and not from the length of `going`, which holds only part of the
   * people.
   */
  goingCount: number
  declinedCount: number
  mine?: SignupResponse | null
  mineGroup?: number | null
  /** The service takes no more answers. */
  closed?: boolean
  /** The session was called off. */
  cancelled?: boolean
}

export interface PaceGroupFields {
  /** Missing for a new group */
  id?: number
  name: string
  pace: string | null
}

/**
 * The names differ from those in `TeamSignup`: what is sent as `placeName` and `deadlineAt` is
 * read as `place` and `deadline`. A sign-up that was read must be converted before its fields can
 * be sent.
 */
export interface SignupFields extends SignupWorkout {
  title: string
  startAt: string
  placeName?: string
  deadlineAt?: string
  note?: string
  paceGroups?: readonly PaceGroupFields[]
}

/** What a link to a sign-up shows, also to people outside the team */
export interface SignupPreview {
  teamName: string
  teamAvatarObject?: ObjectRef | null
  title: string
  startAt?: string | null
  deadline?: string | null
  place?: string | null
  goingCount: number
  paceGroups?: readonly SignupPaceGroup[]
  closed?: boolean
  /** The visitor is in the team already. */
  member?: boolean
  teamTrainSetId?: number | null
  teamTrainSetDate?: string | null
}

// ---- Messages ----

interface Author {
  userId: number
  displayName?: string | null
  avatarObject?: ObjectRef | null
}

export interface QuotedMessage {
  id: number
  body?: string | null
  deletedAt?: string | null
  author?: Author | null
  attachments?: readonly ChatAttachment[]
  reference?: DiscussionReference | null
}

export interface DiscussionMessage {
  /** Newer messages have higher ids. Below 0 while only this device has the message */
  id: number
  teamId: number
  kind?: MessageKind | null
  body?: string | null
  createdAt: string
  updatedAt?: string | null
  editedAt?: string | null
  /** A deleted message stays in the list. */
  deletedAt?: string | null
  pinnedAt?: string | null
  author: Author
  /** For a poke or a cheer: the person it is for */
  target?: Author | null
  mentionsMe?: boolean
  viewerCanEdit?: boolean
  viewerCanDelete?: boolean
  attachments?: readonly ChatAttachment[]
  quotedMessage?: QuotedMessage | null
  reference?: DiscussionReference | null
  reactions?: readonly MessageReaction[]
  signup?: TeamSignup | null
  ai?: ChatAiQuestion | null
  segment?: SharedStretch | null
  forward?: ForwardCard | null
  sticker?: ChatSticker | null
  location?: ChatLocation | null
  segmentPb?: SegmentPbCard | null
  statusCard?: StatusCard | null
  thought?: ThoughtCard | null
  clientRequestId?: string | null
}

export interface DiscussionPage {
  /** The oldest first */
  items: readonly DiscussionMessage[]
  /** Sent as `updatedSince` to request what has changed since this answer */
  cursor?: string | null
  hasMoreBefore?: boolean
  firstUnreadMessageId?: number | null
  unreadCount?: number
}

/**
 * Because a page's items begin with the oldest, paging back from messages 40 to 69 means a
 * `beforeId` of 40, the first item's id. `updatedSince` takes a page's `cursor` and not an id.
 */
export interface DiscussionPageQuery {
  limit?: number
  beforeId?: number
  afterId?: number
  updatedSince?: string
}

/** `kind` decides which fields are set. */
export interface NewDiscussionMessage extends Partial<SignupFields> {
  /** If the same person sends the same id twice, only one message is stored. */
  clientRequestId: string
  kind?: MessageKind
  body?: string | null
  reference?: { kind: ReferenceKind; id: number } | null
  attachmentIds?: readonly number[]
  replyToMessageId?: number | null
  mentionUserIds?: readonly number[]
  targetUserId?: number
  question?: string
  followUpOf?: number
  builtinSticker?: string
  stickerId?: number
  segmentId?: number
  trainResultId?: number
  fromKm?: number
  toKm?: number
  latitude?: number
  longitude?: number
  placeAddress?: string
}

export interface ReferencePage {
  items: readonly DiscussionReferenceSummary[]
  nextCursor?: string | null
}

/**
 * Adds the people of a sign-up to the lists of the cards. A new card whose type promises a list
 * needs an entry here or in `EMPTY_MESSAGE_LISTS`. Optional lists such as `paceGroups` are left
 * out, so code that uses them has to check for them.
 */
const DISCUSSED = { ...EMPTY_MESSAGE_LISTS, signup: { going: [] } } as const
const messageIn = (answer: Promise<ApiEnvelope>) => readRecord<DiscussionMessage>(answer, DISCUSSED)

const TRANSCRIBING = { timeout: 60_000 }
const discussion = (teamId: number) => `/team/${teamId}/discussion`
/**
 * `message(7, 42)` gives `/team/7/discussion/messages/42`, and the calls below add endings such as
 * `/pin` to it.
 */
const message = (teamId: number, id: number) => `${discussion(teamId)}/messages/${id}`

export const discussionApi = {
  // Without `options.background` the spread adds nothing and the request runs with the usual
  // options. The lists of `DISCUSSED` are wrapped in an array because they apply to each item of
  // the page.
  getDiscussionMessages: (
    teamId: number,
    query: DiscussionPageQuery = {},
    options: { background?: boolean } = {},
  ) =>
    readRecord<DiscussionPage>(
      get(`${discussion(teamId)}/messages`, {
        params: query,
        ...(options.background && backgroundOptions),
      }),
      { items: [DISCUSSED] },
    ),
  getDiscussionMessage: (teamId: number, id: number) =>
    messageIn(get(message(teamId, id), backgroundOptions)),
  // The `clientRequestId` must come from the caller, who makes it once per message and reuses it
  // for every retry. A new id for a retry would make the service store a second message.
  createDiscussionMessage: (teamId: number, fields: NewDiscussionMessage) =>
    messageIn(post(`${discussion(teamId)}/messages`, fields, backgroundOptions)),
  updateDiscussionMessage: (teamId: number, id: number, changes: { body: string }) =>
    messageIn(patch(message(teamId, id), changes)),
  // Answers with the message as well, so the list can show it as deleted instead of dropping it.
  deleteDiscussionMessage: (teamId: number, id: number) => messageIn(remove(message(teamId, id))),
  // The first of two steps: the `id` in the answer belongs in the `attachmentIds` of
  // `createDiscussionMessage`. Until then no message refers to the file.
  uploadDiscussionAttachment: (
    teamId: number,
    file: File,
    {
      durationMs,
      mediaType,
      onProgress,
    }: { durationMs?: number; mediaType?: MediaType; onProgress?: (share: number) => unknown } = {},
  ) => {
    const form = new FormData()
    form.append('file', file, file.name)
    // A duration of 0 counts as unknown and becomes undefined, while 1500 stays 1500.
    const params = { durationMs: durationMs || undefined, mediaType }
    // `asItIs` is true just for the media type `FILE`, and false if no type is given.
    // `backgroundOptions` is spread last, so a field that it shares with the ones above would win.
    return upload<ChatAttachment>(`${discussion(teamId)}/attachments`, form, {
      params,
      asItIs: mediaType === 'FILE',
      isStored: true,
      onProgress,
      ...backgroundOptions,
    })
  },

  reactDiscussionMessage: (teamId: number, id: number, emoji: string) =>
    messageIn(put(`${message(teamId, id)}/reaction`, { emoji })),
  // `readList` takes the form of a single item, so `DISCUSSED` is passed without the array that a
  // page's `items` need.
  getDiscussionPins: (teamId: number) =>
    readList<DiscussionMessage>(get(`${discussion(teamId)}/pins`, backgroundOptions), DISCUSSED),
  // Pins and unpins alike, depending on `pinned`, which goes into the parameters. The `undefined`
  // holds the place of the body.
  pinDiscussionMessage: (teamId: number, id: number, pinned: boolean) =>
    messageIn(put(`${message(teamId, id)}/pin`, undefined, { params: { pinned } })),
  transcribeDiscussionVoice: (teamId: number, id: number) =>
    messageIn(post(`${message(teamId, id)}/transcribe`, undefined, TRANSCRIBING)),
  // The outcome is found in the returned message, in the `kbStatus` and `kbMessage` of its
  // attachments. Without an `attachmentId` the request names only the message.
  submitDiscussionFileToKb: (teamId: number, id: number, attachmentId?: number) =>
    messageIn(
      post(`${message(teamId, id)}/kb-submit`, undefined, {
        params: { attachmentId },
        timeout: 70_000,
      }),
    ),

  // An empty `code` becomes undefined. `options` is spread last and not merged, so `params` given
  // there would replace the `code`.
  signupPreview: (teamId: number, id: number, code?: string, options?: RequestOptions) =>
    get<SignupPreview>(`${message(teamId, id)}/signup-preview`, {
      params: { code: code || undefined },
      ...options,
    }),
  // Both values are sent every time. Leaving out `paceGroup` sends null and not the earlier
  // choice, so a caller who wants to keep the group has to pass it again.
  respondSignup: (
    teamId: number,
    id: number,
    response: SignupResponse | null,
    paceGroup: number | null = null,
  ) => messageIn(put(`${message(teamId, id)}/signup`, { response, paceGroup })),
  // Groups that exist already must keep their `id` here, because a group without one counts as
  // new.
  editSignupGroups: (teamId: number, id: number, groups: readonly PaceGroupFields[]) =>
    messageIn(put(`${message(teamId, id)}/signup-groups`, { groups })),

  /** What the coach did and said for a question, for its asker only */
  getDiscussionAiTurn: (teamId: number, id: number) =>
    readList<MessageRecord>(get(`${message(teamId, id)}/ai-turn`, backgroundOptions)),

  // Answers with plain numbers instead of message records, so there are no inner lists to name for
  // `readList`.
  searchDiscussion: (teamId: number, q: string) =>
    readList<number>(get(`${discussion(teamId)}/search`, { params: { q } })),
  digestDiscussion: (teamId: number, fromMessageId: number) =>
    post<{ summary: string; count: number }>(`${discussion(teamId)}/digest`, undefined, {
      params: { fromMessageId },
      timeout: 60_000,
    }),
  // One id is enough, since newer messages have higher ids. It must be the id of a stored message:
  // those below 0 are known to this device only.
  markDiscussionRead: (teamId: number, lastReadMessageId: number) =>
    put(`${discussion(teamId)}/read`, { lastReadMessageId }, backgroundOptions),
  // To continue, pass the `nextCursor` of one page as the `cursor` of the next request, with the
  // same filters.
  getDiscussionReferences: (
    teamId: number,
    query: { kind?: ReferenceKind; query?: string; memberId?: number; cursor?: string; limit?: number } = {},
  ) => readRecord<ReferencePage>(get(`${discussion(teamId)}/references`, { params: query }), { items: [] }),
  // `countsByTeamId` can be missing. Its keys are texts, as in any JSON object, so team 501 is
  // listed under `'501'`.
  getDiscussionUnreadSummary: () =>
    get<{ countsByTeamId?: Record<string, number> }>('/team/discussion/unread-summary'),
}
