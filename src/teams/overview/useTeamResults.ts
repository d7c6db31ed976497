import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { teamTrainingApi, teamTrainingKey } from '@/lib/api/team-training'
import { useRead } from '@/lib/requests/read'
import { shiftDateKey, type DateKey, type WeekRange } from '@/lib/time'
import { useTeam } from '../useTeam'
import { teamTotals } from './ranking'

export const lastDays = (today: DateKey, count: number): WeekRange => ({
  dateFrom: shiftDateKey(today, 1 - count),
  dateTo: today,
})

/** Members may finish an activity while the page is open. */
const NEWS_MS = 5 * 60_000

/**
 * What the members have done on the given days. Pass the result on to other components, because each call calculates
 * its own totals.
 */
export function useTeamResults(days: () => WeekRange) {
  const { teamId } = useTeam()
  const { data, error, refetch } = useRead(
    () => teamTrainingKey(teamId.value, days().dateFrom, days().dateTo),
    () => teamTrainingApi.getTeamSchedule(teamId.value, days()),
    { every: NEWS_MS },
  )
  const results = computed(() => data.value?.trainResults)
  return {
    /** Undefined until loaded */
    results,
    /** What the team planned for these days */
    sessions: computed(() => data.value?.teamTrainSets ?? []),
    totals: computed(() => results.value && teamTotals(results.value)),
    error,
    refetch: () => void refetch(),
  }
}
export type TeamResults = ReturnType<typeof useTeamResults>

/** What the members have done in the last seven days */
export function useTeamResultsOfSevenDays() {
  const today = useToday()
  return useTeamResults(() => lastDays(today.value, 7))
}
