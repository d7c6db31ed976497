import { PUBLIC_SITE_ORIGIN, SITE_HOST } from '@/lib/host/links'
import { PRODUCT_SUBTITLE } from '@/lib/host/site'
import { isWholeNumber, oneOf, sumOf } from '@/lib/checks'
import { readStored, writeStored } from '@/lib/storage'
import { ref } from 'vue'

/** A passage as a picture: what stands on it, and in which hand */

export const LIBRARY_CARD_STYLES = [
  { id: 'bookmark', label: '书签', ground: '#fbf8f1' },
  { id: 'notebook', label: '手账', ground: '#fffdf7' },
  { id: 'vertical', label: '竖排', ground: '#f8f5ee' },
  { id: 'plain', label: '简洁', ground: '#ffffff' },
] as const
export type LibraryCardStyle = (typeof LIBRARY_CARD_STYLES)[number]['id']
export const cardGround = (style: LibraryCardStyle) =>
  LIBRARY_CARD_STYLES.find(({ id }) => id === style)!.ground

const STORED_AS = 'klvr.library.cardStyle.v1'
const IDS = LIBRARY_CARD_STYLES.map(({ id }) => id)
const style = ref<LibraryCardStyle>(oneOf(IDS, readStored(STORED_AS)) ?? 'bookmark')

/** The last choice, for every card */
export const useLibraryCardStyle = () => ({
  style,
  choose(id: LibraryCardStyle) {
    style.value = id
    writeStored(STORED_AS, id)
  },
})

export interface QuoteWords {
  quote: string
  /** 《先跑慢》能说话的速度 */
  place: string
  /** Who wrote the quoted words */
  kind: string
  /** The reader's own */
  body: string
  /** What the coach said to the passage */
  note: string
  authorName: string
  paceBadge: string
  /** Once everybody can read it */
  thoughtId: number | null
}

/** Before that the code leads to the site. */
export const linkOf = ({ thoughtId }: Pick<QuoteWords, 'thoughtId'>) =>
  isWholeNumber(thoughtId)
    ? { address: `${PUBLIC_SITE_ORIGIN}/s/thought/${thoughtId}`, caption: '扫码读这章 · 结合我的配速' }
    : { address: `${PUBLIC_SITE_ORIGIN}/`, caption: `${PRODUCT_SUBTITLE} · ${SITE_HOST}` }

const SIZES = [60, 52, 44, 38, 32, 27, 23]

/** No line begins with a comma or its like: then the one before ends a sign earlier. */
const linesAlong = (text: string, signs: number) =>
  text.match(new RegExp(`.{1,${signs}}(?![，。、；：！？”’》）])|.{1,${signs}}`, 'g'))?.length ?? 0

/**
 * A short sentence speaks louder: the largest size, in px, at which the words fill no more than the room, and how many
 * lines that has. Chinese signs are as wide as they are high; whatever is narrower leaves some room.
 */
export function fitWords(
  text: string,
  {
    along,
    across,
    spacing = 1.55,
    sizes = SIZES,
  }: { along: number; across: number; spacing?: number; sizes?: readonly number[] },
) {
  const linesAt = (size: number) => Math.max(1, Math.floor(across / (size * spacing)))
  const size = sizes.find((one) => linesAlong(text, Math.floor(along / one)) <= linesAt(one)) ?? sizes.at(-1)!
  return { size, lines: linesAt(size) }
}

/** How many lines the smaller words take that come with the quote, as far as they are shown */
export function linesOf(text: string, along: number, size: number, most: number): number {
  if (!text) return 0
  const lines = text.split('\n').map((line) => Math.max(1, Math.ceil((line.length * size) / along)))
  return Math.min(most, sumOf(lines))
}
const [SPACING, GAP, MOST_LINES] = [1.6, 20, 4]
export const heightOf = (text: string, along: number, size: number): number =>
  text ? linesOf(text, along, size, MOST_LINES) * size * SPACING + GAP : 0

/** The coach's words in one paragraph */
export const noteText = (note: string) =>
  note &&
  `AI 解释：${note
    .trim()
    .replaceAll(/([，。；：！？])\s+/g, '$1')
    .replaceAll(/\s+/g, ' ')}`

/** They stand whole: rather smaller than cut. */
export function fitNote(note: string, width: number) {
  const text = noteText(note)
  // No line begins with a comma, so some end a sign earlier.
  const along = width - 15
  const { size, lines } = fitWords(text, { along, across: 250, spacing: SPACING, sizes: [18, 16, 15] })
  return { text, size, lines, height: text ? linesOf(text, along, size, lines) * size * SPACING + GAP : 0 }
}

const LONGEST_UPRIGHT = 150
export const uprightQuote = (quote: string) =>
  quote.length > LONGEST_UPRIGHT ? `${quote.slice(0, LONGEST_UPRIGHT - 2)}…` : quote
