import { sumOf } from '@/lib/checks'
import type { CalendarDay } from '@/training/days/day-book'
import { isDone } from '@/training/days/sessions'

/** What was run that day; a ride is no part of a plan's kilometres. */
export const runKmOf = ({ sessions }: CalendarDay): number =>
  sumOf(
    sessions
      .filter(isDone)
      .filter(({ isRun }) => isRun)
      .map(({ km }) => km),
  )
