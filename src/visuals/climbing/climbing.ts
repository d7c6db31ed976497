import { clamp } from '@/lib/checks'
import { ticksWithin, type Point } from '@/charts/plot'
import { PACE_UNIT, paceGapText } from '@/training/quantities'
import { fieldsIn, listOrEmpty, numberIn, recordsIn, textIn, type Fields } from '../frame/record'

/** How slopes change the runner's heart rate and pace, now and three months ago */

interface Bucket {
  /** 3–6% */
  label: string
  /** Difference from the flat in seconds per kilometre, shown without its sign; null if there were too few stretches */
  paceCost: number | null
  /** Number of stretches */
  count: number
}

interface Era {
  /**
   * One for each stretch: its steepness in per cent and, compared with the flat, the extra heartbeats per minute uphill
   * or the seconds per kilometre gained downhill
   */
  dots: [grade: number, cost: number][]
  fit: { slope: number; intercept: number } | null
  buckets: Bucket[]
}

export interface SlopeCosts {
  now: Era
  before: Era
}

export type SlopeDirection = 'up' | 'down'

function eraIn(value: unknown): Era {
  const { dots, slope, intercept, buckets } = fieldsIn(value)
  const known = numberIn(slope)
  return {
    dots: listOrEmpty(dots).flatMap((dot) => {
      const [grade, cost] = listOrEmpty(dot).map(numberIn)
      return grade === undefined || cost === undefined ? [] : [[grade, cost]]
    }),
    fit: known === undefined ? null : { slope: known, intercept: numberIn(intercept) ?? 0 },
    buckets: recordsIn(buckets).map(({ label, paceCost, count }) => ({
      label: textIn(label),
      paceCost: numberIn(paceCost) ?? null,
      count: numberIn(count) ?? 0,
    })),
  }
}

export function readSlopeCosts(data: Fields, upOrDown: SlopeDirection): SlopeCosts {
  const { now, before } = fieldsIn(data[upOrDown])
  return { now: eraIn(now), before: eraIn(before) }
}

// ---- Grades ----

/** In per cent; steeper stretches are drawn at the end of the axis. */
export const STEEPEST = 12
const GRADES = [
  [1, 3],
  [3, 6],
  [6, 9],
  [9, 100],
] as const

export const gradesOf = (bucket: number | null) => (bucket === null ? undefined : GRADES[bucket])

export function isGradeInBucket(grade: number, bucket: number | null): boolean {
  const [low, high] = gradesOf(bucket) ?? [-Infinity, Infinity]
  return low <= grade && grade < high
}

/** The grade at which the costs of now and of three months ago are compared */
export function middleGradeOf(bucket: number | null): number {
  const [low, high] = gradesOf(bucket) ?? [0, STEEPEST]
  return (low + Math.min(STEEPEST, high)) / 2
}

const costAt = ({ fit }: Era, grade: number): number | null => fit && fit.intercept + fit.slope * grade

/** What this grade costs now and cost three months ago; null if one of the two lines is missing */
export function costChangeAt({ now, before }: SlopeCosts, grade: number) {
  const [after, earlier] = [costAt(now, grade), costAt(before, grade)]
  return after === null || earlier === null ? null : { grade, now: after, before: earlier }
}

// ---- Words ----

export const SLOPE_TEXTS = {
  up: { name: '上坡', cost: '心率比平路多涨（次/分）', paces: `各档坡掉速（秒${PACE_UNIT}）` },
  down: { name: '下坡', cost: `比平路快多少（秒${PACE_UNIT}）`, paces: `各档坡加速（秒${PACE_UNIT}）` },
}

const earlierText = (value: number | null | undefined) =>
  typeof value === 'number' ? `（3 个月前 ${Math.round(Math.abs(value))}）` : ''

export function bucketReading({ now, before }: SlopeCosts, upOrDown: SlopeDirection, index: number) {
  const { label, count, paceCost } = now.buckets[index]!
  const [fitted, earlier] = [now, before].map((era) => costAt(era, middleGradeOf(index)))
  const isUp = upOrDown === 'up'
  const pace =
    paceCost !== null &&
    `平均${isUp ? '掉速' : '加速'} ${paceGapText(Math.abs(paceCost))}${earlierText(before.buckets[index]?.paceCost)}`
  const fit =
    typeof fitted === 'number' &&
    `拟合${isUp ? '心率多涨约' : '比平路快约'} ${isUp ? `${Math.round(fitted)} 次/分` : paceGapText(Math.round(fitted))}${earlierText(earlier)}`
  return {
    title: `${label} ${SLOPE_TEXTS[upOrDown].name}（${count} 段）`,
    text: [pace, fit].filter(Boolean).join('；') + (pace || fit ? '。' : ''),
  }
}

// ---- The drawing ----

const MIN_RANGE = 20
const LOWEST = -5

export function climbingPlot({ now, before }: SlopeCosts) {
  const ends = [now, before].flatMap((era) => costAt(era, STEEPEST) ?? [])
  const top = Math.max(MIN_RANGE, ...now.dots.map(([, cost]) => cost), ...ends)
  const high = Math.ceil(top / 10) * 10
  const lineOf = (era: Era): Point[] => [0, STEEPEST].map((grade): Point => [grade, costAt(era, grade)])
  return {
    span: { from: 0, to: STEEPEST },
    scale: { low: LOWEST, high, ticks: ticksWithin({ min: 0, max: high }, [10, 20, 50], high / 3) },
    dots: now.dots.map(([grade, cost]) => ({
      grade: clamp(grade, 0, STEEPEST),
      cost,
      own: grade,
    })),
    now: lineOf(now),
    before: lineOf(before),
  }
}

/** Each range of grades with the widths of its two bars */
export function bucketBars({ now, before }: SlopeCosts) {
  const costs = [...now.buckets, ...before.buckets].map(({ paceCost }) => Math.abs(paceCost ?? 0))
  const longest = Math.max(10, ...costs)
  const widthOf = (cost: number | null | undefined) => `${(100 * Math.abs(cost ?? 0)) / longest}%`
  return now.buckets.map((bucket, index) => ({
    ...bucket,
    now: widthOf(bucket.paceCost),
    before: widthOf(before.buckets[index]?.paceCost),
  }))
}
