/*
 * Reads the current subject's efforts over one distance, in a ten-year window that ends today.
 */
import { useToday } from '@/lib/account/clock'
import { trainingKeys } from '@/lib/api/schedule'
import { useRead } from '@/lib/requests/read'
import { shiftDateKey } from '@/lib/time'
import { keyForSubject, requestsFor, useSubject } from '@/training/reading'

const YEARS = 10

/** All efforts over a distance in the last ten years */
export function useEffortHistory(distanceM: () => number) {
  const today = useToday()
  const subject = useSubject()
  return useRead(
    () => keyForSubject(trainingKeys.effortHistory(distanceM()), subject),
    () => {
      // With today 2026-12-24 this is 2016-12-24; the shift by one day then starts the range on
      // 2016-12-25.
      const sameDay = `${Number(today.value.slice(0, 4)) - YEARS}${today.value.slice(4)}`
      const days = { dateFrom: shiftDateKey(sameDay, 1), dateTo: today.value }
      return requestsFor(subject).effortHistory(distanceM(), days)
    },
  )
}
