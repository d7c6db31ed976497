import { computed } from 'vue'
import type { TrainResult } from '@/lib/api/records'
import { shiftDateKey } from '@/lib/time'
import { personalTrainSetIdOf } from '@/training/entries/plan-match'
import { useTraining } from '@/training/reading'

/** A run may stand for a session of so many days before or after. */
const MOST_DAYS_APART = 2

/** The planned session that an activity carried out, as long as it has a workout. */
export function usePlannedSession(record: () => TrainResult) {
  const id = computed(() => personalTrainSetIdOf(record()))
  const { training, isLoading, error, refetch } = useTraining(() => {
    const day = record().date.slice(0, 10)
    if (id.value === null) return null
    return { dateFrom: shiftDateKey(day, -MOST_DAYS_APART), dateTo: shiftDateKey(day, MOST_DAYS_APART) }
  })
  const session = computed(() => {
    const found = training.value?.soloTrainSets.find((planned) => planned.id === id.value)
    return found?.details?.trainTask ? found : null
  })
  return { session, isLoading, error, refetch }
}
