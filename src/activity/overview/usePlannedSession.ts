import { computed } from 'vue'
import type { TrainResult } from '@/lib/api/records'
import { shiftDateKey } from '@/lib/time'
import { personalTrainSetIdOf, teamTrainSetIdOf } from '@/training/entries/plan-match'
import { useSubject, useTraining } from '@/training/reading'

/** A run may stand for a session of so many days before or after. */
const MOST_DAYS_APART = 2

/** The planned session that an activity carried out, as long as it has a workout; others show only their team's. */
export function usePlannedSession(record: () => TrainResult) {
  const { isOwn } = useSubject()
  const id = computed(() => (isOwn.value ? personalTrainSetIdOf : teamTrainSetIdOf)(record()))
  const { training, isLoading, error, refetch } = useTraining(() => {
    const day = record().date.slice(0, 10)
    if (id.value === null) return null
    return { dateFrom: shiftDateKey(day, -MOST_DAYS_APART), dateTo: shiftDateKey(day, MOST_DAYS_APART) }
  })
  const session = computed(() => {
    const { soloTrainSets = [], teamTrainSets = [] } = training.value ?? {}
    const found = (isOwn.value ? soloTrainSets : teamTrainSets).find((planned) => planned.id === id.value)
    return found?.details?.trainTask ? found : null
  })
  return { session, isLoading, error, refetch }
}
