import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import { defaultQuickRun } from '../run/quick-run'
import { trainTaskToQuickRun } from '../run/quick-run-reading'
import { quickRunToTrainTask } from '../run/quick-run-task'
import { isSameTrainTask } from '../run/task-nodes'
import { strengthToTrainTask, trainTaskToStrength } from '../strength/conversion'
import {
  newPrescribedExercise,
  type ChosenExercise,
  type StrengthPrescription,
} from '@/training/strength/prescription'
import { nameFollowing } from '@/training/session/reps'
import { normalizedTask } from '../tree/stored-tree'
import {
  hasPlannedWeights,
  needsAmount,
  withoutForeignTargets,
  withoutWeights,
  type PlanForm,
} from './plan-form'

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

/** The workout as one sport has it: in the sport's quick editor, or as the tree that it is */
interface SportWorkout {
  isQuick: boolean
  tree: TrainTaskNode | null
}

const QUICK_SPORTS = ['RUN', 'STRENGTH']

/**
 * The workout of the session that is edited. Each sport keeps its own, so that trying another one loses nothing: it
 * begins with what was there, without its paces, and whoever comes back finds everything as he left it.
 */
export function useEditedWorkout(form: PlanForm, { stored, isNew, isOwn, exercises }: Session) {
  const run = ref(defaultQuickRun())
  const strength = ref<StrengthPrescription>({
    exercises: exercises.map((chosen) => ({ ...newPrescribedExercise(), ...chosen })),
  })
  const sports = shallowRef<Record<string, SportWorkout>>({})
  const own = computed(
    () =>
      sports.value[form.activityType] ?? { isQuick: QUICK_SPORTS.includes(form.activityType), tree: null },
  )
  const change = (changes: Partial<SportWorkout>) => {
    sports.value = { ...sports.value, [form.activityType]: { ...own.value, ...changes } }
  }
  const tree = computed({ get: () => own.value.tree, set: (task) => change({ tree: task }) })

  /** Answers whether the sport's quick editor can hold the tree without losing anything of it. */
  function takeIntoQuickEditor(task = tree.value): boolean {
    const [quickRun, prescription] = [
      form.activityType === 'RUN' ? trainTaskToQuickRun(task) : null,
      form.activityType === 'STRENGTH' ? trainTaskToStrength(task) : null,
    ]
    if (quickRun) run.value = quickRun
    if (prescription) strength.value = prescription
    const isQuick = Boolean(quickRun ?? prescription)
    change({ isQuick })
    return isQuick
  }
  if (!isNew) {
    change({ isQuick: false, tree: normalizedTask(stored) })
    if (stored && isOwn.value) takeIntoQuickEditor(stored)
  }

  /** Which editor shows it */
  const editor = computed<'run' | 'strength' | 'tree'>(() => {
    if (!own.value.isQuick) return 'tree'
    return form.activityType === 'STRENGTH' ? 'strength' : 'run'
  })
  const quickResult = computed(() => {
    if (editor.value === 'tree') return null
    return editor.value === 'run' ? quickRunToTrainTask(run.value) : strengthToTrainTask(strength.value)
  })
  const task = computed(() => {
    if (editor.value === 'tree') return tree.value
    const made = quickResult.value?.task ?? null
    // What nobody changed goes back as it came, whoever wrote it.
    return stored && made && isSameTrainTask(normalizedTask(made), normalizedTask(stored)) ? stored : made
  })
  /** Nobody has said yet how much is run. */
  const lacksAmount = computed(() => task.value !== stored && needsAmount(task.value, form.activityType))
  const hasWeights = computed(() => hasPlannedWeights(task.value) || hasPlannedWeights(stored))
  const isPrescription = computed(() => editor.value === 'strength' && isOwn.value)

  /** A name follows its workout until somebody writes another: the suggested one whole, any other as far as it tells. */
  let named = { name: form.name, task: stored, suggested: quickResult.value?.suggestedName, last: form.name }
  watch([task, () => quickResult.value?.suggestedName], ([now, suggested]) => {
    if (isNew || !now || lacksAmount.value || form.name !== named.last) return
    const isSuggested = named.name !== '' && named.name === named.suggested
    form.name = isSuggested ? (suggested ?? form.name) : nameFollowing(named.name, named.task, now)
    named.last = form.name
  })

  // ---- Another sport ----

  /** What another sport begins with; null where it begins anew. Exercises are nothing to run, nor the other way round. */
  function takenAlong(activityType: string, current = task.value): TrainTaskNode | null {
    const changesKind = [form.activityType, activityType].includes('STRENGTH') && activityType !== 'OTHER'
    return sports.value[activityType] || changesKind || lacksAmount.value ? null : current
  }
  function changeSport(activityType: string, current = task.value) {
    const taken = takenAlong(activityType, current)
    change(editor.value === 'tree' ? { tree: current } : {})
    form.activityType = activityType
    if (!taken) return
    change({ isQuick: false, tree: normalizedTask(withoutForeignTargets(taken, activityType)) })
    takeIntoQuickEditor()
  }

  return {
    run,
    strength,
    tree,
    editor,
    quickResult,
    task,
    lacksAmount,
    hasWeights,
    /** Planned weights are edited in one's own strength session, and nowhere else. */
    isLocked: computed(() => hasWeights.value && !isPrescription.value),
    isPrescription,
    /** They may be planned for days to come alone, and stand in the way when the session moves into the past. */
    dropWeights() {
      strength.value = {
        exercises: strength.value.exercises.map((exercise) => ({ ...exercise, targetWeightKg: null })),
      }
      change({ tree: tree.value && withoutWeights(tree.value) })
    },
    takenAlong,
    changeSport,
    showTree() {
      change({ isQuick: false, ...(!isNew && { tree: normalizedTask(task.value) }) })
    },
    /** As it was left at another time */
    show: change,
    /** Of another session */
    take(other: TrainTaskNode) {
      named = { name: form.name, task: other, suggested: undefined, last: form.name }
      change({ isQuick: false, tree: normalizedTask(other) })
      if (isOwn.value && form.activityType === 'STRENGTH') takeIntoQuickEditor()
    },
    showQuickEditor() {
      if (!isNew || form.activityType === 'RUN') return takeIntoQuickEditor()
      change({ isQuick: true })
      return true
    },
  }
}

export type EditedWorkout = ReturnType<typeof useEditedWorkout>
