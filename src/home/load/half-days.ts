import type { HalfDailyLoad } from '@/lib/api/schedule'
import { isAtLeastZero } from '@/lib/checks'
import { daysBetween, type DateKey } from '@/lib/time'
import type { ChartRange } from './view'

/** The load of mornings, and that of afternoons and evenings */

/** By day: 0 is today, -1 yesterday */
export type HalfDays = ReadonlyMap<number, HalfDailyLoad>

export const halfDaysByDay = (rows: readonly HalfDailyLoad[], today: DateKey): HalfDays =>
  new Map(rows.map((row) => [daysBetween(today, row.date.slice(0, 10)), row]))

interface HalfLoad {
  /** Null if nothing of it is known */
  load: number | null
  /** The load of some training isn't known. */
  isPartial: boolean
}

function halfOf({ from, to }: ChartRange, rows: HalfDays, half: 'morning' | 'afternoon'): HalfLoad {
  const sum: HalfLoad = { load: null, isPartial: false }
  for (let day = Math.round(from); day < Math.min(1, to); day += 1) {
    const row = rows.get(day)
    const isUnknown = Boolean(row?.[`${half}Unknown`])
    // Days without training have no row.
    const load = row?.[half] ?? (isUnknown ? null : 0)
    if (isAtLeastZero(load)) sum.load = (sum.load ?? 0) + load
    if (isUnknown || !isAtLeastZero(load)) sum.isPartial = true
  }
  return sum
}

/** Adds up these days; those after today don't count. */
export const halvesOf = (days: ChartRange, rows: HalfDays) => ({
  morning: halfOf(days, rows, 'morning'),
  afternoon: halfOf(days, rows, 'afternoon'),
})
