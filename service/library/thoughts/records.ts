/*
 * Converts stored thoughts into the records that the API returns, for a signed-in reader, for the
 * public page and for a card in a message. The first two share `aboutOf` and add their own fields
 * about the author, the comments and the reader. The card is built separately, because it must
 * also describe a thought that is gone or closed to the viewer. Nothing is cached, so names,
 * counts and access are worked out on each call. `uploadedTextKey` is also used when posting, so
 * that a thought and the marks on its text get the same key.
 */
import type { ThoughtCard } from '../../../src/lib/api/talk.ts'
import type {
  LibraryThought,
  PublicThought,
  ThoughtComment,
  ThoughtTextKind,
} from '../../../src/lib/api/thoughts.ts'
import {
  uploadAnalysisMarkTarget,
  uploadOverviewMarkTarget,
  uploadTextMarkTarget,
} from '../../../src/library/own/reading/targets.ts'
import { bookKeyOf, libraryMarkTarget } from '../../../src/library/book-key.ts'
import { teams } from '../../teams/teams.ts'
import type { World } from '../../world.ts'
import { questionOf, topicCard } from '../books.ts'
import {
  authorOf,
  commentsFor,
  nameOf,
  sharedVia,
  thoughtWithId,
  type Comment,
  type Thought,
} from './thoughts.ts'

/** Thoughts as their readers see them */

const FIRST_COMMENTS = 2

/**
 * A null chapter means the overview, unless the thought is about the whole book, which has no
 * chapter title. The index is trusted here because it was checked when the thought was posted.
 */
const chapterTitleOf = ({ anchor, book, chapter }: Thought) =>
  !book || anchor === 'BOOK' ? null : chapter === null ? '导读' : book.chapters[chapter]!.title

/**
 * The author of the thought can delete any comment under it, other people only their own.
 */
export const commentFor = (
  world: World,
  viewerId: number,
  thought: Thought,
  comment: Comment,
): ThoughtComment => ({
  id: comment.id,
  author: authorOf(world, comment.authorId)!,
  replyToName: replyToNameOf(world, thought, comment),
  body: comment.body,
  createdAt: comment.createdAt,
  mine: comment.authorId === viewerId,
  deletable: comment.authorId === viewerId || thought.authorId === viewerId,
})

/**
 * Searches all comments of the thought, not the viewer's list from `commentsFor`. It gives null if
 * the comment answers none or the answered one is no longer there.
 */
function replyToNameOf(world: World, { comments }: Thought, { replyToId }: Comment): string | null {
  const answered = comments.find(({ id }) => id === replyToId)
  return answered ? nameOf(world, answered.authorId) : null
}

/** The key under which marks in this text of an uploaded book are stored */
export function uploadedTextKey(id: number, part: ThoughtTextKind, chapter: number | null) {
  // The overview is one text for the whole upload, so its key takes no chapter. For the other
  // parts `chapter` must not be null.
  if (part === 'overview') return uploadOverviewMarkTarget(id)
  return (part === 'analysis' ? uploadAnalysisMarkTarget : uploadTextMarkTarget)(id, chapter!)
}

/**
 * Thoughts on a topic or a whole book point to no text, so they have no target. The upload is
 * tested before the library, because an uploaded book also has a title.
 */
async function targetOf({ anchor, book, chapter, uploadId, part }: Thought): Promise<string | null> {
  if (!book || anchor === 'BOOK') return null
  if (uploadId !== null) return uploadedTextKey(uploadId, part!, chapter)
  return libraryMarkTarget(await bookKeyOf(book.title), chapter)
}

/** A and B stand for the two books that contradict each other. */
function stanceLabelOf({ stance, topicKey }: Thought): string | null {
  // Only the first dispute of the topic is used, with side 0 for A and side 1 for B. DEPENDS and
  // no stance give null.
  const sides = topicCard(topicKey ?? '')?.disputes?.[0]?.sides
  const side = stance === 'A' ? sides?.[0] : stance === 'B' ? sides?.[1] : undefined
  return side ? `支持观点 ${stance}：${side.says}` : null
}

/** The fields that are the same for every reader */
async function aboutOf(thought: Thought) {
  // A thought without a book is about a topic, so its question serves as `bookTitle`. The
  // agreements add the stored number `othersAgreed` to the size of the set `agreed`.
  const { id, anchor, book, chapter, quote, explanation, topicKey, body, createdAt, stance, paceBadge } =
    thought
  return {
    id,
    source: thought.uploadId === null ? ('LIBRARY' as const) : ('UPLOAD' as const),
    uploadId: thought.uploadId,
    part: thought.part,
    anchor,
    bookTitle: book?.title ?? questionOf(topicKey!),
    chapter,
    chapterTitle: chapterTitleOf(thought),
    target: await targetOf(thought),
    quote,
    explanation,
    topicKey,
    body,
    createdAt,
    agreeCount: thought.agreed.size + thought.othersAgreed,
    stance,
    stanceLabel: stanceLabelOf(thought),
    paceBadge,
  }
}

/**
 * In lists, `whole` stays false and two comments are sent, while `commentCount` still gives the
 * number of all that the viewer gets. It doesn't check access; `via` shows how the thought reached
 * the viewer.
 */
export async function thoughtFor(
  world: World,
  viewerId: number,
  thought: Thought,
  { whole = false } = {},
): Promise<LibraryThought> {
  const comments = commentsFor(world, viewerId, thought)
  // Who else received the thought is shown to its author alone, and only in the whole view.
  // Otherwise the spread of false adds no `audiences` field.
  const mine = thought.authorId === viewerId
  return {
    ...(await aboutOf(thought)),
    author: authorOf(world, thought.authorId)!,
    mine,
    via: sharedVia(world, viewerId, thought),
    agreed: thought.agreed.has(viewerId),
    commentCount: comments.length,
    comments: comments
      .slice(0, whole ? Infinity : FIRST_COMMENTS)
      .map((comment) => commentFor(world, viewerId, thought, comment)),
    recommend: thought.isRecommendation,
    ...(whole && mine && { audiences: audiencesOf(world, thought).map((name) => ({ name })) }),
  }
}

/**
 * The public comes first, then teams in the order of the world's list, then friends in the order
 * they were sent. A team id without a team is skipped.
 */
const audiencesOf = (world: World, { teamIds, friendIds, isPublic }: Thought): string[] => [
  ...(isPublic ? ['全站公开'] : []),
  ...teams(world).flatMap(({ id, name }) => (teamIds.includes(id) ? name : [])),
  ...friendIds.map((id) => nameOf(world, id)),
]

/**
 * For readers without an account, hence null as the viewer and no fields such as `mine`, `agreed`
 * or `deletable`. It doesn't look at `isPublic`, so callers must pass public thoughts only.
 */
export async function publicThoughtOf(world: World, thought: Thought): Promise<PublicThought> {
  const comments = commentsFor(world, null, thought)
  return {
    ...(await aboutOf(thought)),
    author: authorOf(world, thought.authorId)!,
    commentCount: comments.length,
    comments: comments.map((comment) => ({
      id: comment.id,
      author: authorOf(world, comment.authorId)!,
      replyToName: replyToNameOf(world, thought, comment),
      body: comment.body,
      createdAt: comment.createdAt,
    })),
  }
}

/** Messages show the thought as it is now, and only to those who may see it. */
export function thoughtCardFor(world: World, viewerId: number, thoughtId: number): ThoughtCard {
  // A removed thought leaves a card with `available` false, so that the message around it can
  // remain.
  const thought = thoughtWithId(world, thoughtId)
  if (!thought) return { thoughtId, available: false, canOpen: false }
  // Null means no access; any string grants it. The card then says that the thought exists, but
  // gives away neither its text nor its book.
  if (sharedVia(world, viewerId, thought) === null) return { thoughtId, available: true, canOpen: false }
  // Unlike in `aboutOf`, `bookTitle` stays null for a topic, and the question has its own field.
  const { anchor, book, chapter, quote, topicKey, body, agreed, othersAgreed, isRecommendation } = thought
  return {
    thoughtId,
    recommend: isRecommendation,
    available: true,
    canOpen: true,
    source: thought.uploadId === null ? 'LIBRARY' : 'UPLOAD',
    anchor,
    bookTitle: book?.title ?? null,
    chapter,
    chapterTitle: chapterTitleOf(thought),
    topicQuestion: topicKey && questionOf(topicKey),
    quote,
    body,
    agreeCount: agreed.size + othersAgreed,
    commentCount: commentsFor(world, viewerId, thought).length,
  }
}
