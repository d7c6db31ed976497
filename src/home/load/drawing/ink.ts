import { columnSpan, DECIMAL_STEPS, linePath, roundScale, type Block, type Scale } from '@/charts/plot'
import { finiteNumberOrNull, sumOf } from '@/lib/checks'
import { usualLoadOf } from '@/training/load/training-days'
import { LOAD_BANDS, type LoadBand } from '@/training/zones/load-bands'
import { intensityColor } from '@/training/zones/anchors'
import { bucketMetricValue, type Metric, type TrendBucket } from '../buckets'
import { halvesOf, type HalfDays } from '../half-days'

/** The columns and lines as SVG paths in days and amounts, so that a moving chart needn't draw them again. */

export const blockOf = ({ from, to }: TrendBucket, low: number, high: number): Block => ({
  ...columnSpan(from, to),
  low,
  high,
})
const blockPath = ({ from, to, low, high }: Block) => `M${from} ${low}H${to}V${high}H${from}z`

export interface ColoredPath {
  color: string
  path: string
  band?: LoadBand
}

/** Mornings are drawn above the zero line, afternoons below it. */
function halfInk(buckets: readonly TrendBucket[], halfDays: HalfDays): ColoredPath[] {
  const halves = buckets.map((bucket) => ({ bucket, ...halvesOf(bucket, halfDays) }))
  const paths = (half: 'morning' | 'afternoon', way: 1 | -1) =>
    halves.map(({ bucket, [half]: { load } }) => blockPath(blockOf(bucket, 0, (load ?? 0) * way))).join('')
  return [
    { color: 'var(--time-am)', path: paths('morning', 1) },
    { color: 'var(--time-pm)', path: paths('afternoon', -1) },
  ]
}
/**
 * Each column is divided by intensity, the easiest at the bottom. A column whose load isn't known by intensity has a
 * colour of its own.
 */
export function loadPaths(buckets: readonly TrendBucket[], metric: Metric): ColoredPath[] {
  const paths = LOAD_BANDS.map(() => '')
  let unsplit = ''
  for (const bucket of buckets) {
    const value = bucketMetricValue(bucket, metric)
    if (!value) continue
    if (!bucket.bands) {
      unsplit += blockPath(blockOf(bucket, 0, value))
      continue
    }
    const scale = value / sumOf(bucket.bands)
    let low = 0
    bucket.bands.forEach((load, band) => {
      if (!load) return
      const high = low + load * scale
      paths[band] += blockPath(blockOf(bucket, low, high))
      low = high
    })
  }
  return [
    ...LOAD_BANDS.map(({ key }, band) => ({ color: intensityColor(key), path: paths[band]!, band: key })),
    { color: intensityColor('unknown'), path: unsplit },
  ]
}

export function columnPaths(
  buckets: readonly TrendBucket[],
  metric: Metric,
  halfDays: HalfDays,
): ColoredPath[] {
  if (metric === 'halves') return halfInk(buckets, halfDays)
  if (metric === 'load' || metric === 'composition') return loadPaths(buckets, metric)
  const blocks = buckets.map((bucket) =>
    blockPath(blockOf(bucket, 0, bucketMetricValue(bucket, metric) ?? 0)),
  )
  return [{ color: 'var(--foreground)', path: blocks.join('') }]
}

// ---- The lines: daily loads, multiplied by the days of a column ----

/** Null for months: the load of the last week says nothing about a month. */
export const recentLoadOf = ({ last, from, to, granularity }: TrendBucket) => {
  const load = granularity === 'month' ? null : finiteNumberOrNull(last?.acuteDailyLoad7d)
  return load === null ? null : load * (to - from)
}
export const baselineOf = ({ last, from, to }: TrendBucket) => {
  const load = last && usualLoadOf(last)
  return load === null ? null : load * (to - from)
}

/** A line through the middle of each column */
export const linePathOf = <Bucket extends TrendBucket>(
  buckets: readonly Bucket[],
  valueOf: (bucket: Bucket) => number | null,
): string => linePath(buckets.map((bucket) => [(bucket.from + bucket.to) / 2, valueOf(bucket)]))

/** A dot in the middle of each column */
export const dotPath = (buckets: readonly TrendBucket[], height: number): string =>
  buckets.map(({ from, to }) => `M${(from + to) / 2} ${height}h0`).join('')
/** Dots for columns of which some load isn't known */
export const unknownDots = (buckets: readonly TrendBucket[], halfDays: HalfDays): string => {
  const isPartial = (bucket: TrendBucket) =>
    Object.values(halvesOf(bucket, halfDays)).some((half) => half.isPartial)
  return dotPath(buckets.filter(isPartial), 0)
}

// ---- The scale ----

/** Up to four round values, the greatest at least `highest`. Time is in minutes, but labelled in hours. */
export function scaleFor(highest: number, metric: Metric): Scale {
  const isMirrored = metric === 'halves'
  const unit = metric === 'duration' ? 60 : 1
  const { ticks } = roundScale(0, Math.max(1, highest) / unit, DECIMAL_STEPS, isMirrored ? 2 : 4)
  const ways = isMirrored ? [1, -1] : [1]
  const high = ticks.at(-1)! * unit
  return {
    low: isMirrored ? -high : 0,
    high,
    ticks: ticks
      .slice(1)
      .flatMap((tick) =>
        ways.map((way) => ({ at: tick * unit * way, text: unit > 1 ? `${tick}h` : String(tick) })),
      ),
  }
}

/** How far a column, or a line across it, reaches from zero */
export function highestValueIn(bucket: TrendBucket, metric: Metric, halfDays: HalfDays): number {
  if (metric === 'halves') {
    const { morning, afternoon } = halvesOf(bucket, halfDays)
    return Math.max(morning.load ?? 0, afternoon.load ?? 0)
  }
  const value = bucketMetricValue(bucket, metric) ?? 0
  return metric === 'load' ? Math.max(value, baselineOf(bucket) ?? 0, recentLoadOf(bucket) ?? 0) : value
}
