/*
 * Turns an unchecked request body into a stored thought. `postThought` checks the audience and the
 * length first, then lets `aboutIn` work out what the thought is about, in a library book, a topic
 * or, through `aboutUpload`, an uploaded book. Each of these steps returns either its result or a
 * string, and the string is an error code that is passed straight on. Nothing is stored until the
 * last check has passed, so a refused request leaves no trace in the list of thoughts.
 */
import type { ThoughtAnchor, ThoughtStance, ThoughtTextKind } from '../../../src/lib/api/thoughts.ts'
import { bookKeyOf, libraryMarkTarget } from '../../../src/library/book-key.ts'
import { isRecord, knownValueOrNull, listOrEmpty, trimmedText } from '../../../src/lib/checks.ts'
import { areFriends } from '../../friendships.ts'
import { readerOf } from '../../teams/reader.ts'
import { teamsOf } from '../../teams/teams.ts'
import type { World } from '../../world.ts'
import { bookTitled, topicCard } from '../books.ts'
import { passageIn } from '../explain.ts'
import { marksIn } from '../marks.ts'
import { uploadAsBook, uploadFor } from '../own/uploads.ts'
import { uploadedTextKey } from './records.ts'
import { addThought, thoughtsFor, type Thought } from './thoughts.ts'

/** Checks and stores new thoughts. If one is refused, `postThought` returns an error code. */

const ANCHORS = ['BOOK', 'CHAPTER', 'PASSAGE', 'EXPLAIN', 'TOPIC'] as const satisfies ThoughtAnchor[]
const STANCES = ['A', 'B', 'DEPENDS'] as const satisfies ThoughtStance[]
const MAX_AUDIENCES = 20
const LONGEST_THOUGHT = 1000
export const LONGEST_COMMENT = 500
const LONGEST_BADGE = 40

type Fields = Record<string, unknown>
/**
 * What the thought refers to. The functions below return this or an error code, and `postThought`
 * tells the two apart by `typeof`.
 */
type About = Pick<
  Thought,
  'anchor' | 'book' | 'chapter' | 'quote' | 'explanation' | 'topicKey' | 'uploadId' | 'part'
>

/**
 * Each result starts from this, so that fields which don't apply are null and not undefined;
 * readers compare `uploadId` with null to tell library books from uploads.
 */
const NOTHING = {
  book: null,
  chapter: null,
  quote: null,
  explanation: null,
  topicKey: null,
  uploadId: null,
  part: null,
}
const PARTS = ['original', 'analysis', 'overview'] as const satisfies ThoughtTextKind[]

/** With the coach's explanation of the quote: the reader's own, or else one that somebody has shared with them */
function withExplanation(world: World, userId: number, target: string, about: About): About | string {
  // Marks are looked up by target, which already fixes the book, the part and the chapter, so only
  // the kind and the quote are left to compare.
  const own = marksIn(world, userId, target).find(
    ({ kind, quote }) => kind === 'EXPLAIN' && quote === about.quote,
  )
  // Shared thoughts can come from any book, so the whole place has to match. For library books
  // `uploadId` and `part` are null on both sides.
  const isSame = ({ book, uploadId, part, chapter, quote }: Thought) =>
    book?.title === about.book?.title &&
    uploadId === about.uploadId &&
    part === about.part &&
    chapter === about.chapter &&
    quote === about.quote
  const explanation =
    own?.note ?? thoughtsFor(world, userId).find((one) => one.explanation && isSame(one))?.explanation
  // The text is taken from the stored explanation and never from the request, so nobody can pass
  // off their own words as the coach's.
  return explanation ? { ...about, explanation } : 'explanation-not-found'
}

/**
 * Expects an upload that the user may read. That is checked before the anchor, so a request with
 * both wrong gets 'upload-not-found'.
 */
function aboutUpload(world: World, userId: number, fields: Fields): About | string {
  const anchor = knownValueOrNull(ANCHORS, fields.anchor)
  const upload = uploadFor(world, readerOf(world, userId), Number(fields.uploadId))
  if (!upload) return 'upload-not-found'
  if (!anchor || anchor === 'TOPIC') return 'invalid-request'
  // A missing or unknown part counts as the original text.
  const part = knownValueOrNull(PARTS, fields.part) ?? 'original'
  const book = uploadAsBook(upload, part === 'original' ? 'text' : 'analysis')
  const about = { ...NOTHING, anchor, book, uploadId: upload.id }
  // A thought on the whole book ends here, with `part` and `chapter` left null.
  if (anchor === 'BOOK') return about
  // The overview has no chapters, so a number sent with it is ignored. In the other parts a
  // chapter is required: a missing one becomes null, then index -1, which finds nothing and is
  // refused.
  const chapter = part !== 'overview' && typeof fields.chapter === 'number' ? fields.chapter : null
  if (part !== 'overview' && !book.chapters[chapter ?? -1]) return 'library-chapter-not-found'
  if (anchor === 'CHAPTER') return { ...about, chapter, part }
  // Stores the quote as `passageIn` returns it, not as it was sent.
  const quote = passageIn(book, chapter, trimmedText(fields.quote))?.quote
  if (!quote) return 'quote-not-in-analysis'
  const passage = { ...about, chapter, part, quote }
  if (anchor === 'PASSAGE') return passage
  return withExplanation(world, userId, uploadedTextKey(upload.id, part, chapter), passage)
}

/**
 * Asynchronous because of `bookKeyOf`, which the marks of a library book need for their target.
 */
async function aboutIn(world: World, userId: number, fields: Fields): Promise<About | string> {
  const anchor = knownValueOrNull(ANCHORS, fields.anchor)
  if (fields.source === 'UPLOAD') return aboutUpload(world, userId, fields)
  if (!anchor || fields.source !== 'LIBRARY') return 'invalid-request'
  if (anchor === 'TOPIC') {
    const topicKey = trimmedText(fields.topicKey)
    return topicCard(topicKey) ? { ...NOTHING, anchor, topicKey } : 'topic-not-found'
  }
  const book = bookTitled(trimmedText(fields.title))
  if (!book) return 'library-book-not-found'
  if (anchor === 'BOOK') return { ...NOTHING, anchor, book }
  // Unlike in an uploaded book, null is valid here and means the overview, so only a number is
  // checked against the chapters.
  const chapter = typeof fields.chapter === 'number' ? fields.chapter : null
  if (chapter !== null && !book.chapters[chapter]) return 'library-chapter-not-found'
  if (anchor === 'CHAPTER') return { ...NOTHING, anchor, book, chapter }
  const quote = passageIn(book, chapter, trimmedText(fields.quote))?.quote
  if (!quote) return 'quote-not-in-analysis'
  const passage = { ...NOTHING, anchor, book, chapter, quote }
  if (anchor === 'PASSAGE') return passage
  return withExplanation(world, userId, libraryMarkTarget(await bookKeyOf(book.title), chapter), passage)
}

/** Without duplicates */
const idsIn = (value: unknown) => [...new Set(listOrEmpty(value).map(Number))]

export async function postThought(world: World, userId: number, fields: unknown): Promise<Thought | string> {
  if (!isRecord(fields)) return 'invalid-request'
  // Repeated ids are dropped before counting, so [501, 501] takes up one place.
  const [teamIds, friendIds] = [idsIn(fields.teamIds), idsIn(fields.friendIds)]
  const isPublic = fields.isPublic === true
  // Being public counts as one place: 2 teams, 18 friends and public make 21, one more than
  // allowed. Exactly 20 pass.
  const places = teamIds.length + friendIds.length + Number(isPublic)
  if (!places) return 'thought-audience-required'
  if (places > MAX_AUDIENCES) return 'too-many-audiences'
  // Only the author's teams of this moment count. One foreign id refuses the whole thought; it
  // isn't sent to the remaining teams.
  const own = teamsOf(world, userId).map(({ id }) => id)
  if (!teamIds.every((id) => own.includes(id))) return 'not-team-member'
  if (!friendIds.every((id) => areFriends(world, userId, id))) return 'friend-required'
  // A blank body becomes null and is accepted, since the passage can stand alone. The limit
  // applies to the trimmed text.
  const body = trimmedText(fields.body) || null
  if (body && body.length > LONGEST_THOUGHT) return 'message-too-long'
  const about = await aboutIn(world, userId, fields)
  if (typeof about === 'string') return about
  // `about` carries only the id, so the upload is fetched again for its teams. For library books
  // and topics this is null, and the next check passes.
  const upload = about.uploadId && uploadFor(world, readerOf(world, userId), about.uploadId)
  // Text from an upload must not reach people who can't read the upload: if it is shared with team
  // 501 alone, then 502, a friend or the public is refused, even together with 501.
  const staysThere =
    !upload || (!isPublic && !friendIds.length && teamIds.every((id) => upload.teamIds.includes(id)))
  if (!staysThere) return 'upload-share-teams-only'
  // A stance is kept only on a public thought about a topic, and a badge only on a public one, cut
  // to 40 characters; otherwise they are dropped without an error. Repeated recommendations aren't
  // detected here.
  return addThought(world, {
    ...about,
    authorId: userId,
    body,
    teamIds,
    friendIds,
    isPublic,
    stance: isPublic && about.topicKey ? knownValueOrNull(STANCES, fields.stance) : null,
    paceBadge: (isPublic && trimmedText(fields.paceBadge).slice(0, LONGEST_BADGE)) || null,
    isRecommendation: fields.recommend === true,
  })
}
