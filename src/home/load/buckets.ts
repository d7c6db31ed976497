import type { LoadTrendDay } from '@/lib/api/schedule'
import { finiteNumberOrNull, sumOf } from '@/lib/checks'
import {
  daysBetween,
  monthDayLabel,
  monthDayWithYear,
  monthLabel,
  WEEK_LENGTH,
  weekdayIndex,
  type DateKey,
} from '@/lib/time'
import { isLoadKnown } from '@/training/load/training-days'
import { datesFrom } from '@/training/load/training-weeks'
import { formatEntryDate } from '@/training/format'
import { bandLoadsOf } from '@/training/zones/load-bands'

/** The days of the load trend as the columns of its chart: single, by week or by month. */

export const GRANULARITIES = [
  { value: 'day', label: '日' },
  { value: 'week', label: '周' },
  { value: 'month', label: '月' },
] as const
export type Granularity = (typeof GRANULARITIES)[number]['value']

export const METRICS = [
  { value: 'load', label: '负荷' },
  { value: 'composition', label: '强度构成' },
  { value: 'halves', label: '半日' },
  { value: 'distance', label: '里程' },
  { value: 'duration', label: '时长' },
] as const
export type Metric = (typeof METRICS)[number]['value']

export interface TrendBucket {
  /** Its first and last day */
  dateFrom: DateKey
  dateTo: DateKey
  /** The same in days from today, negative for the past; `to` is where the next column begins */
  from: number
  to: number
  granularity: Granularity
  /** Only days up to today count. */
  dayCount: number
  loadedDays: number
  /** Days with a running distance */
  runDays: number
  restDays: number
  unknownDays: number
  activityCount: number
  /** `load`, `km` and `minutes` are null if no day has a value. */
  load: number | null
  km: number | null
  minutes: number | null
  /** The load of each intensity, in the order of `LOAD_BANDS` */
  bands: number[] | null
  /** The last day that isn't after today. Its record has the recent and the usual load on that day. */
  last: LoadTrendDay | null
}

function dayBucketOf(day: LoadTrendDay, number: number, today: DateKey): TrendBucket {
  const isPast = day.date <= today
  const isUnknown = isPast && !isLoadKnown(day)
  const isRest = day.coverageStatus === 'rest_day'
  const isLoaded = isPast && !isUnknown && !isRest
  return {
    dateFrom: day.date,
    dateTo: day.date,
    from: number,
    to: number + 1,
    granularity: 'day',
    dayCount: Number(isPast),
    loadedDays: Number(isLoaded),
    runDays: Number(isLoaded && (finiteNumberOrNull(day.volumeKm) ?? 0) > 0),
    restDays: Number(isRest),
    unknownDays: Number(isUnknown),
    activityCount: (isLoaded && finiteNumberOrNull(day.activityCount)) || 0,
    load: isLoaded ? finiteNumberOrNull(day.dailyLoad) : null,
    km: isLoaded ? finiteNumberOrNull(day.volumeKm) : null,
    minutes: isLoaded ? finiteNumberOrNull(day.movingTimeMin) : null,
    bands: isLoaded ? bandLoadsOf(day) : null,
    last: isPast ? day : null,
  }
}

/**
 * Adds the days that are still to come, and those of a year that hasn't loaded although an older one has. Without them,
 * all later columns would lie a year too early.
 */
export function everyDayUntil(last: DateKey, known: readonly LoadTrendDay[]): LoadTrendDay[] {
  const first = known[0]?.date ?? last
  const byDate = new Map(known.map((day) => [day.date, day]))
  return datesFrom(first, daysBetween(first, last) + 1).map(
    (date) => byDate.get(date) ?? { date, coverageStatus: 'missing_day' },
  )
}

/** A column for each day, oldest first; those after today are empty. No day may be missing between the others. */
export function dayBuckets(days: readonly LoadTrendDay[], today: DateKey): TrendBucket[] {
  const first = daysBetween(today, days[0]?.date ?? today)
  return days.map((day, index) => dayBucketOf(day, first + index, today))
}

const plus = (sum: number | null, amount: number | null) => (amount === null ? sum : (sum ?? 0) + amount)

const COUNTS = ['dayCount', 'loadedDays', 'runDays', 'restDays', 'unknownDays', 'activityCount'] as const

function addDay(bucket: TrendBucket, day: TrendBucket) {
  for (const count of COUNTS) bucket[count] += day[count]
  for (const amount of ['load', 'km', 'minutes'] as const) bucket[amount] = plus(bucket[amount], day[amount])
  const { bands } = bucket
  bucket.bands =
    bands && day.bands ? bands.map((load, band) => load + day.bands![band]!) : (bands ?? day.bands)
  bucket.last = day.last ?? bucket.last
  bucket.dateTo = day.dateTo
  bucket.to = day.to
}

export function aggregateBuckets(days: readonly TrendBucket[], granularity: 'week' | 'month'): TrendBucket[] {
  const monday = days[0] ? days[0].from - weekdayIndex(days[0].dateFrom) : 0
  const isFirst = ({ from, dateFrom }: TrendBucket) =>
    granularity === 'week' ? (from - monday) % WEEK_LENGTH === 0 : dateFrom.endsWith('-01')
  const buckets: TrendBucket[] = []
  for (const day of days) {
    if (!buckets.length || isFirst(day)) buckets.push({ ...day, granularity })
    else addDay(buckets.at(-1)!, day)
  }
  return buckets
}

export function bucketMetricValue(bucket: TrendBucket, metric: Metric): number | null {
  if (metric === 'composition') return bucket.bands && sumOf(bucket.bands)
  return bucket[({ load: 'load', halves: 'load', distance: 'km', duration: 'minutes' } as const)[metric]]
}

/** 12月23日 周三, 12月21日 — 12月27日 or 2026年12月 */
export function bucketLabel({ dateFrom, dateTo, granularity }: TrendBucket, today: DateKey): string {
  if (granularity === 'day') return formatEntryDate(dateFrom, Number(today.slice(0, 4)))
  return granularity === 'month' ? monthLabel(dateFrom.slice(0, 7)) : spanLabel(dateFrom, dateTo, today)
}

/** 12月21日 — 12月27日; begins with the year if that isn't the current one */
export const spanLabel = (from: DateKey, to: DateKey, today: DateKey): string =>
  `${monthDayWithYear(from, today)} — ${monthDayLabel(to)}`
