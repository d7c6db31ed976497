import { computed, shallowRef, watch } from 'vue'
import { STRENGTH_LIMITS, type ChosenExercise } from '@/training/strength/prescription'
import { planExercises } from '@/editing/open'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { todayKey } from '@/lib/time'
import type { CoachMove } from '@/training/strength/coach-moves'
import { exerciseName, type ExerciseLibraryEntry } from '@/training/strength/library'

const CART_KEY = 'strength-cart'

/** The same exercise may be written with different capitals, spaces or dashes. */
export const normalizeExerciseName = (name: string) => name.toLocaleLowerCase().replaceAll(/[\s·\-—]/g, '')

/**
 * The exercises chosen for the next strength session. They stay saved for a day, or until the session is in the
 * calendar.
 */
export function useStrengthCart(onPlanned: () => unknown) {
  const exercises = shallowRef((readSaved(CART_KEY) ?? []) as readonly ChosenExercise[])
  watch(exercises, (chosen) => saveForRunner(CART_KEY, chosen), { flush: 'sync' })
  const isFull = computed(() => exercises.value.length >= STRENGTH_LIMITS.exercises.max)

  const has = ({ name, exerciseId }: ChosenExercise) =>
    exercises.value.some(
      (chosen) =>
        (exerciseId && chosen.exerciseId === exerciseId) ||
        normalizeExerciseName(chosen.name) === normalizeExerciseName(name),
    )
  function add(exercise: ChosenExercise) {
    if (!isFull.value && !has(exercise)) exercises.value = [...exercises.value, exercise]
  }
  /** When the session is saved, the gallery may already be closed, which has stopped the watcher above. */
  function finish() {
    exercises.value = []
    removeSaved(CART_KEY)
    onPlanned()
  }

  /** Opens the planner, where the runner chooses sets and repetitions and then puts the session into the calendar. */
  const compose = () =>
    exercises.value.length && planExercises({ date: todayKey(), exercises: exercises.value, onSaved: finish })

  const ofMove = ({ name, libraryIds: [exerciseId] }: CoachMove): ChosenExercise => ({
    name,
    ...(exerciseId && { exerciseId }),
  })
  return {
    exercises,
    isFull,
    hasMove: (move: CoachMove) => has(ofMove(move)),
    /** Opens the planner if the movement is in the session already. */
    addMove: (move: CoachMove) => (has(ofMove(move)) ? compose() : add(ofMove(move))),
    addExercise: (entry: ExerciseLibraryEntry) => add({ name: exerciseName(entry), exerciseId: entry.id }),
    compose,
  }
}
