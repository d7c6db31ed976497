import { computed } from 'vue'
import { useToday } from '@/lib/account/clock'
import { shiftDateKey } from '@/lib/time'
import { useTraining } from '@/training/reading'
import { streakStateOf } from './streak'

const LOOKS_BACK_DAYS = 89

/** Null until it is known: nobody is told that he hasn't trained because an answer is missing. */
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
