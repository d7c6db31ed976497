import { computed } from 'vue'
import type { TrainResult, TrainSet } from '@/lib/api/records'
import { shiftDateKey } from '@/lib/time'
import { positiveNumberOrNull } from '@/lib/checks'
import { personalTrainSetIdOf } from '@/training/entries/plan-match'
import { useTraining } from '@/training/reading'
import { singleRepeatBlock } from '@/training/workout/sport'

/** A run may stand for a session of so many days before or after. */
const MOST_DAYS_APART = 2

/** Fastest and slowest that the reps were meant to be; null where only a zone was named. */
function repPaceOf({ details }: TrainSet): [number, number] | null {
  const { mode, from, to } = singleRepeatBlock(details?.trainTask)?.work.intensityValue ?? {}
  const [fastest, slowest] = [positiveNumberOrNull(from), positiveNumberOrNull(to)]
  return mode === 'ABSOLUTE' && fastest && slowest ? [fastest, slowest] : null
}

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
  return {
    session,
    isLoading,
    error,
    refetch,
    /** Undefined until the plan is read */
    repPace: computed(() => (isLoading.value ? undefined : session.value && repPaceOf(session.value))),
  }
}
