import { backgroundOptions, get, post, wrapInEnvelope } from '../requests/requests'
import { readList, readRecord } from './forms'
import type { ObjectRef } from './records'

/** What readers say to each other about books */

/** All cache keys about thoughts begin with it. Any change of a thought or comment invalidates them all. */
export const thoughtsKey = ['thoughts'] as const

/** A book of the library is known by its title, one that a runner uploaded by its id. */
type ThoughtSource = 'LIBRARY' | 'UPLOAD'
export type ThoughtAnchor = 'BOOK' | 'CHAPTER' | 'PASSAGE' | 'EXPLAIN' | 'TOPIC'
/** Which text of an uploaded book the thought is about */
export type ThoughtTextKind = 'original' | 'analysis' | 'overview'
export type ThoughtStance = 'A' | 'B' | 'DEPENDS'

export interface ThoughtAuthor {
  nickname?: string | null
  name?: string | null
  avatarObject?: ObjectRef | null
}

export interface ThoughtComment {
  id: number
  author: ThoughtAuthor
  /** The author of the comment to which this one replies */
  replyToName?: string | null
  body: string
  createdAt: string
  mine?: boolean
  deletable?: boolean
}

/** What a thought is about */
export interface ThoughtSubject {
  source: ThoughtSource
  anchor: ThoughtAnchor
  /** From 0; null for the guide (导读), or if the thought isn't about a chapter */
  chapter?: number | null
  chapterTitle?: string | null
  part?: ThoughtTextKind | null
  quote?: string | null
  /** The coach's explanation of the passage */
  explanation?: string | null
  topicKey?: string | null
  uploadId?: number | null
}

export interface LibraryThought extends ThoughtSubject {
  id: number
  /** For a topic, its question */
  bookTitle: string
  /** The key under which marks in the same text are stored */
  target?: string | null
  body?: string | null
  author: ThoughtAuthor
  mine?: boolean
  /** How it reached the reader: 江湾跑团、全站公开 */
  via?: string | null
  createdAt: string
  agreed?: boolean
  agreeCount: number
  commentCount: number
  /** In lists only the first ones; all if the thought was requested by itself */
  comments: ThoughtComment[]
  /** It is a recommendation. */
  recommend?: boolean
  stance?: ThoughtStance | null
  /** 支持观点 A：… */
  stanceLabel?: string | null
  paceBadge?: string | null
  /** The people and teams with whom it is shared, and 全站公开 if it is public. Only its author gets this list. */
  audiences?: { name: string }[]
}

export interface ThoughtFeedPage {
  items: LibraryThought[]
  nextBefore: number | null
}
export type ThoughtScope = 'all' | 'team' | 'friend' | 'public'

export interface BookThoughts {
  thoughts?: LibraryThought[] | null
  teammatesReading?: number | null
}

/** A question on which books disagree, and how many readers have chosen each side */
export interface ArenaTopic {
  topicKey: string
  question: string
  titles: string[]
  stanceACount: number
  stanceBCount: number
  stanceDependsCount: number
  totalCount: number
}

export interface ThoughtCreateBody extends Pick<ThoughtSubject, 'source' | 'anchor'> {
  title?: string
  uploadId?: number
  chapter: number | null
  part: ThoughtTextKind | null
  quote: string | null
  topicKey: string | null
  body: string | null
  teamIds: number[]
  friendIds: number[]
  isPublic?: boolean
  paceBadge?: string | null
  stance?: ThoughtStance
  recommend?: boolean
}

/** As anybody who has the link sees it */
export type PublicThought = Partial<Omit<LibraryThought, 'comments' | 'stance'>> & {
  authorName?: string | null
  authorPaceBadge?: string | null
  stance?: string | null
  comments?: (Partial<ThoughtComment> & { id: number; authorName?: string | null })[] | null
}

export type ThoughtReportTarget = { thoughtId: number } | { commentId: number }
export const THOUGHT_REPORT_REASONS = {
  HARASSMENT: '辱骂或骚扰',
  SPAM: '垃圾信息或广告',
  INAPPROPRIATE: '不适宜的内容',
  OTHER: '其他',
} as const
export type ThoughtReportReason = keyof typeof THOUGHT_REPORT_REASONS

const path = '/library/thoughts'
export const EMPTY_THOUGHT_LISTS = { comments: [] } as const

export const thoughtApi = {
  feed: (scope: ThoughtScope = 'all', before?: number | null, topicKey?: string | null) =>
    readRecord<ThoughtFeedPage | null>(
      wrapInEnvelope(
        get(path, { params: { scope, before: before ?? undefined, topicKey: topicKey ?? undefined } }),
      ),
      { items: [EMPTY_THOUGHT_LISTS] },
    ),
  arena: () => readList<ArenaTopic>(wrapInEnvelope(get(`${path}/arena`)), { titles: [] }),
  forBook: (book: { title: string } | { uploadId: number }) =>
    readRecord<BookThoughts | null>(
      wrapInEnvelope(get(`${path}/book`, { params: book, ...backgroundOptions })),
      {
        'thoughts?': [EMPTY_THOUGHT_LISTS],
      },
    ),
  detail: (id: number) =>
    readRecord<LibraryThought | null>(wrapInEnvelope(get(`${path}/${id}`)), EMPTY_THOUGHT_LISTS),
  publicDetail: (id: number) => wrapInEnvelope<PublicThought | null>(get(`${path}/public/${id}`)),
  create: (thought: ThoughtCreateBody) =>
    readRecord<LibraryThought | null>(wrapInEnvelope(post(path, thought)), EMPTY_THOUGHT_LISTS),
  comment: (id: number, body: string, replyToId: number | null = null) =>
    wrapInEnvelope<ThoughtComment | null>(post(`${path}/${id}/comments`, { body, replyToId })),
  removeComment: (commentId: number) => wrapInEnvelope(post(`${path}/comments/${commentId}/remove`)),
  agree: (id: number, on: boolean) =>
    wrapInEnvelope<Partial<LibraryThought> | null>(post(`${path}/${id}/agree`, { on })),
  remove: (id: number) => wrapInEnvelope(post(`${path}/${id}/remove`)),
  report: (target: ThoughtReportTarget, reason: ThoughtReportReason, detail?: string) =>
    wrapInEnvelope(
      post(`${path}/${'commentId' in target ? `comments/${target.commentId}` : target.thoughtId}/report`, {
        reason,
        detail: detail || null,
      }),
    ),
}
