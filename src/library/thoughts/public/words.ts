/*
 * Makes the page's texts from fields that may be missing or blank. Titles and stances are trimmed
 * first, so that one of nothing but spaces counts as missing; then a general text or an empty
 * string takes its place.
 */
import type { PublicThought, ThoughtAuthor } from '@/lib/api/thoughts'
import { personName } from '@/lib/person-name'
import { momentMillis } from '@/lib/time'

/** Texts of the public page, which can be read without an account */

const LIBRARY = 'Strivon 跑步书馆'

/** A topic's question gets no 《》. */
export function bookLine({ anchor, bookTitle }: PublicThought): string {
  const title = bookTitle?.trim()
  if (!title) return LIBRARY
  return anchor === 'TOPIC' || title.startsWith('《') ? title : `《${title}》`
}
export const bookToReadText = (thought: PublicThought) =>
  thought.anchor === 'TOPIC' ? LIBRARY : bookLine(thought)

export function chapterLine({ chapterTitle, chapter }: PublicThought): string {
  const title = chapterTitle?.trim()
  if (title) return title
  // Chapters count from 0, so chapter 0 reads 第 1 章. Null or a negative number gives no line.
  return typeof chapter === 'number' && chapter >= 0 ? `第 ${chapter + 1} 章` : ''
}

export const publicName = (who: { author?: ThoughtAuthor | null; authorName?: string | null }) =>
  personName(who.author) || who.authorName?.trim() || '跑友'

const STANCES = {
  '支持立场 A': ['A', 'SIDE_A', 'PRO'],
  '支持立场 B': ['B', 'SIDE_B', 'CON'],
  看阶段: ['STAGE', 'DEPENDS', 'PHASE', 'NEUTRAL'],
}
/**
 * A label from the service comes first, then a known code in upper or lower case (`pro` gives 支持立场
 * A), then the unknown code itself.
 */
export function stanceLine({ stance, stanceLabel }: PublicThought): string {
  const code = stance?.trim() ?? ''
  const known = Object.entries(STANCES).find(([, codes]) => codes.includes(code.toUpperCase()))
  return stanceLabel?.trim() || known?.[0] || code
}

const FORMAT = {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
} as const
export function writtenAtText(createdAt: string | undefined): string {
  const moment = momentMillis(createdAt)
  // A time that can't be read leaves the text empty; otherwise it is shown in the visitor's own
  // time zone.
  return Number.isFinite(moment) ? new Date(moment).toLocaleString('zh-CN', FORMAT) : ''
}
