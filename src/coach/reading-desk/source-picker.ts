/*
 * Loads the library books, uploads and marked passages that can go on the desk, brings them into
 * one entry shape, and works out what a choice among them changes. The identity from
 * `deskSourceKey` joins the two halves: entries carry it, the choice is keyed by it, and sources
 * on the desk are matched through it. The loaders send requests, whereas `deskChangesFor` merely
 * compares and returns what `apply` in useReadingDesk takes.
 */
import {
  chatApi,
  type ConversationSource,
  type NewConversationSource,
  type ReadingMark,
  type SourceScope,
} from '@/lib/api/coach'
import { libraryApi, type LibraryBookSummary } from '@/lib/api/library'
import { libraryUploadApi, type UploadedBook } from '@/lib/api/library-uploads'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { bookTitleOf } from '@/library/books/shelves'
import { bookKeyOf } from '@/library/book-key'
import { deskSourceKey, documentFormatLabel } from './sources'
import { sourceTagsOf, type TaggedSource } from './tags'
import type { DeskChanges } from './useReadingDesk'

/** The sources that can be put on the desk, and the changes that follow from the runner's choice */

export interface SourcePickerEntry extends TaggedSource {
  /**
   * Leaves out the chapter, so a book is one entry whichever chapter is chosen.
   */
  identity: string
  source: Pick<NewConversationSource, 'sourceKind' | 'bookKey' | 'uploadId' | 'markId'>
  title: string
  displayTitle: string
  /** Shown below the title: the author, who can read an upload, or where a passage comes from */
  facts: string
  chapterCount: number
  /** The file type of a document: PDF */
  format?: string
}

const entryOf = (
  source: SourcePickerEntry['source'],
  entry: Omit<SourcePickerEntry, 'identity' | 'source'>,
): SourcePickerEntry => ({ identity: deskSourceKey(source), source, ...entry })

/**
 * 'A · B' gives 'A'. Null, an empty line or one that starts with the separator gives the default.
 * `split` returns at least one piece, so the `!` holds.
 */
const authorFromSourceLine = (line: string | null | undefined) =>
  (line ?? '').split(' · ')[0]!.trim() || '馆藏好书'

/**
 * Asynchronous because a missing key is worked out from the title; an empty key counts as missing,
 * too.
 */
async function bookEntry(book: LibraryBookSummary): Promise<SourcePickerEntry> {
  const { title, bookKey, displayTitle, byline, sourceLine, chapterCount, domains, events } = book
  const author = authorFromSourceLine(sourceLine)
  return entryOf(
    { sourceKind: 'LIBRARY', bookKey: bookKey || (await bookKeyOf(title)) },
    {
      title,
      displayTitle: displayTitle?.trim() || title,
      facts: byline?.trim() || author,
      author,
      chapterCount: chapterCount ?? 0,
      domains,
      events,
    },
  )
}

/**
 * `Promise.all` keeps the order of the books, but if one key can't be made, the whole load fails.
 */
export async function loadDeskBooks() {
  const answer = await libraryApi.books()
  const { books } = unwrapEnvelope(answer).data
  return { ...answer, data: await Promise.all(books.map(bookEntry)) }
}

/** Says who can read an uploaded book. */
export function uploadPrivacyLabel({ mine, teams, uploader }: UploadedBook): string {
  const [first] = teams
  // Teams come before `mine`, so the runner's own book shows the team it is shared with. The
  // number includes the team named: two teams give the first name and 2.
  if (first) return `${first.name}${teams.length > 1 ? `等 ${teams.length} 队` : ''}共享`
  return mine ? '仅自己可见' : `${uploader || '跑团'}共享`
}

const uploadEntry = (upload: UploadedBook) => {
  const { id, title, author, chapterCount, fileName } = upload
  // Also goes into `author`, which the desk's filter searches, so an upload can be found by the
  // name of its team.
  const privacy = uploadPrivacyLabel(upload)
  return entryOf(
    { sourceKind: 'UPLOAD', uploadId: id },
    {
      title,
      displayTitle: title,
      facts: [author, privacy].filter(Boolean).join(' · '),
      author: [author, privacy].join(' '),
      format: documentFormatLabel(null, fileName ?? title),
      chapterCount: chapterCount ?? 0,
    },
  )
}

export async function loadDeskUploads() {
  const answer = await libraryUploadApi.list()
  // Either list may be absent, or the data as a whole; each case ends in an empty list.
  const { mine, shared } = unwrapEnvelope(answer).data ?? {}
  const readable = [...(mine ?? []), ...(shared ?? [])].filter(({ status }) => status === 'READY')
  return { ...answer, data: readable.map(uploadEntry) }
}

/**
 * Counted in code points: spreading the quote keeps a surrogate pair together, where slicing the
 * string could cut an emoji in half.
 */
const TITLE_CHARS = 60
const markEntry = ({ id, quote, note, bookTitle, chapterTitle, tags, domains }: ReadingMark) => {
  // Stays empty if neither book nor chapter is known. The default text is then shown, but
  // `fromLabel` remains empty and the filter doesn't search the default.
  const facts = [bookTitle && bookTitleOf(bookTitle), chapterTitle].filter(Boolean).join(' · ')
  return entryOf(
    { sourceKind: 'MARK', markId: id },
    {
      title: [...quote].slice(0, TITLE_CHARS).join(''),
      displayTitle: quote,
      facts: facts || '读书划线',
      fromLabel: facts,
      quote,
      note,
      chapterCount: 0,
      // A passage is also about what its book and chapter are about.
      tags: sourceTagsOf({ tags, title: [bookTitle, chapterTitle, quote].join(' ') }),
      domains,
    },
  )
}

export async function loadDeskMarks() {
  const answer = unwrapEnvelope(await chatApi.listMyReadingMarks())
  return { ...answer, data: answer.data.map(markEntry) }
}

// ---- What was chosen ----

/** By identity: the chapter from 0, or null for the whole */
export type ChosenSources = ReadonlyMap<string, number | null>

/**
 * If a book is on the desk twice, the later chapter wins. `onDesk` below follows the same rule, so
 * both must change together.
 */
export const chosenSourcesOf = (sources: readonly ConversationSource[]): ChosenSources =>
  new Map(sources.map((source) => [deskSourceKey(source), source.chapterIndex]))

export function deskChangesFor(
  sources: readonly ConversationSource[],
  chosen: ChosenSources,
  entries: readonly SourcePickerEntry[],
  scope: SourceScope,
): DeskChanges {
  const onDesk = new Map(sources.map((source) => [deskSourceKey(source), source]))
  return {
    scope,
    // A book may be on the desk twice; if it is no longer chosen, both entries are removed.
    toRemove: sources.filter((source) => !chosen.has(deskSourceKey(source))).map(({ id }) => id),
    toPatch: [...onDesk].flatMap(([key, { id, sourceKind, chapterIndex }]) => {
      // Undefined means not chosen, which `toRemove` deals with, while null means chosen as a
      // whole. Testing for falsiness would mix these up, and chapter 0 with them.
      const chapter = chosen.get(key)
      const isSame = chapter === undefined || sourceKind === 'MARK' || chapter === chapterIndex
      return isSame ? [] : { sourceId: id, chapterIndex: chapter }
    }),
    toAdd: [...chosen].flatMap(([key, chapterIndex]) => {
      // A source already on the desk isn't added again, and a chosen key without an entry is
      // skipped.
      const entry = onDesk.has(key) ? undefined : entries.find(({ identity }) => identity === key)
      if (!entry) return []
      const { source } = entry
      // For a passage the spread of `false` adds nothing, so `chapterIndex` is absent rather than
      // null.
      return { ...source, ...(source.sourceKind !== 'MARK' && { chapterIndex }), enabled: true }
    }),
  }
}
