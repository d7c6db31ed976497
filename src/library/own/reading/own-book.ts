import { libraryUploadApi, type UploadDetail, type UploadedBook } from '@/lib/api/library-uploads'
import { RefusedError, unwrapEnvelope } from '@/lib/requests/envelope'
import type { ReaderBook, ReaderPart } from '../../reading/book'
import { leafCountFor } from './leaves'
import { uploadTextMarkTarget } from './targets'

/** Loads an uploaded book in the form that `BookReader` shows */

/** Fields that only uploaded books have */
export interface ReaderUpload {
  id: number
  mine: boolean
  /** Their members may read the book, and thoughts on it stay among them. */
  teams: UploadedBook['teams']
  /** The coach's guide to the whole book */
  overview: string | null
  /** Chapters that the coach has analysed */
  analyzed: readonly number[]
}

/** A scanned page counts as this many characters. */
const PAGE_CHARS = 400

function partsOf({ book, chapters }: UploadDetail): ReaderPart[] {
  const all = chapters.flatMap(({ index: chapter, title, chars, pageCount }) => {
    const size = (chars ?? 0) + PAGE_CHARS * (pageCount ?? 0)
    const leaves = leafCountFor(size)
    return Array.from({ length: leaves }, (_, leaf) => ({
      title: title || `第 ${chapter + 1} 章`,
      chapter,
      leaf,
      chars: Math.round(size / leaves),
      summary: leaf ? `第 ${leaf + 1} 段，共 ${leaves} 段` : null,
      target: uploadTextMarkTarget(book.id, chapter),
      myVote: null,
      topics: [],
    }))
  })
  return all.map((part, index) => ({ ...part, index }))
}

export async function loadUploadedBook(id: number) {
  const answer = unwrapEnvelope(await libraryUploadApi.detail(id))
  const detail = answer.data
  if (!detail?.chapters.length) throw new RefusedError(detail ? 'upload-not-ready' : 'upload-not-found')
  const { book, chapters, progress, overview } = detail
  const data: ReaderBook = {
    source: { kind: 'upload', id, title: book.title },
    title: book.title,
    sourceType: book.mine ? '我上传的' : '跑团分享',
    guide: '',
    parts: partsOf(detail),
    progress: progress ?? null,
    upload: {
      id,
      mine: book.mine,
      teams: book.teams,
      overview: overview || null,
      analyzed: chapters.flatMap(({ index, analyzed }) => (analyzed ? index : [])),
    },
  }
  return { ...answer, data }
}
