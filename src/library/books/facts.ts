import type { LibraryBookSummary, LibrarySourceType } from '@/lib/api/library'
import { LIBRARY_SOURCE_SHELVES } from './shelves'

/** Short texts about books */

type Named = Pick<LibraryBookSummary, 'title' | 'displayTitle'>
export const bookName = ({ title, displayTitle }: Named) => displayTitle || title

const joined = (...parts: (string | null | undefined | false)[]) => parts.filter(Boolean).join(' · ')

export const bookCountUnit = (type: LibrarySourceType) =>
  LIBRARY_SOURCE_SHELVES.find((shelf) => shelf.type === type)?.unit ?? '份'

/** 书籍 · 4 章解析 · Strivon 书馆编写 */
export const bookFacts = ({
  sourceType,
  chapterCount,
  byline,
  sourceLine,
}: Pick<LibraryBookSummary, 'sourceType' | 'chapterCount' | 'byline' | 'sourceLine'>) =>
  joined(sourceType, chapterCount ? `${chapterCount} 章解析` : '导读', byline || sourceLine)

/** 书 · 4 章 */
export const bookLengthText = (type: LibrarySourceType, chapters: number) =>
  joined(
    LIBRARY_SOURCE_SHELVES.find((shelf) => shelf.type === type)?.short,
    chapters ? `${chapters} 章` : '导读',
  )

/** `part` is a stored position: 0 is the guide of a library book, but the first chapter of an upload. */
export function partName(part: number | null | undefined, isUpload = false): string {
  const chapter = (part ?? 0) + (isUpload ? 1 : 0)
  return chapter ? `第 ${chapter} 章` : '导读'
}
