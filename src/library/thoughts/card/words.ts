import { PUBLIC_SITE_ORIGIN, SITE_HOST } from '@/lib/host/links'
import { PRODUCT_SUBTITLE } from '@/lib/host/site'
import { isWholeNumber, knownValueOrNull, sumOf } from '@/lib/checks'
import { readStored, writeStored } from '@/lib/storage'
import { ref } from 'vue'

/** A quote as a picture: its texts and their sizes, its style, and its link */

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
const style = ref<LibraryCardStyle>(knownValueOrNull(IDS, readStored(STORED_AS)) ?? 'bookmark')

/** The style that was chosen last; it applies to all cards. */
export const useLibraryCardStyle = () => ({
  style,
  choose(id: LibraryCardStyle) {
    style.value = id
    writeStored(STORED_AS, id)
  },
})

export interface QuoteCardTexts {
  quote: string
  /** 《先跑慢》能说话的速度 */
  place: string
  /** Where the quoted words come from: AI 解析，不是原文 */
  kind: string
  /** What the runner wrote about the quote */
  body: string
  /** The coach's explanation of the passage */
  note: string
  authorName: string
  paceBadge: string
  /** Null unless everybody can read the thought */
  thoughtId: number | null
}

/** Where the card's QR code leads: to the thought if it is public, else to the site */
export const qrCodeLinkOf = ({ thoughtId }: Pick<QuoteCardTexts, 'thoughtId'>) =>
  isWholeNumber(thoughtId)
    ? { address: `${PUBLIC_SITE_ORIGIN}/s/thought/${thoughtId}`, caption: '扫码读这章 · 结合我的配速' }
    : { address: `${PUBLIC_SITE_ORIGIN}/`, caption: `${PRODUCT_SUBTITLE} · ${SITE_HOST}` }

const SIZES = [60, 52, 44, 38, 32, 27, 23]

/**
 * How many lines the text takes. No line begins with a comma or the like; the line before ends earlier instead.
 */
const linesAlong = (text: string, characters: number) =>
  text.match(new RegExp(`.{1,${characters}}(?![，。、；：！？”’》）])|.{1,${characters}}`, 'g'))?.length ?? 0

/**
 * The largest font size, in px, at which the text fits (the smallest if it fits at none), and how many lines fit at
 * that size. Chinese characters are as wide as they are high; narrower ones leave some room.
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

/** How many lines a text of this `size` takes, at most `most` */
export function lineCountOf(text: string, along: number, size: number, most: number): number {
  if (!text) return 0
  const lines = text.split('\n').map((line) => Math.max(1, Math.ceil((line.length * size) / along)))
  return Math.min(most, sumOf(lines))
}
const [SPACING, GAP, MAX_LINES] = [1.6, 20, 4]
export const textHeightOf = (text: string, along: number, size: number): number =>
  text ? lineCountOf(text, along, size, MAX_LINES) * size * SPACING + GAP : 0

/** The coach's explanation as one paragraph */
export const noteText = (note: string) =>
  note &&
  `AI 解释：${note
    .trim()
    .replaceAll(/([，。；：！？])\s+/g, '$1')
    .replaceAll(/\s+/g, ' ')}`

/** The coach's explanation gets smaller letters before anything of it is cut off. */
export function fitNote(note: string, width: number) {
  const text = noteText(note)
  // Leaves room for lines that end a character earlier, because no line begins with a comma
  const along = width - 15
  const { size, lines } = fitWords(text, { along, across: 250, spacing: SPACING, sizes: [18, 16, 15] })
  return {
    text,
    size,
    lines,
    height: text ? lineCountOf(text, along, size, lines) * size * SPACING + GAP : 0,
  }
}

const LONGEST_UPRIGHT = 150
export const verticalQuoteText = (quote: string) =>
  quote.length > LONGEST_UPRIGHT ? `${quote.slice(0, LONGEST_UPRIGHT - 2)}…` : quote
