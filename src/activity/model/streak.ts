/*
 * Turns training dates into the Mondays of their weeks, then gives each week the length of the
 * streak that ends with it.
 */
import { mondayOf, shiftDateKey, toDateKey, todayKey, type DateKey } from '@/lib/time'

export interface WeeklyStreak {
  currentWeeks: number
  bestWeeks: number
  trainedThisWeek: boolean
}

const weekBefore = (monday: DateKey) => shiftDateKey(monday, -7)

/** Weeks in a row with training. While the current week lasts, it can't end the streak. */
export function computeWeeklyStreak(dates: readonly string[], today: DateKey = todayKey()): WeeklyStreak {
  const weeks = new Set(
    dates
      .map((date) => toDateKey(date))
      .filter(Boolean)
      .map(mondayOf),
  )
  const lengths = new Map<DateKey, number>()
  // Needs ascending order: a week adds 1 to the length already stored for the week before, or
  // starts again at 1.
  for (const week of [...weeks].sort()) lengths.set(week, (lengths.get(weekBefore(week)) ?? 0) + 1)
  const thisWeek = mondayOf(today)
  return {
    currentWeeks: lengths.get(thisWeek) ?? lengths.get(weekBefore(thisWeek)) ?? 0,
    bestWeeks: Math.max(0, ...lengths.values()),
    trainedThisWeek: weeks.has(thisWeek),
  }
}
