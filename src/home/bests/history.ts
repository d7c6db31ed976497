import { scheduleApi } from '@/lib/api/schedule'
import { shiftDateKey, type DateKey } from '@/lib/time'

const YEARS = 10

/** All efforts over a distance that a trend goes back to */
export function readHistory(distanceM: number, today: DateKey) {
  const sameDay = `${Number(today.slice(0, 4)) - YEARS}${today.slice(4)}`
  return scheduleApi.getBestEffortHistory(distanceM, shiftDateKey(sameDay, 1), today)
}
