import { computed } from 'vue'
import { shiftDateKey, WEEK_LENGTH, type WeekRange } from '@/lib/time'
import { planKeys } from '@/lib/api/generated-plans'
import { useRead } from '@/lib/requests/read'
import { unknownDay } from '@/training/days/runner-calendar'
import { useAdjustedDays } from '@/training/days/own-days'
import { unfinishedSessions } from '@/training/days/sessions'
import { datesFrom } from '@/training/load/training-weeks'
import { loadProposals } from '@/training/plan/proposals'
import { useTraining } from '@/training/reading'
import { NEWS_DAYS } from './opportunity'

/** The days that the first page tells of: this week, and what the next one holds. */
export function useWeek() {
  const { today, thisMonday, calendarOf, adjusted } = useAdjustedDays()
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

  const book = computed(() => training.value && calendarOf(training.value))
  const written = computed(() =>
    datesFrom(week.value.dateFrom).map((date) => book.value?.day(date) ?? unknownDay(date, today.value)),
  )
  /** Where a day is open, something may wait for the runner's yes. */
  const isOpen = computed(() =>
    written.value.some(
      ({ isKnown, isToday, isFuture, isRest, sessions }) =>
        isKnown && (isToday || isFuture) && !isRest && !sessions.length,
    ),
  )
  const { data: proposals } = useRead(planKeys.proposals, loadProposals, { when: isOpen })
  const days = computed(() => written.value.map((day) => adjusted(day, proposals.value)))
  return {
    today,
    week,
    days,
    /** What waits in the calendar for the runner's yes, where there is room for it this week */
    proposals,
    training,
    /** What was run in the last days */
    recent: computed(() => recent.value?.trainResults),
    error,
    refetch,
    todaysDay: computed(() => days.value.find(({ isToday }) => isToday)!),
    /** It may lie in the next week. */
    raceTomorrow: computed(() => {
      const sessions = book.value?.day(shiftDateKey(today.value, 1)).sessions ?? []
      return unfinishedSessions(sessions).find(({ isRace }) => isRace) ?? null
    }),
  }
}

export type Week = ReturnType<typeof useWeek>
