import { rememberSourceTitles } from '../source-titles'
import type { ApiEnvelope } from '../requests/envelope'
import { filled, listed } from './forms'
import type { ObjectRef } from './records'
import { background, get, post, wrapped } from '../requests/requests'

/** The running library. Every request identifies a book by its title. */

export type LibrarySourceType = '书籍' | '文献' | '文章'

/** Where the runner stopped reading, on any device */
export interface BookProgress {
  /** The reader's part: 0 is a library book's guide and chapter c is part c + 1; an upload has no guide. */
  chapter: number
  /** The paragraph */
  anchor: string | null
  /** Of the whole book, 0 to 100 */
  percent: number
  readAt: string
}

export interface LibraryBookSummary {
  title: string
  displayTitle?: string | null
  byline?: string | null
  sourceLine?: string | null
  sourceType: LibrarySourceType
  summary?: string | null
  domains?: string[] | null
  events?: string[] | null
  chapterCount?: number | null
  percent?: number | null
  /** On the runner's shelf */
  added?: boolean | null
  /** The chapters that match the search */
  matchedChapters?: string[] | null
  teammatesReading?: number | null
  discussionCount?: number | null
}

/** A question that runners ask, answered across several books */
export interface LibraryTopicRef {
  key: string
  question: string
}

export interface LibraryHotTopic extends LibraryTopicRef {
  questionCount: number
  titles: string[]
}

/** A topic that readers have confirmed for a chapter, and how many of them did */
export interface ConfirmedTopic {
  name: string
  users: number
}

/** What readers say about the guide or a chapter */
interface ReaderOpinions {
  summary?: string | null
  myVote?: 1 | -1 | null
  topics?: LibraryTopicRef[] | null
  confirmed?: ConfirmedTopic[] | null
}

export interface LibraryChapter extends ReaderOpinions {
  /** From 0 */
  index: number
  title: string
  chars?: number | null
}

export interface LibraryBookDetail extends ReaderOpinions {
  title: string
  displayTitle?: string | null
  byline?: string | null
  sourceLine?: string | null
  sourceType: LibrarySourceType
  domains?: string[] | null
  /** The guide */
  overview?: string | null
  chapters: LibraryChapter[]
  added?: boolean | null
  progress?: BookProgress | null
}

/** An answer of the coach that quoted the book */
export interface BookAskUse {
  conversationId: number
  messageId?: string | null
  question?: string | null
  answeredAt?: string | null
}

export interface BookAskRecord {
  /** Null for the guide, or for the whole book */
  chapter: number | null
  digest: string
  key?: string | null
  cite?: string | null
  uses: BookAskUse[]
}

/** One recommendation of a book, or of one of its chapters, by a teammate. */
export interface TeamRecommendItem {
  recommenderId: number
  recommenderName: string
  recommenderAvatar?: ObjectRef | null
  teamName?: string | null
  book?: string | null
  bookTitle?: string | null
  /** From 0; null for the whole book */
  chapter?: number | null
  chapterTitle?: string | null
  note?: string | null
  createdAt?: string
  thoughtId?: number
}

/** A book of the training bookshelf */
export interface CitationShelfBook {
  title: string
  sourceType: string
  uploadId?: number | null
  /** READY, PENDING, WRITING */
  library?: string | null
  progress?: { readAt: string; percent: number; chapter: number } | null
  citeCount: number
  added?: boolean
  summary?: string | null
}

/** Something to read that fits this week's training */
export interface TrainingReadingPick {
  title: string
  displayTitle?: string | null
  byline?: string | null
  summary?: string | null
  sourceType?: LibrarySourceType | null
  domains?: string[] | null
  /** `overview` for the guide */
  kind?: string | null
  chapter?: number | null
  chapterTitle?: string | null
  reason: string
  minutes?: number | null
  percent?: number | null
  teamRecommend?: Pick<TeamRecommendItem, 'recommenderName' | 'teamName' | 'note'> | null
}

export interface TrainingReadings {
  /** The suggestions don't depend on the training. */
  fallback?: boolean | null
  headline?: string | null
  contextTags?: string[] | null
  picks: TrainingReadingPick[]
}

export interface TopicDispute {
  point: string
  /** `superseded` when newer research replaced one side */
  kind?: string | null
  sides: { title: string; says: string }[]
  verdict?: string | null
  side?: string | null
  note?: string | null
}

export interface TopicSource {
  title: string
  /** From 0; null for the guide */
  chapter: number | null
  chapterTitle: string
}

export interface LibraryTopicCard {
  body: string
  disputes?: TopicDispute[] | null
  sources: TopicSource[]
}

/** Which topics a chapter is about; its readers are asked. */
export interface CrowdTagRecord {
  ask?: { name: string } | null
  choices?: { key: string; name: string }[] | null
  confirmed?: ConfirmedTopic[] | null
  myAnswer?: CrowdTagAnswer | null
}
export type CrowdTagAnswer = 'YES' | 'NO' | 'MORE'

export interface CrowdTerm {
  phrase: string
  topicKey: string
  topicName: string
}

type SentProgress = Pick<BookProgress, 'chapter' | 'anchor' | 'percent'> &
  ({ title: string } | { uploadId: number })

/** Remembers the titles under which the books of an answer are shown elsewhere. */
function rememberTitles<T>(answer: ApiEnvelope<T>, booksOf: (data: T) => unknown) {
  const books = answer.data && booksOf(answer.data)
  if (Array.isArray(books)) rememberSourceTitles(books)
  return answer
}

const listBooks = async (text = '', mine = false, isBackground = false) =>
  rememberTitles(
    await filled<{ books: LibraryBookSummary[]; total: number }>(
      wrapped(
        get('/library', {
          params: { q: text || undefined, mine: mine || undefined },
          ...(isBackground && background),
        }),
      ),
      { books: [] },
    ),
    ({ books }) => books,
  )

export const libraryApi = {
  list: listBooks,
  books: (text = '', mine = false) => listBooks(text, mine),
  forMyTraining: async () =>
    rememberTitles(
      await filled<TrainingReadings | null>(wrapped(get('/library/for-my-training', background)), {
        picks: [],
      }),
      (data) => data?.picks,
    ),
  book: async (title: string) =>
    rememberTitles(
      await filled<LibraryBookDetail | null>(wrapped(get('/library/book', { params: { title } })), {
        chapters: [],
      }),
      (book) => book && [book],
    ),
  chapter: (title: string, index: number) =>
    wrapped<{ analysis?: string | null }>(get('/library/chapter', { params: { title, index } })),
  asks: (title: string) =>
    listed<BookAskRecord>(wrapped(get('/library/book/asks', { params: { title } })), { uses: [] }),
  setShelf: (title: string, on: boolean) => wrapped(post(`/library/shelf${on ? '' : '/remove'}`, { title })),
  saveProgress: (progress: SentProgress) => wrapped(post('/library/progress', progress, background)),
  vote: (vote: { title: string; chapter: number | null; vote: 1 | 0 | -1; reason: string | null }) =>
    wrapped<{ rewriting?: boolean } | null>(post('/library/vote', vote)),
  topics: () => listed<LibraryHotTopic>(wrapped(get('/library/topics')), { titles: [] }),
  topic: (key: string) =>
    filled<LibraryTopicCard>(wrapped(get('/library/topic', { params: { key } })), {
      sources: [],
      'disputes?': [{ sides: [] }],
    }),
  crowdTag: (title: string, chapter?: number | null) =>
    wrapped<CrowdTagRecord | null>(
      get('/library/crowd/tag', { params: { title, chapter: chapter ?? undefined }, ...background }),
    ),
  crowdTagAnswer: (answer: {
    title: string
    chapter: number | null
    answer: CrowdTagAnswer
    picks?: string[]
  }) => wrapped<Pick<CrowdTagRecord, 'confirmed'> | null>(post('/library/crowd/tag', answer)),
  crowdTerm: (text: string) =>
    wrapped<CrowdTerm | null>(get('/library/crowd/term', { params: { q: text }, ...background })),
  crowdTermAnswer: (answer: { phrase: string; topicKey: string; yes: boolean }) =>
    wrapped<{ learned?: boolean } | null>(post('/library/crowd/term', answer)),
}

/** `bookKey` comes from `bookKeyOf`. */
export const fetchTeamRecommends = (bookKey: string, chapter?: number | null) =>
  listed<TeamRecommendItem>(
    wrapped(
      get('/library/team-recommends', {
        params: { book: bookKey, chapter: chapter ?? undefined },
        ...background,
      }),
    ),
  )

export const fetchTeamRecommendFeed = (limit?: number) =>
  listed<TeamRecommendItem>(
    wrapped(get('/library/team-recommends/feed', { params: { limit: limit || undefined }, ...background })),
  )
