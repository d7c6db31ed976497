import { computed, shallowRef, watch } from 'vue'
import { STRENGTH_LIMITS, type ChosenExercise } from '@/training/strength/prescription'
import { planExercises } from '@/editing/open'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { todayKey } from '@/lib/time'
import type { CoachMove } from '@/training/strength/coach-moves'
import { exerciseName, type ExerciseLibraryEntry } from '@/training/strength/library'

const CART_KEY = 'strength-cart'

/** Names of the same exercise may differ in case, spaces and dashes. */
export const normalizeExerciseName = (name: string) => name.toLocaleLowerCase().replaceAll(/[\s·\-—]/g, '')

/**
 * The exercises chosen for the next strength session. They are saved for a day, unless the session is in the calendar
 * before.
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
  /** The gallery may be closed by then, so the watcher above can't be relied on. */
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
    /** If the movement is in the session already, opens the planner. */
    addMove: (move: CoachMove) => (has(ofMove(move)) ? compose() : add(ofMove(move))),
    addExercise: (entry: ExerciseLibraryEntry) => add({ name: exerciseName(entry), exerciseId: entry.id }),
    compose,
  }
}
