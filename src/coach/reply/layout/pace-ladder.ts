import { rowsOf, textOf } from '@/talk/markdown/tree'
import type { MarkdownElement } from '@/talk/markdown/parse'
import type { IntensityClass } from '@/training/zones/anchors'

/** A row of a table of paces; on the ruler it becomes a band, slow at the left and fast at the right. */
export interface PaceBand {
  name: string
  tier: IntensityClass
  /** Seconds per km */
  slow: number
  fast: number
}

const TIERS: readonly (readonly [IntensityClass, RegExp])[] = [
  ['recovery', /恢复|轻松|易跑/],
  ['aerobic', /有氧|马拉松|基础/],
  ['threshold', /阈|乳酸|节奏/],
  ['critical', /临界/],
  ['interval', /间歇|最大摄氧|vo2/i],
  ['speed', /重复|速度/],
  ['sprint', /冲刺|激活/],
]
const PACE_RANGE = /(\d{1,2}):(\d{2})\s?[–—~～至到-]\s?(\d{1,2}):(\d{2})/
const LONGEST_NAME = 14
const SLOWEST = 900
const FASTEST = 90

function readBand(row: readonly MarkdownElement[]): PaceBand | null {
  const [name = '', ...cells] = row.map((cell) => textOf(cell).trim())
  const tier = TIERS.find(([, words]) => words.test(name))?.[0]
  const range = cells.map((cell) => PACE_RANGE.exec(cell)).find(Boolean)
  if (!tier || !range || name.length > LONGEST_NAME) return null
  const [, ...clock] = range.map(Number) as [number, number, number, number, number]
  const paces = [clock[0] * 60 + clock[1], clock[2] * 60 + clock[3]]
  const slow = Math.max(...paces)
  const fast = Math.min(...paces)
  return slow > fast && slow >= FASTEST && slow <= SLOWEST ? { name, tier, slow, fast } : null
}

export const readPaceBands = (table: MarkdownElement): PaceBand[] =>
  rowsOf(table)
    .flatMap((row) => readBand(row) ?? [])
    .sort((a, b) => b.slow - a.slow)

const NARROWEST = 8
const TICK_GAP = 14

/** Each band is as wide as its range, at least `NARROWEST`. `ticks` are the paces written above, `at` is in percent. */
export function layPaceLadder(bands: readonly PaceBand[]) {
  const widths = bands.map(({ slow, fast }) => Math.max(NARROWEST, slow - fast))
  const total = widths.reduce((sum, width) => sum + width, 0)
  const ticks: { at: number; pace: number }[] = []
  const mark = (at: number, pace: number) => {
    if (at - (ticks[ticks.length - 1]?.at ?? -TICK_GAP) >= TICK_GAP) ticks.push({ at, pace })
  }
  let before = 0
  const segments = bands.map((band, index) => {
    const width = widths[index]!
    mark((before / total) * 100, band.slow)
    before += width
    return { ...band, width, isNarrow: width / total < 0.12 }
  })
  if (bands.length) mark(100, bands[bands.length - 1]!.fast)
  return { segments, ticks }
}
