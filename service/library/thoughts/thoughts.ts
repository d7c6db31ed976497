import type {
  ThoughtAnchor,
  ThoughtAuthor,
  ThoughtPart,
  ThoughtScope,
  ThoughtStance,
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

/** What readers think of books, whom they told it, and who may know of it */

export interface Comment {
  id: number
  authorId: number
  /** Another's comment that it answers */
  answers: number | null
  body: string
  createdAt: string
}

export interface Thought {
  id: number
  authorId: number
  anchor: ThoughtAnchor
  /** Null for a topic */
  book: Book | null
  /** Of a book that a runner brought along, and which of its texts is meant */
  uploadId: number | null
  part: ThoughtPart | null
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
  /** Readers whom the sample world doesn't know */
  othersAgreed: number
  comments: Comment[]
}

// ---- Who writes ----

/** Readers from elsewhere, who have no account here */
const FIRST_READER = 9001
const readerId = (id: string) => FIRST_READER + readers.findIndex((reader) => reader.id === id)
const readerWithId = (id: number) => readers[id - FIRST_READER]

/** Null once the account is closed; nothing stays of what was written there. */
export function authorOf(world: World, id: number): ThoughtAuthor | null {
  const reader = readerWithId(id)
  if (reader) return { nickname: reader.nickname, name: null, avatarObject: null }
  const person = people(world).get(id)
  return person ? personCard(person) : null
}
export const nameOf = (world: World, id: number) => authorOf(world, id)?.nickname ?? '跑者'

// ---- What was written before anybody looked ----

type Written = Omit<Thought, 'id' | 'comments'> & {
  comments: (Omit<Comment, 'id' | 'answers'> & { to: number | null })[]
}

const BEGINS = {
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

function written(world: World): Written[] {
  const now = world.now().getTime()
  const ago = (ms: number) => new Date(now - ms).toISOString()
  const idOf = (name: string) => sampleId[name as SampleName]

  const strangers = ofReaders.map(
    ({ id, book, chapter, quote, by, body, daysAgo, agrees, comments }): Written => {
      const at = daysAgo * DAY - ((id * 173) % 600) * MINUTE
      return {
        ...BEGINS,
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

  const sides = stances.map(({ by, daysAgo, topic, stance, agrees, body }, place): Written => ({
    ...BEGINS,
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

  const mates = ofTeams.map(({ by, at, place, quote, body, to, agrees, comments }): Written => {
    const { book, index } = chapterAt(place)
    return {
      ...BEGINS,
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
  const recommendations = recommended.map(({ by, teams: teamIds, place, daysAgo, text }): Written => {
    const [id, chapter] = place.split('/')
    return {
      ...BEGINS,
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

/** Ids ascend with time. */
const shelf = worldPart('thoughts', (world) => {
  const ids = { thought: 1, comment: 1 }
  const all = written(world).map((thought): Thought => {
    const comments: Comment[] = []
    for (const { to, ...comment } of thought.comments) {
      const answers = comments.filter(({ authorId }) => authorId === to).at(-1)?.id ?? null
      comments.push({ ...comment, id: ids.comment++, answers })
    }
    return { ...thought, id: ids.thought++, comments }
  })
  return { all, ids }
})

export function keepThought(
  world: World,
  thought: Omit<Thought, 'id' | 'createdAt' | 'agreed' | 'othersAgreed' | 'comments'>,
) {
  const { all, ids } = shelf(world)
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
  const { all } = shelf(world)
  all.splice(all.indexOf(thought), 1)
}

export function addComment(
  world: World,
  thought: Thought,
  comment: Omit<Comment, 'id' | 'createdAt'>,
): Comment {
  const kept = { ...comment, id: shelf(world).ids.comment++, createdAt: world.now().toISOString() }
  thought.comments.push(kept)
  return kept
}

/** Also of a closed account: a card in a chat says that it is gone. */
export const thoughtWithId = (world: World, id: number): Thought | undefined =>
  shelf(world).all.find((thought) => thought.id === id && authorOf(world, thought.authorId))

// ---- Who may know of it ----

type Way = (world: World, viewerId: number, thought: Thought) => string | false | undefined
/** Each in the words that the reader sees; a team's are whoever is in it now. */
const WAYS: Record<Exclude<ThoughtScope, 'all'>, Way> = {
  team: (world, viewerId, { teamIds }) =>
    teams(world).find(({ id, members }) => teamIds.includes(id) && members.has(viewerId))?.name,
  friend: (world, viewerId, { authorId, friendIds }) =>
    (authorId === viewerId
      ? friendIds.length > 0
      : friendIds.includes(viewerId) && areFriends(world, viewerId, authorId)) && '好友',
  public: (_, __, { isPublic }) => isPublic && '全站公开',
}

/** Null for whom it wasn't meant, or isn't any more: a book that was taken back takes along what was said of it. */
export function sharedVia(world: World, viewerId: number, thought: Thought): string | null {
  const { authorId, uploadId } = thought
  if (uploadId !== null && !uploadFor(world, readerOf(world, viewerId), uploadId)) return null
  if (authorId === viewerId) return ''
  if (isBlockedBetween(world, viewerId, authorId)) return null
  const nearest = WAYS.team(world, viewerId, thought) || WAYS.friend(world, viewerId, thought)
  // Who answers in a team has to know that everybody reads along.
  return [nearest, WAYS.public(world, viewerId, thought)].filter(Boolean).join('、') || null
}

/** What everybody can read isn't sent to anybody. */
export const isIn = (world: World, viewerId: number, thought: Thought, scope: ThoughtScope): boolean =>
  scope === 'all'
    ? thought.authorId === viewerId ||
      isIn(world, viewerId, thought, 'team') ||
      isIn(world, viewerId, thought, 'friend')
    : Boolean(WAYS[scope](world, viewerId, thought))

/** The newest first */
export const thoughtsFor = (world: World, viewerId: number): Thought[] =>
  shelf(world)
    .all.filter(
      (thought) => authorOf(world, thought.authorId) && sharedVia(world, viewerId, thought) !== null,
    )
    .reverse()

/** How much is said of each book of the library, as far as the runner may know of it */
export function discussedFor(world: World, viewerId: number): ReadonlyMap<Book, number> {
  const counts = new Map<Book, number>()
  for (const { book, uploadId, isRecommendation } of thoughtsFor(world, viewerId))
    if (book && uploadId === null && !isRecommendation) counts.set(book, (counts.get(book) ?? 0) + 1)
  return counts
}

/** Whoever was blocked meanwhile, or has left, says nothing here any more. */
export const commentsFor = (world: World, viewerId: number | null, { comments }: Thought): Comment[] =>
  comments.filter(
    ({ authorId }) =>
      authorOf(world, authorId) && (viewerId === null || !isBlockedBetween(world, viewerId, authorId)),
  )

/** One of somebody's own */
export const thoughtBy = (world: World, userId: number): Thought | undefined =>
  shelf(world).all.find(({ authorId }) => authorId === userId)

export const publicThoughts = (world: World): Thought[] =>
  shelf(world).all.filter(({ isPublic, authorId }) => isPublic && authorOf(world, authorId))
