import type { BookProgress, CitationShelfBook } from '@/lib/api/library'
import { clamp, sumOf } from '@/lib/checks'

/** How far a book has been read, as numbers and as text */

export const libraryReadyState = (status: string | null | undefined) => {
  if (status === 'READY') return 'ready'
  return status === 'PENDING' || status === 'WRITING' ? 'writing' : 'none'
}

const FINISHED_PERCENT = 99

export function readingProgressText(
  percent: number | null | undefined,
  state: ReturnType<typeof libraryReadyState> = 'ready',
): string {
  if (state === 'writing') return 'AI 解析还在写'
  if (state === 'none') return '还没有 AI 解析'
  if (percent == null) return '还没读'
  return percent >= FINISHED_PERCENT ? '读完了' : `读到 ${Math.max(1, Math.round(percent))}%`
}

type Shelved = Pick<CitationShelfBook, 'uploadId' | 'library'> & {
  progress?: Pick<BookProgress, 'percent'> | null
}

export function shelfItemStatusText({ uploadId, library, progress }: Shelved): string {
  if (!uploadId) return readingProgressText(progress?.percent, libraryReadyState(library))
  if (library === 'WRITING') return '正在整理目录'
  return library === 'READY' ? readingProgressText(progress?.percent) : '这份文件读不了'
}

export const isFinished = (percent: number | null | undefined) => (percent ?? 0) >= FINISHED_PERCENT
export const isBegun = (percent: number | null | undefined) => Boolean(percent) && !isFinished(percent)

/** Books that are being read, the furthest first, then the others in their previous order */
export const sortBegunFirst = <Book extends { percent?: number | null }>(books: readonly Book[]): Book[] => {
  const rank = ({ percent }: Book) => (isBegun(percent) ? percent! : 0)
  return [...books].sort((a, b) => rank(b) - rank(a))
}

/** `sizes` has the number of characters of each part. If all are 0, every part counts the same. */
export function readingPercentAcrossParts(sizes: readonly number[], part: number, fraction: number): number {
  if (!sizes.length) return 0
  const known = sizes.map((size) => Math.max(0, size))
  const weights = sumOf(known) ? known : known.map(() => 1)
  const at = clamp(part, 0, sizes.length - 1)
  const read = sumOf(weights.slice(0, at)) + clamp(fraction, 0, 1) * weights[at]!
  return Math.round((read / sumOf(weights)) * 100)
}

export type ReadingLanguage = 'zh' | 'en'

const CHARACTERS_A_MINUTE: Record<ReadingLanguage, number> = { zh: 400, en: 1200 }

/** Minutes for the rest of a text, at least 1 */
export const estimateReadingMinutes = (chars: number, fraction: number, language: ReadingLanguage = 'zh') =>
  Math.max(1, Math.round((Math.max(0, chars) * (1 - clamp(fraction, 0, 1))) / CHARACTERS_A_MINUTE[language]))

export function guessPartLanguage(text: string | null | undefined): ReadingLanguage {
  const start = (text ?? '').slice(0, 1200)
  const letters = start.match(/[A-Za-z]/g)?.length ?? 0
  const characters = start.match(/[\u4E00-\u9FFF]/g)?.length ?? 0
  return letters >= 40 && letters > 2 * characters ? 'en' : 'zh'
}

/** True if the service has no text for the part yet, or sends only a sentence that says so */
export const isMissingAiExplain = (text: string | null | undefined) =>
  !text || text.startsWith('这一章暂时没有 AI 解析')

// ---- Parts and chapters: part 0 of a library book is the guide, that of an upload its first chapter ----

export const partOfChapter = (chapter: number | null, isUpload = false) =>
  isUpload ? (chapter ?? 0) : chapter === null ? 0 : chapter + 1
