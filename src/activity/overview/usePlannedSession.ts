import { computed } from 'vue'
import type { TrainResultItem } from '@/lib/api/records'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import { isRaceRun } from '@/training/entries/entry-effort'
import { isPlannedRace } from '@/training/entries/plan-entries'
import { personalTrainSetIdOf, teamTrainSetIdOf } from '@/training/entries/plan-match'
import { resolveMemberVariant } from '@/training/entries/team-plans'
import { useSubject, useTraining } from '@/training/reading'

/** The planned session is looked for up to this many days before and after the activity. */
const MAX_DAYS_APART = 2
export const sessionSearchRange = (day: DateKey) => ({
  dateFrom: shiftDateKey(day, -MAX_DAYS_APART),
  dateTo: shiftDateKey(day, MAX_DAYS_APART),
})

/**
 * The planned session linked to an activity, in the version for its runner's training group. For other runners'
 * activities, only team sessions are known.
 */
export function usePlannedSession(activity: () => TrainResultItem) {
  const { isOwn } = useSubject()
  const teamPlanId = computed(() => teamTrainSetIdOf(activity().trainResult))
  const id = computed(
    () => teamPlanId.value ?? (isOwn.value ? personalTrainSetIdOf(activity().trainResult) : null),
  )
  const { training, isLoading, error, refetch } = useTraining(() => {
    if (id.value === null) return null
    return sessionSearchRange(activity().trainResult.date.slice(0, 10))
  })
  const planned = computed(() => {
    const { soloTrainSets = [], teamTrainSets = [] } = training.value ?? {}
    const sessions = teamPlanId.value ? teamTrainSets : soloTrainSets
    const found = sessions.find((session) => session.id === id.value)
    return found && resolveMemberVariant(found, activity().trainResult.userId)
  })
  return {
    /** Null until it has loaded, and if there is none or it has no workout */
    session: computed(() => (planned.value?.details?.trainTask ? planned.value : null)),
    /** Whether the activity or, for the viewer's own, its planned session is a race; undefined until that is known */
    isRace: computed(() => {
      if (isRaceRun(activityEntryFromRecord(activity()))) return true
      if (!isOwn.value) return false
      return isLoading.value ? undefined : Boolean(planned.value && isPlannedRace(planned.value))
    }),
    isLoading,
    error,
    refetch,
  }
}
