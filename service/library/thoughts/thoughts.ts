import type {
  ThoughtAnchor,
  ThoughtAuthor,
  ThoughtScope,
  ThoughtStance,
  ThoughtTextKind,
} from '../../../src/lib/api/thoughts.ts'
import { areFriends, isBlockedBetween } from '../../friendships.ts'
import { people, personCard, sampleId, type SampleName } from '../../people.ts'
import { readerOf } from '../../teams/reader.ts'
import { teams } from '../../teams/teams.ts'
import { worldPart, type World } from '../../world.ts'
import { momentOf } from '../../sample-time.ts'
import { books, chapterAt, type Book } from '../books.ts'
import { recommended } from '../data/recommended.json'
import { stances } from '../data/stances.json'
import { uploadFor } from '../own/uploads.ts'
import { thoughts as ofTeams } from '../data/team-thoughts.json'
import { people as readers, thoughts as ofReaders } from '../data/thoughts.json'

/** Readers' thoughts on books, with whom they were shared, and who may see them */

export interface Comment {
  id: number
  authorId: number
  /** The id of the comment to which this one replies */
  replyToId: number | null
  body: string
  createdAt: string
}

export interface Thought {
  id: number
  authorId: number
  anchor: ThoughtAnchor
  /** Null for a topic */
  book: Book | null
  /** Null unless the book was uploaded */
  uploadId: number | null
  part: ThoughtTextKind | null
  /** From 0 */
  chapter: number | null
  quote: string | null
  explanation: string | null
  topicKey: string | null
  body: string | null
  teamIds: readonly number[]
  friendIds: readonly number[]
  isPublic: boolean
  stance: ThoughtStance | null
  paceBadge: string | null
  isRecommendation: boolean
  createdAt: string
  agreed: Set<number>
  /** How many sample readers without an account agreed */
  othersAgreed: number
  comments: Comment[]
}

// ---- Who writes ----

/** The ids of sample readers without an account begin here. */
const FIRST_READER = 9001
const readerId = (id: string) => FIRST_READER + readers.findIndex((reader) => reader.id === id)
const readerWithId = (id: number) => readers[id - FIRST_READER]

/** Null once the account is closed; that person's thoughts and comments are then hidden. */
export function authorOf(world: World, id: number): ThoughtAuthor | null {
  const reader = readerWithId(id)
  if (reader) return { nickname: reader.nickname, name: null, avatarObject: null }
  const person = people(world).get(id)
  return person ? personCard(person) : null
}
export const nameOf = (world: World, id: number) => authorOf(world, id)?.nickname ?? '跑者'

// ---- Sample thoughts ----

type SampleThought = Omit<Thought, 'id' | 'comments'> & {
  comments: (Omit<Comment, 'id' | 'replyToId'> & { to: number | null })[]
}

const DEFAULTS = {
  uploadId: null,
  part: null,
  quote: null,
  explanation: null,
  topicKey: null,
  teamIds: [],
  friendIds: [],
  isPublic: false,
  stance: null,
  paceBadge: null,
  isRecommendation: false,
  othersAgreed: 0,
} as const

const MINUTE = 60_000
const DAY = 1440 * MINUTE
const ANSWERED_AFTER = 47 * MINUTE

function sampleThoughts(world: World): SampleThought[] {
  const now = world.now().getTime()
  const ago = (ms: number) => new Date(now - ms).toISOString()
  const idOf = (name: string) => sampleId[name as SampleName]

  const strangers = ofReaders.map(
    ({ id, book, chapter, quote, by, body, daysAgo, agrees, comments }): SampleThought => {
      const at = daysAgo * DAY - ((id * 173) % 600) * MINUTE
      return {
        ...DEFAULTS,
        authorId: readerId(by),
        anchor: 'PASSAGE',
        book: chapterAt(`${book}/${chapter}`).book,
        chapter: chapter - 1,
        quote,
        body,
        isPublic: true,
        paceBadge: readers.find((reader) => reader.id === by)!.paceBadge,
        createdAt: ago(at),
        agreed: new Set(),
        othersAgreed: agrees,
        comments: comments.map((comment, place) => ({
          authorId: readerId(comment.by),
          to: 'to' in comment ? readerId(comment.to!) : null,
          body: comment.body,
          createdAt: ago(Math.max(MINUTE, at - (place + 1) * ANSWERED_AFTER)),
        })),
      }
    },
  )

  const sides = stances.map(({ by, daysAgo, topic, stance, agrees, body }, place): SampleThought => ({
    ...DEFAULTS,
    authorId: readerId(by),
    anchor: 'TOPIC',
    book: null,
    chapter: null,
    topicKey: topic,
    body,
    isPublic: true,
    stance: stance as ThoughtStance,
    paceBadge: readers.find((reader) => reader.id === by)!.paceBadge,
    createdAt: ago(daysAgo * DAY + place * 31 * MINUTE),
    agreed: new Set(),
    othersAgreed: agrees,
    comments: [],
  }))

  const mates = ofTeams.map(({ by, at, place, quote, body, to, agrees, comments }): SampleThought => {
    const { book, index } = chapterAt(place)
    return {
      ...DEFAULTS,
      authorId: idOf(by),
      anchor: quote ? 'PASSAGE' : 'CHAPTER',
      book,
      chapter: index,
      quote: quote ?? null,
      body,
      teamIds: to.map(Number).filter(Boolean),
      friendIds: to.filter((one) => !Number(one)).map(idOf),
      createdAt: momentOf(world, at),
      agreed: new Set(agrees.map(idOf)),
      comments: comments.map((comment) => ({
        authorId: idOf(comment.by),
        to: 'to' in comment ? idOf(comment.to!) : null,
        body: comment.body,
        createdAt: momentOf(world, comment.at),
      })),
    }
  })
  const recommendations = recommended.map(({ by, teams: teamIds, place, daysAgo, text }): SampleThought => {
    const [id, chapter] = place.split('/')
    return {
      ...DEFAULTS,
      authorId: idOf(by),
      anchor: 'CHAPTER',
      book: books.find((book) => book.id === id)!,
      chapter: chapter ? Number(chapter) - 1 : null,
      body: text,
      teamIds,
      isRecommendation: true,
      createdAt: ago(daysAgo * DAY),
      agreed: new Set(),
      comments: [],
    }
  })
  return [...strangers, ...sides, ...mates, ...recommendations].sort((one, other) =>
    one.createdAt.localeCompare(other.createdAt),
  )
}

/** The older a thought, the lower its id. */
const thoughtStore = worldPart('thoughts', (world) => {
  const ids = { thought: 1, comment: 1 }
  const all = sampleThoughts(world).map((thought): Thought => {
    const comments: Comment[] = []
    for (const { to, ...comment } of thought.comments) {
      const answers = comments.filter(({ authorId }) => authorId === to).at(-1)?.id ?? null
      comments.push({ ...comment, id: ids.comment++, replyToId: answers })
    }
    return { ...thought, id: ids.thought++, comments }
  })
  return { all, ids }
})

export function addThought(
  world: World,
  thought: Omit<Thought, 'id' | 'createdAt' | 'agreed' | 'othersAgreed' | 'comments'>,
) {
  const { all, ids } = thoughtStore(world)
  const kept: Thought = {
    ...thought,
    id: ids.thought++,
    createdAt: world.now().toISOString(),
    agreed: new Set(),
    othersAgreed: 0,
    comments: [],
  }
  all.push(kept)
  return kept
}

export function removeThought(world: World, thought: Thought) {
  const { all } = thoughtStore(world)
  all.splice(all.indexOf(thought), 1)
}

export function addComment(
  world: World,
  thought: Thought,
  comment: Omit<Comment, 'id' | 'createdAt'>,
): Comment {
  const kept = { ...comment, id: thoughtStore(world).ids.comment++, createdAt: world.now().toISOString() }
  thought.comments.push(kept)
  return kept
}

/** Undefined also if the author has closed their account: messages then show the thought as deleted. */
export const thoughtWithId = (world: World, id: number): Thought | undefined =>
  thoughtStore(world).all.find((thought) => thought.id === id && authorOf(world, thought.authorId))

// ---- Who may see a thought ----

type Channel = (world: World, viewerId: number, thought: Thought) => string | false | undefined
/** How a thought can reach a reader, with the text that says so. Through a team, it reaches only current members. */
const CHANNELS: Record<Exclude<ThoughtScope, 'all'>, Channel> = {
  team: (world, viewerId, { teamIds }) =>
    teams(world).find(({ id, members }) => teamIds.includes(id) && members.has(viewerId))?.name,
  friend: (world, viewerId, { authorId, friendIds }) =>
    (authorId === viewerId
      ? friendIds.length > 0
      : friendIds.includes(viewerId) && areFriends(world, viewerId, authorId)) && '好友',
  public: (_, __, { isPublic }) => isPublic && '全站公开',
}

/**
 * 江湾跑团、全站公开: how the thought reaches the reader; empty for their own. Null if they may not see it, or can't read the
 * uploaded book that it is about.
 */
export function sharedVia(world: World, viewerId: number, thought: Thought): string | null {
  const { authorId, uploadId } = thought
  if (uploadId !== null && !uploadFor(world, readerOf(world, viewerId), uploadId)) return null
  if (authorId === viewerId) return ''
  if (isBlockedBetween(world, viewerId, authorId)) return null
  const nearest = CHANNELS.team(world, viewerId, thought) || CHANNELS.friend(world, viewerId, thought)
  // 全站公开 is named even after a team or 好友: commenters have to know that everybody can read their comments.
  return [nearest, CHANNELS.public(world, viewerId, thought)].filter(Boolean).join('、') || null
}

/** `all` has the reader's own thoughts and those that came through a team or a friend, but no other public ones. */
export const isInScope = (world: World, viewerId: number, thought: Thought, scope: ThoughtScope): boolean =>
  scope === 'all'
    ? thought.authorId === viewerId ||
      isInScope(world, viewerId, thought, 'team') ||
      isInScope(world, viewerId, thought, 'friend')
    : Boolean(CHANNELS[scope](world, viewerId, thought))

/** The newest first */
export const thoughtsFor = (world: World, viewerId: number): Thought[] =>
  thoughtStore(world)
    .all.filter(
      (thought) => authorOf(world, thought.authorId) && sharedVia(world, viewerId, thought) !== null,
    )
    .reverse()

/** How many thoughts on each library book the runner may see, without recommendations */
export function countThoughtsByBook(world: World, viewerId: number): ReadonlyMap<Book, number> {
  const counts = new Map<Book, number>()
  for (const { book, uploadId, isRecommendation } of thoughtsFor(world, viewerId))
    if (book && uploadId === null && !isRecommendation) counts.set(book, (counts.get(book) ?? 0) + 1)
  return counts
}

/** Leaves out comments by closed accounts, and by people who blocked the viewer or whom the viewer blocked */
export const commentsFor = (world: World, viewerId: number | null, { comments }: Thought): Comment[] =>
  comments.filter(
    ({ authorId }) =>
      authorOf(world, authorId) && (viewerId === null || !isBlockedBetween(world, viewerId, authorId)),
  )

export const firstThoughtBy = (world: World, userId: number): Thought | undefined =>
  thoughtStore(world).all.find(({ authorId }) => authorId === userId)

export const publicThoughts = (world: World): Thought[] =>
  thoughtStore(world).all.filter(({ isPublic, authorId }) => isPublic && authorOf(world, authorId))
