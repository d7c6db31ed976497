import type { ReadingMark as OwnMark } from '../../src/lib/api/coach.ts'
import { readerOf } from '../teams/reader.ts'
import { worldPart, type World } from '../world.ts'
import { bookWithKey, type Book } from './books.ts'
import { textsMarkedBy } from './marks.ts'
import { uploadAsBook, uploadFor } from './own/uploads.ts'

/** The passages that a runner marked in books and can put on the reading desk */

export interface DeskMark extends OwnMark {
  book: Book
  /** From 0; null in the guide */
  chapter: number | null
  /** Null for a book of the library */
  uploadId: number | null
}

const ids = worldPart('own-marks', () => new Map<string, number>())

/** A passage keeps its id, however often it is marked. */
function idOf(world: World, ...place: (string | number)[]): number {
  const known = ids(world)
  const name = place.join('|')
  if (!known.has(name)) known.set(name, known.size + 1)
  return known.get(name)!
}

type Text = Pick<DeskMark, 'book' | 'chapter' | 'uploadId'>

/** Null if `target` doesn't belong to a book that the runner can still read */
async function textAt(world: World, userId: number, target: string): Promise<Text | null> {
  const [, key, place] = /^library:([^:]+):(overview|\d+)$/.exec(target) ?? []
  const [, id, analysisPrefix, chapter] = /^upload:(\d+):(?:overview|(a?)(\d+))$/.exec(target) ?? []
  const upload = id && uploadFor(world, readerOf(world, userId), Number(id))
  if (upload) {
    const book = uploadAsBook(upload, analysisPrefix ? 'analysis' : 'text')
    return { book, chapter: chapter ? Number(chapter) : null, uploadId: upload.id }
  }
  const book = key && (await bookWithKey(key))
  return book ? { book, chapter: place === 'overview' ? null : Number(place), uploadId: null } : null
}

/** Each passage once, with the coach's explanation, if any, as its note. Grouped by text, roughly the newest first. */
export async function ownMarksOf(world: World, userId: number): Promise<DeskMark[]> {
  const passages = new Map<number, DeskMark>()
  for (const [target, marks] of textsMarkedBy(world, userId)) {
    const text = await textAt(world, userId, target)
    if (!text) continue
    const { book, chapter } = text
    for (const { quote, note = null } of marks) {
      const id = idOf(world, userId, target, quote)
      const known = passages.get(id)
      passages.set(id, {
        id,
        quote,
        note: note ?? known?.note ?? null,
        bookTitle: book.title,
        chapterTitle: chapter === null ? '导读' : (book.chapters[chapter]?.title ?? null),
        tags: [],
        domains: book.domains,
        ...text,
      })
    }
  }
  return [...passages.values()].reverse()
}

/** The mark as the API sends it */
export const markRecordOf = ({
  id,
  quote,
  note,
  bookTitle,
  chapterTitle,
  tags,
  domains,
}: DeskMark): OwnMark => ({
  id,
  quote,
  note,
  bookTitle,
  chapterTitle,
  tags,
  domains,
})
