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
import { ANALYSIS_OFFER_DAYS } from './opportunity'

/** This week as home shows it. `training` also covers the next one. */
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
  /**
   * Early in the week, some of the last few days belong to the previous week. They are read separately, so that this
   * week doesn't wait for them.
   */
  const { training: recent } = useTraining(() => {
    const first = shiftDateKey(today.value, -ANALYSIS_OFFER_DAYS)
    const { dateFrom } = week.value
    return { dateFrom: first < dateFrom ? first : dateFrom, dateTo: today.value }
  })

  const calendar = computed(() => training.value && calendarOf(training.value))
  const calendarDays = computed(() =>
    datesFrom(week.value.dateFrom).map((date) => calendar.value?.day(date) ?? unknownDay(date, today.value)),
  )
  /** Proposals are only read if a day from today to Sunday has no session and isn't a rest day. */
  const hasEmptyDay = computed(() =>
    calendarDays.value.some(
      ({ isKnown, isToday, isFuture, isRest, sessions }) =>
        isKnown && (isToday || isFuture) && !isRest && !sessions.length,
    ),
  )
  const { data: proposals } = useRead(planKeys.proposals, loadProposals, { when: hasEmptyDay })
  const days = computed(() => calendarDays.value.map((day) => adjusted(day, proposals.value)))
  return {
    today,
    week,
    days,
    /** Sessions that wait for the runner's yes; only read if `hasEmptyDay` */
    proposals,
    training,
    /** Activities since Monday, or since three days ago if that is earlier */
    recent: computed(() => recent.value?.trainResults),
    error,
    refetch,
    todaysDay: computed(() => days.value.find(({ isToday }) => isToday)!),
    /** Tomorrow may belong to the next week. */
    raceTomorrow: computed(() => {
      const sessions = calendar.value?.day(shiftDateKey(today.value, 1)).sessions ?? []
      return unfinishedSessions(sessions).find(({ isRace }) => isRace) ?? null
    }),
  }
}

export type Week = ReturnType<typeof useWeek>
