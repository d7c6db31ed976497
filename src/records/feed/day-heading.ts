/*
 * Builds a day's heading from a longer list of entries: only that day's activities count, and
 * empty parts are dropped.
 */
import type { DateKey } from '@/lib/time'
import { isActivityEntry, type TrainingEntry } from '@/training/entries/entries'
import { formatWeekdayShortDate } from '@/training/format'
import { sumOf } from '@/lib/checks'

/** 周五 3/7 · 2 次 · 8.2 公里 */
export function dayHeading(date: DateKey, entries: readonly TrainingEntry[]): string {
  const done = entries.filter(isActivityEntry).filter((entry) => entry.date === date)
  // Other activities raise the count but add no distance.
  const km = sumOf(done.map(({ isRun, distanceKm }) => (isRun ? (distanceKm ?? 0) : 0)))
  return [
    formatWeekdayShortDate(date),
    done.length ? `${done.length} 次` : '',
    km > 0 ? `${km.toFixed(1)} 公里` : '',
  ]
    .filter(Boolean)
    .join(' · ')
}
