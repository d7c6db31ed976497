import {
  addMonths,
  daysBetween,
  mondayOf,
  shiftDateKey,
  shortMonthDay,
  WEEK_LENGTH,
  type DateKey,
} from '@/lib/time'
import type { Span, Tick } from './scale'

/** A horizontal axis of days, counted from `day0`, with labels where days, weeks or months begin */

export type CalendarUnit = 'day' | 'week' | 'month'
export const DAYS_PER_UNIT: Record<CalendarUnit, number> = { day: 1, week: WEEK_LENGTH, month: 30.4 }

/** The first day of the day, week or month that contains `date` */
export function bucketKeyOf(date: DateKey, unit: CalendarUnit): DateKey {
  if (unit === 'day') return date
  return unit === 'week' ? mondayOf(date) : `${date.slice(0, 7)}-01`
}

/** The first day of the unit that is `count` units later, or earlier if negative */
export function shiftBucketKey(key: DateKey, unit: CalendarUnit, count: number): DateKey {
  if (unit === 'month') return `${addMonths(key.slice(0, 7), count)}-01`
  return shiftDateKey(key, unit === 'week' ? count * WEEK_LENGTH : count)
}

const STEPS: readonly (readonly [CalendarUnit, count: number])[] = [
  ['day', 1],
  ['week', 1],
  ['week', 2],
  ...[1, 2, 3, 6, 12, 24].map((months) => ['month', months] as const),
]

/** Numbers weeks and months, so that the same ones are labelled wherever the axis starts. */
function numberOf(key: DateKey, unit: CalendarUnit): number {
  if (unit === 'month') return Number(key.slice(0, 4)) * 12 + Number(key.slice(5, 7)) - 1
  return unit === 'week' ? daysBetween('1970-01-05', key) / WEEK_LENGTH : 0
}

function nameOf(key: DateKey, unit: CalendarUnit): string {
  if (unit !== 'month') return shortMonthDay(key)
  const month = Number(key.slice(5, 7))
  return month === 1 ? `${key.slice(0, 4)}年` : `${month}月`
}

/** `most` is how many labels fit. Each is at the first day of its unit. */
export function dayTicks(span: Span, day0: DateKey, most: number): Tick[] {
  const apart = (span.to - span.from) / most
  const [unit, count] = STEPS.find(([unit, count]) => count * DAYS_PER_UNIT[unit] >= apart) ?? STEPS.at(-1)!
  const first = bucketKeyOf(shiftDateKey(day0, Math.floor(span.from)), unit)
  let key = shiftBucketKey(first, unit, -(numberOf(first, unit) % count))
  const ticks: Tick[] = []
  for (let at = -Infinity; at < span.to; key = shiftBucketKey(key, unit, count)) {
    at = daysBetween(day0, key)
    if (at >= span.from && at < span.to) ticks.push({ at, text: nameOf(key, unit), isStart: true })
  }
  return ticks
}
