import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { useUserStore } from '@/lib/account/user'
import { runnerId } from '@/lib/session'
import { mondayOf, shiftDateKey, toDateKey, WEEK_LENGTH, type DateKey, type WeekRange } from '@/lib/time'
import { openDayBook, unknownDay } from '@/calendar/days/day-book'
import { datesFrom } from '@/records/statistics/training-weeks'
import { useTraining } from '@/training/reading'

/** The days that the first page tells of: this week, what the next one holds, and what was run before today. */
export function useWeek() {
  const today = useToday()
  const week = computed<WeekRange>(() => {
    const dateFrom = mondayOf(today.value)
    return { dateFrom, dateTo: shiftDateKey(dateFrom, WEEK_LENGTH - 1) }
  })
  const { training, error, refetch } = useTraining(() => ({
    dateFrom: shiftDateKey(week.value.dateFrom, -WEEK_LENGTH),
    dateTo: shiftDateKey(week.value.dateTo, WEEK_LENGTH),
  }))
  const joined = toDateKey(useUserStore().userInfo?.createdAt ?? '')
  const book = computed(
    () => training.value && openDayBook(training.value, today.value, { id: runnerId.value, joined }),
  )
  const weekFrom = (first: DateKey) =>
    datesFrom(first).map((date) => book.value?.day(date) ?? unknownDay(date, today.value))
  const days = computed(() => weekFrom(week.value.dateFrom))
  return {
    today,
    week,
    days,
    /** The seven before today */
    lastDays: computed(() => weekFrom(shiftDateKey(today.value, -WEEK_LENGTH))),
    training,
    error,
    refetch,
    todaysDay: computed(() => days.value.find(({ isToday }) => isToday)!),
  }
}

export type Week = ReturnType<typeof useWeek>
