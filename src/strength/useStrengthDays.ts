import { computed } from 'vue'
import { useRead } from '@/lib/requests/read'
import type { TrainSet } from '@/lib/api/records'
import { strengthConditioningApi, strengthKeys } from '@/lib/api/strength'
import { mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { useOwnDays } from '@/training/days/own-days'
import { wasBegun } from '@/training/days/sessions'
import { recordActivityDate } from '@/training/entries/activity-entries'
import { useSubject, useTraining } from '@/training/reading'
import { normalizeSportType } from '@/training/workout/sport'
import { strengthCategoryOf } from '@/training/strength/category'
import { strengthDayState, type StrengthDayState } from '@/training/strength/days'

const WEEKS_BACK = 8
export const WEEKS_AHEAD = 3
/** Logs are read as far back as planned sessions are shown. */
const RECORDED_DAYS = (WEEKS_BACK + 1) * WEEK_LENGTH

const keyOf = (date: DateKey, kind: string | null) => `${date}|${kind}`

/**
 * The strength sessions around today, of the runner whom the page is about: which were planned, and which were done
 * according to the log or the watch. Other runners' logs can't be seen.
 */
export function useStrengthDays() {
  const { today, calendarOf } = useOwnDays()
  const { isOwn } = useSubject()
  const reading = useTraining(() => {
    const monday = mondayOf(today.value)
    return {
      dateFrom: shiftDateKey(monday, -WEEKS_BACK * WEEK_LENGTH),
      dateTo: shiftDateKey(monday, (WEEKS_AHEAD + 1) * WEEK_LENGTH - 1),
    }
  })
  const logged = useRead(
    strengthKeys.records(RECORDED_DAYS),
    () => strengthConditioningApi.records(RECORDED_DAYS),
    { when: isOwn },
  )
  const records = computed(() => (isOwn.value && logged.data.value) || [])

  /** Today's and coming sessions, then the past ones; both begin with the day nearest to today. */
  const plans = computed(() => {
    const { soloTrainSets = [] } = reading.training.value ?? {}
    const all = soloTrainSets
      .filter((plan) => strengthCategoryOf(plan))
      .sort((a, b) => a.date.localeCompare(b.date) || a.id - b.id)
    const isAhead = ({ date }: TrainSet) => date >= today.value
    return [...all.filter(isAhead), ...all.filter((plan) => !isAhead(plan)).reverse()]
  })

  const watchSessions = computed(() =>
    (reading.training.value?.trainResults ?? [])
      .filter(({ trainResult }) => normalizeSportType(trainResult.activityType) === 'STRENGTH')
      .map(({ trainResult }) => ({
        id: trainResult.id,
        date: recordActivityDate(trainResult).slice(0, 10),
      })),
  )
  /** A log without a link still counts for a session of the same day and kind. */
  const loggedDays = computed(() => new Set(records.value.map(({ date, kind }) => keyOf(date, kind))))
  const calendar = computed(() => reading.training.value && calendarOf(reading.training.value))
  const sessionOf = (plan: TrainSet) =>
    calendar.value?.day(plan.date).plans.find(({ entry }) => entry.raw === plan)
  const isLogged = (plan: TrainSet) => loggedDays.value.has(keyOf(plan.date, strengthCategoryOf(plan)))
  function isDone(plan: TrainSet): boolean {
    const session = sessionOf(plan)
    return (session && wasBegun(session)) || isLogged(plan)
  }
  /**
   * A session that only the watch recorded can still be logged. Until the logs have loaded, a finished session may
   * already have one, so only unfinished sessions can be logged.
   */
  function mayLog(plan: TrainSet): boolean {
    if (plan.date > today.value || isLogged(plan)) return false
    if (!isOwn.value || !logged.data.value) return !isDone(plan)
    const activityId = sessionOf(plan)?.ran?.entry.raw.trainResult.id
    return !records.value.some(({ trainResultId }) => trainResultId === activityId)
  }
  const strengthPlanStatus = (plan: TrainSet): StrengthDayState =>
    strengthDayState(plan.date, today.value, isDone(plan))

  return { today, reading, plans, strengthPlanStatus, mayLog, logged, records, watchSessions }
}

export type StrengthDays = ReturnType<typeof useStrengthDays>
