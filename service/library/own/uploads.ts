import { setTimeout as pause } from 'node:timers/promises'
import type { BookProgress, CitationShelfBook } from '../../../src/lib/api/library.ts'
import type { UploadedBook } from '../../../src/lib/api/library-uploads.ts'
import { clamp } from '../../../src/lib/checks.ts'
import { people } from '../../people.ts'
import { worldPart, type World } from '../../world.ts'
import type { Book } from '../books.ts'
import type { ParsedChapter } from './chapters.ts'
import { contentOf, UnreadableFile, type Format } from './files.ts'
import { recognizedTextOn, sampleBooks } from './samples.ts'
import { analysisOf, overviewOf } from './coach-texts.ts'

/** Uploaded books. Each belongs to one runner, who may share it with teams. */

interface OwnChapter extends ParsedChapter {
  analysis: string | null
}

export interface Upload {
  id: number
  ownerId: number
  title: string
  author: string
  fileName: string
  teamIds: readonly number[]
  status: UploadedBook['status']
  failReason: string | null
  chapters: readonly OwnChapter[]
  /** The JPEGs of a scanned book, in page order */
  pages: readonly Uint8Array<ArrayBuffer>[]
  /** What was recognised, by the page's number */
  recognized: Map<number, string>
  analysisStatus: 'NONE' | 'WRITING' | 'READY' | 'FAILED'
  overview: string | null
  /** By reader */
  progress: Map<number, BookProgress>
}

/** The person who makes a request, with the teams that they belong to at this moment */
export interface Reader {
  userId: number
  teams: readonly { id: number; name: string; members: ReadonlyMap<number, unknown> }[]
}

const DAY = 86_400_000
const READING_MS = 1500
const ANALYSIS_MS = 3000

const uploads = worldPart('uploads', (world) => ({
  next: sampleBooks.length + 1,
  /** The newest first */
  all: sampleBooks.map(({ recognized, isAnalyzed, daysAgo, chapters, ...book }, at): Upload => ({
    ...book,
    id: at + 1,
    status: 'READY',
    failReason: null,
    chapters: chapters.map((chapter) => ({ ...chapter, analysis: isAnalyzed ? analysisOf(chapter) : null })),
    recognized: new Map(recognized.map((page) => [page, recognizedTextOn(book.pages[page - 1]!) ?? ''])),
    analysisStatus: isAnalyzed ? 'READY' : 'NONE',
    overview: isAnalyzed ? overviewOf(book.title, chapters) : null,
    progress: new Map([
      [
        book.ownerId,
        {
          chapter: 1,
          anchor: '0',
          percent: 30,
          readAt: new Date(world.now().getTime() - daysAgo * DAY).toISOString(),
        },
      ],
    ]),
  })),
}))

// ---- Who sees them ----

/** The reader's teams with which the book is shared, as long as its owner belongs to them */
const teamsBetween = ({ ownerId, teamIds }: Upload, { teams }: Reader) =>
  teams.filter(({ id, members }) => teamIds.includes(id) && members.has(ownerId))

const mayRead = (upload: Upload, reader: Reader) =>
  upload.ownerId === reader.userId || teamsBetween(upload, reader).length > 0

export const readableUploads = (world: World, reader: Reader) =>
  uploads(world).all.filter((upload) => mayRead(upload, reader))

export const uploadFor = (world: World, reader: Reader, id: number) =>
  readableUploads(world, reader).find((upload) => upload.id === id)

const missingPages = ({ pages, recognized }: Upload) => pages.length - recognized.size

/** `teams` lists only teams to which the reader belongs. */
export function recordOf(world: World, upload: Upload, reader: Reader): UploadedBook {
  const { id, ownerId, title, author, chapters, status, failReason, analysisStatus, fileName } = upload
  return {
    id,
    title,
    author,
    fileName,
    chapterCount: chapters.length,
    uploader: ownerId === reader.userId ? null : (people(world).get(ownerId)?.nickname ?? null),
    mine: ownerId === reader.userId,
    teams: teamsBetween(upload, reader).map((team) => ({ id: team.id, name: team.name })),
    status,
    failReason,
    analysisStatus,
    analysisNote: analysisStatus === 'FAILED' ? '还没有认出文字，先在书里识别几页' : null,
    missingPages: missingPages(upload),
  }
}

/** An upload in the form of a library book, with its own text or with the coach's analysis */
export function uploadAsBook(upload: Upload, read: 'text' | 'analysis' = 'text'): Book {
  const { id, title, author, overview, chapters } = upload
  return {
    id: `upload-${id}`,
    title,
    byline: author,
    sourceLine: author,
    sourceType: '书籍',
    domains: [],
    events: [],
    summary: title,
    overview: overview ?? '',
    chapters: chapters.map((chapter) => ({
      title: chapter.title,
      summary: chapter.title,
      text: (read === 'text' ? textOf(upload, chapter) : chapter.analysis) ?? '',
    })),
  }
}

/** The uploads on the training bookshelf: the reader's own, and those that they have begun */
export const uploadsOnShelf = (world: World, reader: Reader): CitationShelfBook[] =>
  readableUploads(world, reader)
    .filter(({ ownerId, progress }) => ownerId === reader.userId || progress.has(reader.userId))
    .map(({ id, title, status, progress }) => ({
      title,
      sourceType: '我上传的',
      uploadId: id,
      library: status === 'PROCESSING' ? 'WRITING' : status,
      progress: progress.get(reader.userId) ?? null,
      citeCount: 0,
    }))

/** How many of `userIds` have begun the book, but not finished it */
export const countUploadReaders = ({ progress }: Upload, userIds: Iterable<number>): number =>
  [...userIds].filter((userId) => {
    const { percent = 0 } = progress.get(userId) ?? {}
    return percent > 0 && percent < 100
  }).length

// ---- Processing a file ----

type Sent = Pick<Upload, 'ownerId' | 'title' | 'author' | 'fileName' | 'teamIds'>

async function read(upload: Upload, format: Format, file: Uint8Array) {
  await pause(READING_MS)
  try {
    const { chapters, pages } = contentOf(format, file)
    upload.chapters = chapters.map((chapter) => ({ ...chapter, analysis: null }))
    upload.pages = pages
    upload.status = 'READY'
  } catch (error) {
    upload.status = 'FAILED'
    if (error instanceof UnreadableFile) upload.failReason = error.message
    else console.error(`The book ${upload.fileName} can't be read`, error)
  }
}

export function addUpload(world: World, sent: Sent, format: Format, file: Uint8Array): Upload {
  const store = uploads(world)
  const upload: Upload = {
    ...sent,
    id: store.next++,
    status: 'PROCESSING',
    failReason: null,
    chapters: [],
    pages: [],
    recognized: new Map(),
    analysisStatus: 'NONE',
    overview: null,
    progress: new Map(),
  }
  store.all.unshift(upload)
  void read(upload, format, file)
  return upload
}

/** The chapter's text; for scanned pages, as far as it was recognised */
const textOf = ({ recognized }: Upload, { text }: ParsedChapter) =>
  text.includes('⟦原书第')
    ? text.replaceAll(/⟦原书第 (\d{1,5}) 页⟧/g, (_, page) => recognized.get(Number(page)) ?? '')
    : text

export async function analyze(upload: Upload) {
  if (upload.analysisStatus === 'WRITING') return
  upload.analysisStatus = 'WRITING'
  await pause(ANALYSIS_MS)
  const chapters = upload.chapters.map((chapter) => ({ ...chapter, text: textOf(upload, chapter) }))
  upload.chapters = upload.chapters.map((chapter, at) => ({
    ...chapter,
    analysis: analysisOf(chapters[at]!),
  }))
  upload.overview = overviewOf(upload.title, chapters)
  // There is no overview if no sentence was found, as in scanned pages that aren't recognised yet.
  upload.analysisStatus = upload.overview ? 'READY' : 'FAILED'
}

/** Null if no text can be recognised */
export function recognize({ pages, recognized }: Upload, page: number): string | null {
  const text = recognized.get(page) ?? recognizedTextOn(pages[page - 1]!) ?? null
  if (text) recognized.set(page, text)
  return text
}

export function removeUpload(world: World, upload: Upload) {
  const { all } = uploads(world)
  all.splice(all.indexOf(upload), 1)
}

export function saveUploadProgress(
  world: World,
  { progress }: Upload,
  userId: number,
  { chapter, anchor, percent }: Omit<BookProgress, 'readAt'>,
) {
  const readAt = world.now().toISOString()
  progress.set(userId, { chapter, anchor, percent: clamp(Math.round(percent), 0, 100), readAt })
}
