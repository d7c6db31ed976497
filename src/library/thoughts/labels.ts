/*
 * Builds the short lines shown with a thought: its place, the text it is about, its time, counts
 * and authors. The functions keep no state and work on partial thoughts, so lists and share
 * targets can use them too. Where `anchor` matters it is checked before the other fields, because
 * a topic has its own wording and a whole book names no chapter.
 */
import type { LibraryThought, ThoughtAuthor, ThoughtSubject } from '@/lib/api/thoughts'
import { personName } from '@/lib/person-name'
import { formatRelativeTime } from '@/lib/time'

/** Texts about thoughts, for lists, sheets and conversations */

/** 《先跑慢》（第二版） becomes 先跑慢 */
export const bareBookTitle = (title: string | null | undefined) =>
  (title ?? '').replace(/^《/, '').replace(/》.*/s, '').trim()

type Placed = Partial<Pick<ThoughtSubject, 'anchor' | 'chapterTitle'>> | { anchor?: null }
/**
 * Thoughts carry the title as `bookTitle`, share targets as `title`; either fits.
 */
interface Titled {
  bookTitle?: string | null
  title?: string | null
  chapterTitle?: string | null
}

/** 《先跑慢》能说话的速度 */
export function thoughtPlaceLabel(place: Placed & Titled): string {
  if (place.anchor === 'TOPIC') return '主题卡 · 几本书怎么说'
  const chapter = place.anchor === 'BOOK' ? '' : (place.chapterTitle ?? '')
  // With `||`, an empty `bookTitle` gives way to `title` as a missing one does.
  return `《${bareBookTitle(place.bookTitle || place.title)}》${chapter}`
}

/**
 * A stated `part` wins. Without one the end of `target` tells: `:a3` gives analysis, `:overview`
 * gives overview, and anything else, also a missing target, counts as original.
 */
function uploadText({ part, target }: { part?: ThoughtSubject['part']; target?: string | null }) {
  if (part) return part
  if (/:a\d+$/.test(target ?? '')) return 'analysis'
  return target?.endsWith(':overview') ? 'overview' : 'original'
}
const UPLOAD_TEXTS = {
  analysis: 'AI 解析',
  overview: 'AI 导读',
  original: '原文 · 只在分享了这本书的跑团里',
}

/** Says whether the thought is about the book's own text or one written by AI */
export function thoughtSourceLabel(
  thought: Pick<ThoughtSubject, 'anchor' | 'source' | 'part'> & { target?: string | null },
): string {
  // Checked before the source, because an explanation is AI text even if it explains an upload's
  // original.
  if (thought.anchor === 'EXPLAIN') return '我的 AI 解释'
  if (thought.anchor === 'TOPIC') return 'AI 综合解析'
  return thought.source === 'LIBRARY' ? 'AI 解析，不是原文' : UPLOAD_TEXTS[uploadText(thought)]
}

/** 江湾跑团 · 3 小时前 */
export const thoughtMetaLine = ({ mine, via, createdAt }: LibraryThought, now: number = Date.now()) =>
  [mine ? '我写的' : via, formatRelativeTime(createdAt, now)].filter(Boolean).join(' · ')

/** Continues a sentence that begins with the author's name: 分享了《先跑慢》 */
export function thoughtActivityLine(thought: Placed & Titled): string {
  if (thought.anchor === 'TOPIC') return '分享了一张主题卡'
  const place = thoughtPlaceLabel(thought)
  return thought.anchor === 'BOOK' ? `分享了${place}` : `在${place}写了想法`
}

export const thoughtCountsLine = (agreeCount?: number | null, commentCount?: number | null) =>
  `赞同 ${agreeCount ?? 0} · 评论 ${commentCount ?? 0}`

/** 我 1 · 好友 2 */
export function summarizeThoughtAuthors(thoughts: readonly Pick<LibraryThought, 'mine' | 'via'>[]): string {
  const counts = new Map<string, number>()
  for (const { mine, via } of thoughts) {
    // The runner's own thoughts count as 我 even if `via` is set. The map keeps the order of first
    // appearance: two via 江湾跑团 and then one of the runner's own give 江湾跑团 2 · 我 1.
    const group = mine ? '我' : via || '好友'
    counts.set(group, (counts.get(group) ?? 0) + 1)
  }
  return [...counts].map(([group, count]) => `${group} ${count}`).join(' · ')
}

/** The quoted passage, or a topic's question; empty for a whole book or chapter */
export function quoteOf({
  anchor,
  quote,
  bookTitle,
}: Pick<LibraryThought, 'anchor' | 'quote' | 'bookTitle'>) {
  if (anchor === 'BOOK' || anchor === 'CHAPTER') return ''
  // A topic's question is in `bookTitle`, so it stands in when there is no quote.
  return quote || (anchor === 'TOPIC' ? bookTitle : '')
}

export const authorName = (author: ThoughtAuthor | null | undefined) => personName(author) || '跑者'
