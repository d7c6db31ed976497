import type { ConversationSource, SourceKind, SourceScope } from '@/lib/api/coach'
import type { BookLanding, BookSource } from '@/lib/navigation'
import { sourceByline, sourceDisplayTitle } from '@/lib/source-titles'
import { partOfChapter } from '@/library/reading/progress'

/** The sources on a conversation's reading desk: library books, uploads and marked passages */

export const MAX_DESK_SOURCES = 5

export const SOURCE_SCOPES: readonly { value: SourceScope; label: string; short: string; hint: string }[] = [
  {
    value: 'BOOK_AND_TRAINING',
    label: '所选书 + 训练',
    short: '书 + 训练',
    hint: '按书里的方法，结合你的训练记录来答',
  },
  { value: 'STRICT_BOOK', label: '仅按所选书', short: '只按书', hint: '只按书里写的答，不看训练记录' },
]

export const DESK_QUICK_ACTIONS = [
  {
    key: 'compare_books',
    label: '比对多书分歧',
    prompt: '请对照我研读书桌上启用的书源，对比它们在这个训练问题上的核心观点与分歧，并标明各自出处。',
  },
  {
    key: 'adapt_week_plan',
    label: '按书改本周课表',
    prompt: '请结合我研读书桌上启用的书源原则和我近期的训练记录，给我一份本周关键课的微调建议。',
  },
  {
    key: 'distill_marks',
    label: '提炼我的划线',
    prompt: '请帮我把研读书桌里的划线、批注和书源要点提炼成 3 条可直接落到本周训练里的执行清单。',
  },
  {
    key: 'save_coach_note',
    label: '存为教练笔记',
    prompt:
      '【存为教练笔记】请把我们围绕书桌书源讨论出的核心训练原则，整理成一句话的教练笔记草稿，放在回复下面的卡片里让我确认，我点了才存。',
  },
]

/** Identifies a source on any desk, whichever chapter is chosen */
export function deskSourceKey({
  sourceKind,
  bookKey,
  uploadId,
  markId,
}: {
  sourceKind: SourceKind
  bookKey?: string | null
  uploadId?: number | null
  markId?: number | null
}): string {
  if (sourceKind === 'LIBRARY') return `LIBRARY:${bookKey ?? ''}`
  return sourceKind === 'UPLOAD' ? `UPLOAD:${uploadId}` : `MARK:${markId}`
}

// ---- In words ----

type Labelled = Pick<
  ConversationSource,
  'sourceKind' | 'chapterTitle' | 'chapterIndex' | 'chapterCount' | 'fromLabel'
>

/** What a chapter is called, and what the whole is called */
export const partNamesFor = (sourceKind: SourceKind) =>
  sourceKind === 'UPLOAD' ? { whole: '全文', part: '节' } : { whole: '全书', part: '章' }

export function sourcePartLabel(source: Labelled): string {
  const { sourceKind, chapterTitle, chapterIndex, chapterCount, fromLabel } = source
  if (sourceKind === 'MARK') return fromLabel || '我的划线'
  if (chapterTitle?.trim()) return chapterTitle.trim()
  if (chapterIndex !== null && chapterIndex >= 0) return `第 ${chapterIndex + 1} 章`
  const { whole, part } = partNamesFor(sourceKind)
  return chapterCount ? `${whole} ${chapterCount} ${part}` : whole
}

const FORMATS = ['PDF', 'EPUB', 'TXT', 'DOCX']
/** The file type of an uploaded book, from its format or else from its file name; PDF if neither tells */
export function documentFormatLabel(format: string | null | undefined, fileName = ''): string {
  const ending = /\.([a-z\d]{2,5})$/i.exec(fileName)?.[1]
  const known = [format, ending]
    .map((one) => one?.trim().toUpperCase().replace(/^DOC$/, 'DOCX'))
    .find((one) => one && FORMATS.includes(one))
  return known ?? 'PDF'
}

export const nameOfSource = ({ sourceKind, title, quote }: ConversationSource) => {
  if (sourceKind === 'MARK') return quote || title
  return sourceKind === 'LIBRARY' ? sourceDisplayTitle(title) : title
}

export function factsOfSource(source: ConversationSource): string {
  const { sourceKind, title, privacyLabel } = source
  const facts = {
    // The chapter comes first, because it must not be cut off.
    LIBRARY: [sourcePartLabel(source), sourceByline(title)],
    UPLOAD: [sourcePartLabel(source), privacyLabel],
    MARK: [sourcePartLabel(source)],
  }
  return facts[sourceKind].filter(Boolean).join(' · ')
}

export function sourceSummaryLine({
  sourceKind,
  title,
  author,
  chapterCount,
  format,
  privacyLabel,
  fromLabel,
}: ConversationSource): string {
  if (sourceKind === 'MARK') return fromLabel || '划线 + 个人批注'
  const facts =
    sourceKind === 'UPLOAD'
      ? [documentFormatLabel(format, title), privacyLabel || '仅自己可见']
      : [author, chapterCount ? `馆藏 · ${chapterCount} 章` : '馆藏好书']
  return facts.filter(Boolean).join(' · ')
}

// ---- In the book ----

/** The book in which a source opens, and where. For a marked passage, `fromLabel` begins with the book's title. */
export function bookTargetOf(source: ConversationSource): {
  source: BookSource
  landing: BookLanding | null
} {
  const { sourceKind, uploadId, title, chapterIndex, quote, fromLabel } = source
  const isMark = sourceKind === 'MARK'
  const name = isMark ? (fromLabel ?? '').split(' · ')[0]!.trim() || title : title
  const isUpload = uploadId !== null
  const part = partOfChapter(chapterIndex, isUpload)
  return {
    source: isUpload ? { kind: 'upload', id: uploadId, title: name } : { kind: 'library', title: name },
    landing: isMark ? { part, quote } : chapterIndex === null ? null : { part },
  }
}
