import { computed, ref } from 'vue'
import {
  isSetEmpty,
  newStrengthExerciseDraft,
  nextSet,
  type StrengthExerciseDraft,
  type StrengthLogDraft,
} from './draft'
import { setFieldColumns, type PlannedSet } from '@/training/strength/sets'

/** The current exercise and its current set. Only these can be edited. */
export function useCurrentSet(draft: StrengthLogDraft) {
  const chosen = ref<{ exercise?: number; set?: number }>({})
  /** Until the runner chooses one, it is the last exercise with any values, or else the first. */
  const exercise = computed(
    () =>
      draft.exercises.find(({ id }) => id === chosen.value.exercise) ??
      draft.exercises.filter(({ sets }) => !sets.every(isSetEmpty)).at(-1) ??
      draft.exercises[0]!,
  )
  const set = computed(
    () => exercise.value.sets.find(({ id }) => id === chosen.value.set) ?? exercise.value.sets.at(-1)!,
  )
  const next = computed(() => draft.exercises[draft.exercises.indexOf(exercise.value) + 1])

  const take = ({ id }: StrengthExerciseDraft, setId?: number) => {
    chosen.value = { exercise: id, set: setId }
  }
  return {
    exercise,
    set,
    next,
    take,
    /** Fills empty main values of the current set with the expected ones, then adds a set and makes it current. */
    addSet(expected: PlannedSet) {
      for (const field of setFieldColumns(exercise.value.mode, draft.kind))
        set.value[field] ??= expected[field] ?? null
      const added = nextSet(exercise.value.sets.at(-1)!)
      exercise.value.sets.push(added)
      take(exercise.value, added.id)
    },
    removeSet() {
      exercise.value.sets = exercise.value.sets.filter((other) => other !== set.value)
    },
    addExercise() {
      const added = newStrengthExerciseDraft()
      draft.exercises.push(added)
      take(added)
    },
    removeExercise() {
      const removed = exercise.value
      take(next.value ?? draft.exercises.at(-2)!)
      draft.exercises = draft.exercises.filter((other) => other !== removed)
    },
  }
}
