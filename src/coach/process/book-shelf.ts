import { bookName, type ReadingBook } from './reading'

/** The shelf with the books that the coach reads for an answer */

const ALL_TURNS_MS = 2100
const TURN_MS = { shortest: 100, longest: 800 }

/** How long a book is shown open, if this many are waiting to be shown */
export const openBookMs = (waiting: number) =>
  Math.max(TURN_MS.shortest, Math.min(TURN_MS.longest, Math.floor(ALL_TURNS_MS / Math.max(1, waiting))))

// ---- Spines ----

const NAME_CHARS = 14
const COLUMN_CHARS = 7

/** 马拉松三十周 for 《马拉松三十周：从零到完赛》 */
export function shortBookLabel(title: string): string {
  const whole = title.replaceAll(/[《》]/g, '').trim() || '一本书'
  const head = whole.split(/[：:–—（(，,；;|]/)[0]!.trim() || whole
  return [...head].slice(0, NAME_CHARS).join('')
}

export interface Spine {
  label: string
  columns: 1 | 2
}

export function spineOf({ title }: ReadingBook, isCompact: boolean): Spine {
  const label = shortBookLabel(bookName(title))
  const chars = [...label]
  if (isCompact) return { label: chars.slice(0, COLUMN_CHARS).join(''), columns: 1 }
  return { label, columns: chars.length > COLUMN_CHARS ? 2 : 1 }
}

/** Pixels at the standard font size, rounded up */
const SPINE_WIDTHS = { 1: 32, 2: 44 }
const GAP = 4
const PILE_WIDTH = 28

/** The spines around `focus` that fit into `room`; `to` is exclusive. The others are only counted (+3). */
export function visibleSpines(
  spines: readonly Spine[],
  focus: number,
  room: number,
): { from: number; to: number } {
  const fits = (from: number, to: number) => {
    const width = spines.slice(from, to).reduce((sum, { columns }) => sum + SPINE_WIDTHS[columns] + GAP, 0)
    return width + (to - from < spines.length ? PILE_WIDTH : 0) <= room
  }
  let [from, to] = [focus, focus + 1]
  if (!spines.length || !fits(from, to)) return { from: 0, to: 0 }
  while (from > 0 && fits(from - 1, to)) from -= 1
  while (to < spines.length && fits(from, to + 1)) to += 1
  return { from, to }
}
