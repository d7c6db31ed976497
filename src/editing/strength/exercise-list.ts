import { computed, type Ref } from 'vue'
import {
  newPrescribedExercise,
  STRENGTH_LIMITS,
  type PrescribedExercise,
  type StrengthPrescription,
} from '@/training/strength/prescription'

/** The exercises of a session and what can be done with them; each change makes a new prescription. */
export function useExerciseList(prescription: Ref<StrengthPrescription>) {
  const exercises = computed(() => prescription.value.exercises)
  const isFull = computed(() => exercises.value.length >= STRENGTH_LIMITS.exercises.max)
  const replaceAll = (list: PrescribedExercise[]) => {
    prescription.value = { ...prescription.value, exercises: list }
  }

  function change(id: string, changes: Partial<PrescribedExercise>) {
    replaceAll(
      exercises.value.map((exercise) => (exercise.id === id ? { ...exercise, ...changes } : exercise)),
    )
  }
  /** Null if the session is full */
  function add(name?: string, exerciseId?: string): PrescribedExercise | null {
    if (isFull.value) return null
    const exercise = newPrescribedExercise(name, exerciseId)
    replaceAll([...exercises.value, exercise])
    return exercise
  }
  const remove = (id: string) => replaceAll(exercises.value.filter((exercise) => exercise.id !== id))

  return { exercises, isFull, change, add, remove }
}
