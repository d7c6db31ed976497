import { bucketKeyOf, DAYS_PER_UNIT, shiftBucketKey } from '@/charts/plot/days'
import { daysBetween, type DateKey } from '@/lib/time'
import { GRANULARITIES, type Granularity } from './buckets'

/** Which days are in sight, and whether they are shown by day, week or month */

/** In days from today, negative for the past; may be fractions */
export interface ChartRange {
  from: number
  to: number
}

/** `value` is in days; `granularity` says which columns suit the period. */
export const PERIODS = [
  { value: 7, label: '周', granularity: 'day' },
  { value: 30, label: '月', granularity: 'day' },
  { value: 90, label: '3个月', granularity: 'week' },
  { value: 180, label: '6个月', granularity: 'week' },
  { value: 365, label: '1年', granularity: 'month' },
] as const satisfies readonly { value: number; label: string; granularity: Granularity }[]

const MIN_BUCKETS = 4
const MAX_BUCKETS = 60

const countIn = (days: number, granularity: Granularity) => days / DAYS_PER_UNIT[granularity]
const suits = (days: number, granularity: Granularity) =>
  countIn(days, granularity) >= MIN_BUCKETS && countIn(days, granularity) <= MAX_BUCKETS

export const spanOf = ({ from, to }: ChartRange): number => to - from

/** Keeps the number of days if it makes a readable number of columns, else takes the nearest period that does. */
export function reconcilePresetDays(granularity: Granularity, days: number): number {
  if (suits(days, granularity)) return days
  const fitting = PERIODS.map(({ value }) => value).filter((value) => suits(value, granularity))
  return fitting.sort((a, b) => Math.abs(a - days) - Math.abs(b - days))[0]!
}

/** Columns that get too narrow are joined into weeks, then months; if they get too wide, they are split again. */
export function granularityFor(days: number, current: Granularity): Granularity {
  const index = GRANULARITIES.findIndex(({ value }) => value === current)
  const count = countIn(days, current)
  const next = index + Number(count > MAX_BUCKETS) - Number(count < MIN_BUCKETS)
  return GRANULARITIES[next]?.value ?? current
}

/** The newest columns that make up the period, and the rest of this week or month, for which training may be planned */
export function periodView(days: number, granularity: Granularity, today: DateKey): ChartRange {
  const newest = bucketKeyOf(today, granularity)
  const first = shiftBucketKey(newest, granularity, 1 - Math.round(countIn(days, granularity)))
  const ahead = granularity === 'month' ? 'month' : 'week'
  const end = shiftBucketKey(bucketKeyOf(today, ahead), ahead, 1)
  return { from: daysBetween(today, first), to: daysBetween(today, end) }
}

/** The shortest period, of a month or more, whose columns include this day; a year if none does */
export const periodThatShows = (day: DateKey, today: DateKey): number =>
  PERIODS.slice(1).find(
    ({ value, granularity }) => periodView(value, granularity, today).from <= daysBetween(today, day),
  )?.value ?? 365

/** Moves a view into its bounds, as wide as before if they allow it, but at least `MIN_BUCKETS` days. */
export function clampToBounds({ from, to }: ChartRange, bounds: ChartRange): ChartRange {
  const span = Math.min(spanOf(bounds), Math.max(MIN_BUCKETS, to - from))
  const start = Math.min(bounds.to - span, Math.max(bounds.from, from))
  return { from: start, to: start + span }
}

/** Zooms around the day that lies at this share of the width. */
export const zoomAround = (view: ChartRange, factor: number, share: number): ChartRange => {
  const day = view.from + share * spanOf(view)
  const span = spanOf(view) * factor
  return { from: day - share * span, to: day + (1 - share) * span }
}
