/*
 * Compares a pace with the runner's bands, puts the result into a sentence and lays out a ruler
 * that shows it. A pace is first read from a session's segments, then described; the description's
 * kind and related bands decide which part of the table is drawn and where the marker goes. Paces
 * are seconds per kilometre, so fast ends are the smaller numbers. Description and layout must get
 * the same table, since the related bands are looked up in it as objects.
 */
import type { PlanSegment } from '@/lib/api/plan-sessions'
import type { PaceBandRow } from '@/lib/api/plan-skeleton'
import { sumOf } from '@/lib/checks'
import type { PaceRange } from '@/training/inputs/pace-range'
import { paceSecondsInText } from '@/training/zones/intensity-distribution'

/** Where a session's pace lies among the runner's own pace bands, which are ordered from the slowest to the fastest. */

const isPace = (value: number | null | undefined): value is number => Number.isFinite(value) && value! > 0

/**
 * The order of the paces doesn't matter. A single known one becomes both ends; without any the
 * result is null, so that the caller can try the next source.
 */
const rangeOf = (paces: readonly (number | null | undefined)[]): PaceRange | null => {
  const known = paces.filter(isPace)
  return known.length ? { fast: Math.min(...known), slow: Math.max(...known) } : null
}

/** The pace of the first item that has one */
export function firstPaceRange(
  items: readonly Pick<PlanSegment, 'workPaceRange' | 'pace'>[],
): PaceRange | null {
  for (const { workPaceRange, pace } of items) {
    // The numbers of a segment take precedence; its text is read only if neither number is a pace.
    const range = rangeOf([workPaceRange?.fast, workPaceRange?.slow]) ?? rangeOf(paceSecondsInText(pace))
    if (range) return range
  }
  return null
}

// ---- In words ----

interface PacePosition {
  kind: 'inside' | 'straddle' | 'faster' | 'slower' | 'between'
  pace: PaceRange
  /** The bands that the sentence is about */
  related: PaceBandRow[]
  sentence: string
}

/**
 * At least one end must be known. `spanOf` relies on this when it takes the fast end for granted.
 */
const usableBands = (table: readonly PaceBandRow[]) =>
  table.filter(({ fast, slow }) => isPace(fast) || isPace(slow))

/** A missing end means that the band has no limit there. */
const reachOf = ({ fast, slow }: PaceBandRow) => ({
  fast: isPace(fast) ? fast : 0,
  slow: isPace(slow) ? slow : Infinity,
})

/**
 * A single name means that the pace also reaches beyond that band; with three or more, only the
 * outermost two are named.
 */
function straddles(names: readonly string[]): string {
  if (names.length === 1) return `一部分落在你的「${names[0]}」区间，其余在区间之外`
  return `横跨你的「${names[0]}」${names.length === 2 ? '与' : '到'}「${names.at(-1)}」`
}

export function describePacePosition(
  pace: PaceRange | null,
  table: readonly PaceBandRow[] | null | undefined,
): PacePosition | null {
  const bands = usableBands(table ?? [])
  if (!pace || !bands.length) return null
  const position = (kind: PacePosition['kind'], related: PaceBandRow[], sentence: string) => ({
    kind,
    pace,
    related,
    sentence,
  })

  const touched = bands.filter((band) => {
    const { fast, slow } = reachOf(band)
    // Ranges overlap if each begins before the other ends. Equal ends count, so a pace of 320
    // touches a band from 320 to 300.
    return pace.fast <= slow && pace.slow >= fast
  })
  const [first, another] = touched
  if (first) {
    const { fast, slow } = reachOf(first)
    if (!another && fast <= pace.fast && pace.slow <= slow)
      return position('inside', touched, `落在你的「${first.name}」区间`)
    return position('straddle', touched, straddles(touched.map(({ name }) => name)))
  }

  // No band is touched from here on, so each one is either wholly faster or wholly slower than the
  // pace.
  const faster = bands.filter((band) => reachOf(band).slow < pace.fast)
  const slower = bands.filter((band) => reachOf(band).fast > pace.slow)
  // This relies on the order of the table: the last band is the fastest, the first one the
  // slowest.
  if (!faster.length) return position('faster', [bands.at(-1)!], `快于你的「${bands.at(-1)!.name}」`)
  if (!slower.length) return position('slower', [bands[0]!], `慢于你的「${bands[0]!.name}」`)
  // The nearest neighbours: for 280 to 290, B with its fast end at 300 is closer than A with 360,
  // and C is the nearest faster one.
  const above = slower.reduce((near, band) => (reachOf(band).fast < reachOf(near).fast ? band : near))
  const below = faster.reduce((near, band) => (reachOf(band).slow > reachOf(near).slow ? band : near))
  return position(
    'between',
    [above, below],
    `介于你的「${above.name}」与「${below.name}」之间，不属于其中任何一档`,
  )
}

// ---- Drawn ----

export interface RulerPart extends PaceRange {
  /**
   * A margin is the strip beyond the outermost band, for a pace that is faster or slower than all
   * of them.
   */
  kind: 'band' | 'gap' | 'margin'
  band?: PaceBandRow
  isRelated?: boolean
  /** Per cent of the ruler */
  width: number
}

export interface PaceRuler {
  /** From slow to fast */
  parts: RulerPart[]
  marker: { left: number; width: number }
}

/**
 * So many bands are shown on either side of the related ones.
 */
const NEIGHBOURS = 2
/** Seconds per km */
const MARGIN = 8
/**
 * Seconds that a band with one open end gets on the ruler, where it can't be endless
 */
const OPEN_REACH = 25
/**
 * Seconds; a narrower gap is left out unless the pace lies in it.
 */
const MIN_GAP = 2
/** Per cent */
const MIN_PART_PERCENT = 13
const MIN_MARKER_PERCENT = 3

/**
 * Unlike `reachOf`, this gives finite ends that can be drawn: a band from 198 without a fast end
 * is shown as 198 to 173. Ends in the wrong order are swapped.
 */
function spanOf({ fast, slow }: PaceBandRow): PaceRange {
  if (isPace(fast) && isPace(slow)) return { fast: Math.min(fast, slow), slow: Math.max(fast, slow) }
  return isPace(slow)
    ? { fast: Math.max(1, slow - OPEN_REACH), slow }
    : { fast: fast!, slow: fast! + OPEN_REACH }
}

type Unsized = Omit<RulerPart, 'width'>

function partsOf({ kind, pace, related }: PacePosition, bands: readonly PaceBandRow[]): Unsized[] {
  const indexes = related.map((band) => bands.indexOf(band))
  // The start is kept at 0, because `slice` would count a negative one from the end. An end beyond
  // the table does no harm.
  const shown = bands.slice(
    Math.max(0, Math.min(...indexes) - NEIGHBOURS),
    Math.max(...indexes) + NEIGHBOURS + 1,
  )
  const parts = shown.flatMap((band, index): Unsized[] => {
    const part: Unsized = { kind: 'band', band, isRelated: related.includes(band), ...spanOf(band) }
    const next = shown[index + 1]
    if (!next) return [part]
    const gap = { kind: 'gap' as const, slow: part.fast, fast: spanOf(next).slow }
    // Zero or negative if the bands meet or overlap; then there is no gap to draw.
    const width = gap.slow - gap.fast
    const holdsPace = kind === 'between' && pace.slow < gap.slow && pace.fast > gap.fast
    return width >= MIN_GAP || (width > 0 && holdsPace) ? [part, gap] : [part]
  })
  const [slowest, fastest] = [parts[0]!.slow, parts.at(-1)!.fast]
  if (kind === 'slower') parts.unshift({ kind: 'margin', fast: slowest, slow: slowest + MARGIN })
  if (kind === 'faster') parts.push({ kind: 'margin', slow: fastest, fast: Math.max(1, fastest - MARGIN) })
  return parts
}

/** The bands around the pace, each wide enough to be read, and a marker for the pace */
export function layoutPaceRuler(position: PacePosition, table: readonly PaceBandRow[]): PaceRuler {
  const unsized = partsOf(position, usableBands(table))
  const spans = unsized.map(({ fast, slow }) => Math.max(0, slow - fast))
  // If all spans are zero, 1 avoids a division by zero, and the parts become equally wide.
  const whole = sumOf(spans) || 1
  const wanted = spans.map((span) => Math.max(MIN_PART_PERCENT, (100 * span) / whole))
  // Raising narrow parts can push the sum above 100, so all are scaled back. Spans of 40, 40, 20,
  // 25 and 15 seconds ask for 102.3 per cent in total, and the last part gets 12.7 instead of 13.
  const scale = 100 / sumOf(wanted)
  let end = 0
  const parts = unsized.map((part, index) => {
    const width = wanted[index]! * scale
    end += width
    return { ...part, width, left: end - width }
  })

  const margin = parts.find(({ kind }) => kind === 'margin')
  // The margin has a fixed length however far away the pace is, so the marker fills it instead of
  // showing an exact place.
  if (margin) return { parts, marker: { left: margin.left, width: margin.width } }

  // Per cent from the slow end. Each part has its own scale, so the place is worked out within its
  // part: 290 in a gap from 300 to 275 lies at 10 / 25 of that gap's width.
  function positionOf(pace: number): number {
    if (pace >= parts[0]!.slow) return 0
    const part = parts.find(({ fast, slow }) => pace >= fast && pace <= slow)
    if (!part || pace <= parts.at(-1)!.fast) return 100
    return part.left + (part.width * (part.slow - pace)) / (part.slow - part.fast || 1)
  }
  const left = positionOf(position.pace.slow)
  const width = Math.max(MIN_MARKER_PERCENT, positionOf(position.pace.fast) - left)
  // A marker that was widened at the fast end would stick out, so it is moved to the left.
  return { parts, marker: { left: Math.min(left, 100 - width), width } }
}
