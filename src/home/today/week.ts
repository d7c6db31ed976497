import { computed } from 'vue'
import { shiftDateKey, WEEK_LENGTH, type WeekRange } from '@/lib/time'
import { unknownDay } from '@/training/days/day-book'
import { useOwnDays } from '@/training/days/own-days'
import { datesFrom } from '@/training/load/training-weeks'
import { useTraining } from '@/training/reading'
import { NEWS_DAYS } from './opportunity'

/** The days that the first page tells of: this week, and what the next one holds. */
export function useWeek() {
  const { today, thisMonday, open } = useOwnDays()
  const week = computed<WeekRange>(() => ({
    dateFrom: thisMonday.value,
    dateTo: shiftDateKey(thisMonday.value, WEEK_LENGTH - 1),
  }))
  const { training, error, refetch } = useTraining(() => ({
    dateFrom: week.value.dateFrom,
    dateTo: shiftDateKey(week.value.dateTo, WEEK_LENGTH),
  }))
  /** Early in the week it lies in an older part, for which nothing else waits. */
  const { training: recent } = useTraining(() => {
    const first = shiftDateKey(today.value, -NEWS_DAYS)
    const { dateFrom } = week.value
    return { dateFrom: first < dateFrom ? first : dateFrom, dateTo: today.value }
  })

  const book = computed(() => training.value && open(training.value))
  const days = computed(() =>
    datesFrom(week.value.dateFrom).map((date) => book.value?.day(date) ?? unknownDay(date, today.value)),
  )
  return {
    today,
    week,
    days,
    training,
    /** What was run in the last days */
    recent: computed(() => recent.value?.trainResults),
    error,
    refetch,
    todaysDay: computed(() => days.value.find(({ isToday }) => isToday)!),
  }
}

export type Week = ReturnType<typeof useWeek>
