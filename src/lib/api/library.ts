import { rememberSourceTitles } from '../source-titles'
import type { ApiEnvelope } from '../requests/envelope'
import { readList, readRecord } from './forms'
import type { ObjectRef } from './records'
import { backgroundOptions, get, post, wrapInEnvelope } from '../requests/requests'

/** The library of texts about running. Most requests identify a book by its title. */

export type LibrarySourceType = '书籍' | '文献' | '文章'

/** Where the runner stopped reading, on any device */
export interface BookProgress {
  /** In a library book, 0 is the guide and 1 the first chapter. In an upload, 0 is the first chapter. */
  chapter: number
  /** Identifies the paragraph */
  anchor: string | null
  /** Of the whole book, 0 to 100 */
  percent: number
  readAt: string
}

export interface LibraryBookSummary {
  title: string
  bookKey?: string | null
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
  /** The titles of the chapters that match the search */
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

/** A topic that readers have confirmed, and how many of them did */
export interface ConfirmedTopic {
  name: string
  users: number
}

/** The summary, the runner's vote and the topics of the guide or a chapter */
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

/** A teammate's recommendation of a book, or of one of its chapters */
export interface TeamRecommendItem {
  recommenderId: number
  recommenderName: string
  recommenderAvatar?: ObjectRef | null
  teamName?: string | null
  book?: string | null
  bookTitle?: string | null
  /** From 0; null for the guide or the whole book */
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
  /** READY once the book can be read, PENDING or WRITING before that; any other value if it can't be read */
  library?: string | null
  progress?: { readAt: string; percent: number; chapter: number } | null
  citeCount: number
  added?: boolean
  summary?: string | null
}

/** A suggested book or chapter */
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
  /** The suggestions are general, not chosen for this runner. */
  fallback?: boolean | null
  headline?: string | null
  contextTags?: string[] | null
  picks: TrainingReadingPick[]
}

interface TopicDispute {
  point: string
  /** `superseded` if newer research has replaced one side */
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

/** The question to the reader about a chapter's topics, and the topics that readers have confirmed */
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

/** Remembers the books' display titles, for views that know only their `title`. */
function rememberTitles<T>(answer: ApiEnvelope<T>, booksOf: (data: T) => unknown) {
  const books = answer.data && booksOf(answer.data)
  if (Array.isArray(books)) rememberSourceTitles(books)
  return answer
}

const listBooks = async (text = '', mine = false, isBackground = false) =>
  rememberTitles(
    await readRecord<{ books: LibraryBookSummary[]; total: number }>(
      wrapInEnvelope(
        get('/library', {
          params: { q: text || undefined, mine: mine || undefined },
          ...(isBackground && backgroundOptions),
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
      await readRecord<TrainingReadings | null>(
        wrapInEnvelope(get('/library/for-my-training', backgroundOptions)),
        {
          picks: [],
        },
      ),
      (data) => data?.picks,
    ),
  book: async (title: string) =>
    rememberTitles(
      await readRecord<LibraryBookDetail | null>(
        wrapInEnvelope(get('/library/book', { params: { title } })),
        {
          chapters: [],
        },
      ),
      (book) => book && [book],
    ),
  chapter: (title: string, index: number) =>
    wrapInEnvelope<{ analysis?: string | null }>(get('/library/chapter', { params: { title, index } })),
  asks: (title: string) =>
    readList<BookAskRecord>(wrapInEnvelope(get('/library/book/asks', { params: { title } })), { uses: [] }),
  setShelf: (title: string, on: boolean) =>
    wrapInEnvelope(post(`/library/shelf${on ? '' : '/remove'}`, { title })),
  saveProgress: (progress: SentProgress) =>
    wrapInEnvelope(post('/library/progress', progress, backgroundOptions)),
  vote: (vote: { title: string; chapter: number | null; vote: 1 | 0 | -1; reason: string | null }) =>
    wrapInEnvelope<{ rewriting?: boolean } | null>(post('/library/vote', vote)),
  topics: () => readList<LibraryHotTopic>(wrapInEnvelope(get('/library/topics')), { titles: [] }),
  topic: (key: string) =>
    readRecord<LibraryTopicCard>(wrapInEnvelope(get('/library/topic', { params: { key } })), {
      sources: [],
      'disputes?': [{ sides: [] }],
    }),
  crowdTag: (title: string, chapter?: number | null) =>
    wrapInEnvelope<CrowdTagRecord | null>(
      get('/library/crowd/tag', { params: { title, chapter: chapter ?? undefined }, ...backgroundOptions }),
    ),
  crowdTagAnswer: (answer: {
    title: string
    chapter: number | null
    answer: CrowdTagAnswer
    picks?: string[]
  }) => wrapInEnvelope<Pick<CrowdTagRecord, 'confirmed'> | null>(post('/library/crowd/tag', answer)),
  crowdTerm: (text: string) =>
    wrapInEnvelope<CrowdTerm | null>(
      get('/library/crowd/term', { params: { q: text }, ...backgroundOptions }),
    ),
  crowdTermAnswer: (answer: { phrase: string; topicKey: string; yes: boolean }) =>
    wrapInEnvelope<{ learned?: boolean } | null>(post('/library/crowd/term', answer)),
}

/** `bookKey` comes from `bookKeyOf`. */
export const fetchTeamRecommends = (bookKey: string, chapter?: number | null) =>
  readList<TeamRecommendItem>(
    wrapInEnvelope(
      get('/library/team-recommends', {
        params: { book: bookKey, chapter: chapter ?? undefined },
        ...backgroundOptions,
      }),
    ),
  )

export const fetchTeamRecommendFeed = (limit?: number) =>
  readList<TeamRecommendItem>(
    wrapInEnvelope(
      get('/library/team-recommends/feed', { params: { limit: limit || undefined }, ...backgroundOptions }),
    ),
  )
