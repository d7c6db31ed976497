import { computed, type ComputedRef } from 'vue'
import { useToday } from '@/lib/account/clock'
import { sumOf } from '@/lib/checks'
import { runnerId } from '@/lib/session'
import type { DateKey, WeekRange } from '@/lib/time'
import { openDayBook, unknownDay, type CalendarDay } from '@/training/days/day-book'
import { isDone } from '@/training/days/sessions'
import { useTraining } from '@/training/reading'

/** What the journal holds of each day of a plan */
export function useJournal(range: () => WeekRange | null): ComputedRef<(date: DateKey) => CalendarDay> {
  const today = useToday()
  const { training } = useTraining(range)
  return computed(() => {
    const book =
      training.value && openDayBook(training.value, today.value, { id: runnerId.value, joined: '' })
    return (date) => book?.day(date) ?? unknownDay(date, today.value)
  })
}

/** What was run that day; a ride is no part of a plan's kilometres. */
export const runKmOf = ({ sessions }: CalendarDay): number =>
  sumOf(
    sessions
      .filter(isDone)
      .filter(({ isRun }) => isRun)
      .map(({ km }) => km),
  )
