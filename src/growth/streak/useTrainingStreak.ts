import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { shiftDateKey } from '@/lib/time'
import { useTraining } from '@/training/reading'
import { streakStateOf } from './streak'

const LOOKS_BACK_DAYS = 89

/** Undefined until the training has been read: a missing answer doesn't mean that the runner hasn't trained. */
export function useTrainingStreak() {
  const today = useToday()
  const { training } = useTraining(() => ({
    dateFrom: shiftDateKey(today.value, -LOOKS_BACK_DAYS),
    dateTo: today.value,
  }))
  return computed(
    () =>
      training.value &&
      streakStateOf(
        training.value.trainResults.map(({ trainResult }) => trainResult.date),
        today.value,
      ),
  )
}
