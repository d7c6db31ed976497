/*
 * Loads the team's planned sessions once and derives this week, next week and the next session
 * from that one sorted list. The range follows today's date, so the key and the week limits move
 * on when the day changes.
 */
import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { teamScheduleApi } from '@/lib/api/team-schedule'
import { teamTrainingKey } from '@/lib/api/team-training'
import { useRead } from '@/lib/requests/read'
import { mondayOf, shiftDateKey } from '@/lib/time'
import { useTeam } from '../useTeam'
import { sortByDayAndTime } from '../week/shown-team-sessions'

const AHEAD_DAYS = 28

/** The team's sessions, from this week's Monday on */
export function useTeamSessions() {
  const { teamId } = useTeam()
  const today = useToday()
  // The end counts from today, not Monday, yet next week always fits: its Sunday is at most 13
  // days away.
  const days = computed(() => ({
    dateFrom: mondayOf(today.value),
    dateTo: shiftDateKey(today.value, AHEAD_DAYS),
  }))
  const { data, error } = useRead(
    () => teamTrainingKey(teamId.value, 'sessions', days.value.dateFrom, days.value.dateTo),
    () => teamScheduleApi.getTeamCalendarPlans(teamId.value, days.value),
  )
  // The sorting works on objects that hold a plan, hence the wrapping and unwrapping. `next`
  // relies on this order, as it takes the first match.
  const sessions = computed(
    () =>
      data.value &&
      sortByDayAndTime(data.value.teamTrainSets.map((plan) => ({ plan }))).map(({ plan }) => plan),
  )
  const nextMonday = computed(() => shiftDateKey(days.value.dateFrom, 7))
  // The start is included and the end isn't, so next Monday falls into `nextWeek` alone.
  const within = (from: string, to: string) => sessions.value?.filter(({ date }) => date >= from && date < to)
  return {
    error,
    /** Undefined until loaded */
    thisWeek: computed(() => within(days.value.dateFrom, nextMonday.value)),
    nextWeek: computed(() => within(nextMonday.value, shiftDateKey(nextMonday.value, 7))),
    /** Null if nothing is planned within `AHEAD_DAYS` */
    next: computed(() => sessions.value && (sessions.value.find(({ date }) => date >= today.value) ?? null)),
  }
}
