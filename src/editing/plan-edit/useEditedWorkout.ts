import { computed, ref, shallowRef, type Ref } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import { defaultQuickRun } from '../run/quick-run'
import { quickRunToTrainTask } from '../run/quick-run-task'
import { strengthToTrainTask, trainTaskToStrength } from '../strength/conversion'
import {
  defaultStrengthPrescription,
  newPrescribedExercise,
  type ChosenExercise,
  type StrengthPrescription,
} from '../strength/prescription'
import { normalizedTask } from '../tree/stored-tree'
import { hasPlannedWeights, type PlanForm } from './plan-form'

/** What offers the latest state of the tree, whatever is still on its way to the model */
export interface TreeEditor {
  getCurrentTask(): TrainTaskNode | null
}

interface Session {
  /** As it was stored; null for a new one */
  stored: TrainTaskNode | null
  isNew: boolean
  /** Neither somebody else's nor one of the past */
  isOwn: Readonly<Ref<boolean>>
  /** Of a new strength session */
  exercises: readonly ChosenExercise[]
}

/** The workout of the session that is edited: in one of the quick editors, or as the tree that it is. */
export function useEditedWorkout(form: PlanForm, { stored, isNew, isOwn, exercises }: Session) {
  const run = ref(defaultQuickRun())
  const chosen = exercises.map(({ name, exerciseId }) => newPrescribedExercise(name, exerciseId))
  const strength = ref<StrengthPrescription>(isNew ? { exercises: chosen } : defaultStrengthPrescription())
  const tree = shallowRef(normalizedTask(stored))
  const isQuick = ref(isNew)

  /** Answers whether the quick editor can hold the tree without losing anything of it. */
  function takeIntoQuickEditor(): boolean {
    const prescription = form.activityType === 'STRENGTH' ? trainTaskToStrength(tree.value) : null
    if (prescription) strength.value = prescription
    isQuick.value = prescription !== null
    return isQuick.value
  }
  if (!isNew && isOwn.value) takeIntoQuickEditor()

  /** Which editor shows it */
  const editor = computed<'run' | 'strength' | 'tree'>(() => {
    if (!isQuick.value) return 'tree'
    if (form.activityType === 'STRENGTH' && (isNew || isOwn.value)) return 'strength'
    return form.activityType === 'RUN' && isNew ? 'run' : 'tree'
  })
  const quickResult = computed(() => {
    if (editor.value === 'tree') return null
    return editor.value === 'run' ? quickRunToTrainTask(run.value) : strengthToTrainTask(strength.value)
  })
  const task = computed(() => (editor.value === 'tree' ? tree.value : (quickResult.value?.task ?? null)))
  const hasWeights = computed(() => hasPlannedWeights(task.value) || hasPlannedWeights(stored))
  const isPrescription = computed(() => editor.value === 'strength' && isOwn.value)

  return {
    run,
    strength,
    tree,
    editor,
    quickResult,
    task,
    hasWeights,
    /** Planned weights are edited in one's own strength session, and nowhere else. */
    isLocked: computed(() => hasWeights.value && !isPrescription.value),
    isPrescription,
    takeIntoQuickEditor,
    showTree(task = isNew ? tree.value : normalizedTask(quickResult.value?.task)) {
      tree.value = task
      isQuick.value = false
    },
    /** Of another session */
    take(stored: TrainTaskNode) {
      tree.value = normalizedTask(stored)
      isQuick.value = false
      if (isOwn.value) takeIntoQuickEditor()
    },
    showQuickEditor: () => (isNew ? (isQuick.value = true) : takeIntoQuickEditor()),
  }
}

export type EditedWorkout = ReturnType<typeof useEditedWorkout>
