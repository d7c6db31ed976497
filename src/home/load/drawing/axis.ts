import { daysBetween, shiftDateKey, shortMonthDay, type DateKey } from '@/lib/time'
import { bucketKeyOf, shiftBucketKey, type Granularity } from '../buckets'
import { DAYS_PER_BUCKET, spanOf, type View } from '../view'

/** Where the names of days, months and years stand under the chart. */

interface DayTick {
  /** In days since today */
  day: number
  text: string
}

const STEPS: readonly (readonly [Granularity, count: number])[] = [
  ['day', 1],
  ['week', 1],
  ['week', 2],
  ...[1, 2, 3, 6, 12, 24].map((months) => ['month', months] as const),
]

/** So that every second week is the same one, wherever the view stands. */
function numberOf(key: DateKey, granularity: Granularity): number {
  if (granularity === 'month') return Number(key.slice(0, 4)) * 12 + Number(key.slice(5, 7)) - 1
  return granularity === 'week' ? daysBetween('1970-01-05', key) / 7 : 0
}

function nameOf(key: DateKey, granularity: Granularity): string {
  if (granularity !== 'month') return shortMonthDay(key)
  const month = Number(key.slice(5, 7))
  return month === 1 ? `${key.slice(0, 4)}年` : `${month}月`
}

/** Each at the first day of what it names */
export function dayTicks(view: View, today: DateKey, most: number): DayTick[] {
  const apart = spanOf(view) / most
  const [unit, count] = STEPS.find(([unit, count]) => count * DAYS_PER_BUCKET[unit] >= apart) ?? STEPS.at(-1)!
  const first = bucketKeyOf(shiftDateKey(today, Math.floor(view.from)), unit)
  let key = shiftBucketKey(first, unit, -(numberOf(first, unit) % count))
  const ticks: DayTick[] = []
  for (let day = -Infinity; day < view.to; key = shiftBucketKey(key, unit, count)) {
    day = daysBetween(today, key)
    if (day >= view.from && day < view.to) ticks.push({ day, text: nameOf(key, unit) })
  }
  return ticks
}
