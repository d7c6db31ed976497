import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { TrainSet } from '@/lib/api/records'
import { teamPlansKey, teamScheduleApi } from '@/lib/api/team-schedule'
import { useRead } from '@/lib/requests/read'

/** Whether anybody has run a team's session; undefined while that isn't known. Nobody has run what is still to come. */
export function useHasBeenRun(session: () => TrainSet | null | undefined) {
  const today = useToday()
  const day = computed(() => session()?.date.slice(0, 10) ?? '')
  const mayHave = computed(() => day.value !== '' && day.value <= today.value)
  const { data } = useRead(
    () => teamPlansKey(session()?.teamId ?? 0, day.value, day.value),
    () =>
      teamScheduleApi.getTeamCalendarPlans(session()!.teamId!, { dateFrom: day.value, dateTo: day.value }),
    { when: mayHave },
  )
  return computed(() => {
    if (!mayHave.value) return false
    const stored = data.value?.teamTrainSets.find(({ id }) => id === session()?.id)
    return data.value && Boolean(stored?.memberProgress?.length)
  })
}
