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
import { updatedSessionName } from '@/training/session/reps'
import { normalizedTask } from '../tree/stored-tree'
import {
  hasPlannedWeights,
  needsAmount,
  withoutForeignTargets,
  withoutWeights,
  type PlanForm,
} from './plan-form'

/** Provides the current tree, including edits that haven't reached the model yet */
export interface TreeEditor {
  getCurrentTask(): TrainTaskNode | null
}

interface Session {
  /** The stored workout, if there is one */
  stored: TrainTaskNode | null
  isNew: boolean
  /** False for a team's session, for somebody else's, for a proposal, and for a new session on a past day */
  isOwn: Readonly<Ref<boolean>>
  /** Of a new strength session */
  exercises: readonly ChosenExercise[]
  /** The coach planned the session, so its name and description are about the stored workout. */
  isByCoach?: boolean
}

/** One sport's version of the workout: in the quick editor (`isQuick`) or as a tree */
interface SportWorkout {
  isQuick: boolean
  tree: TrainTaskNode | null
  /** It isn't the stored workout with changes, but another one. */
  isReplaced?: boolean
}

const QUICK_SPORTS = ['RUN', 'STRENGTH']

/**
 * The workout of the edited session. Each sport keeps its own version, so that trying another one loses nothing: most
 * start with the current workout, without targets that don't fit them, and going back restores the earlier version.
 */
export function useEditedWorkout(
  form: PlanForm,
  { stored, isNew, isOwn, exercises, isByCoach = false }: Session,
) {
  const { description } = form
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
  const tree = computed({
    get: () => own.value.tree,
    set: (task) => (task ? change({ tree: task }) : startOver()),
  })

  /** Loads the tree into the sport's quick editor if that can show all of it. Returns whether it can. */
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
    // A quick editor sends an unchanged workout back exactly as it was stored, whichever client stored it.
    return stored && made && isSameTrainTask(normalizedTask(made), normalizedTask(stored)) ? stored : made
  })
  /** The runner hasn't chosen yet how much to run. */
  const lacksAmount = computed(() => task.value !== stored && needsAmount(task.value, form.activityType))
  const hasWeights = computed(() => hasPlannedWeights(task.value) || hasPlannedWeights(stored))
  const isPrescription = computed(() => editor.value === 'strength' && isOwn.value)

  /**
   * The name of a stored session follows the workout until the runner types another name: a suggested name is replaced,
   * in any other only the amounts are updated.
   */
  let named = {
    name: form.name,
    task: stored,
    isSuggested: form.name !== '' && form.name === quickResult.value?.suggestedName,
    last: form.name,
  }
  watch([task, () => quickResult.value?.suggestedName], ([now, suggested]) => {
    if (isNew || !now || lacksAmount.value || form.name !== named.last) return
    form.name = named.isSuggested ? (suggested ?? form.name) : updatedSessionName(named.name, named.task, now)
    named.last = form.name
  })

  /** Empties the workout. What was set in the quick editor of a new session stays. */
  function startOver() {
    change({ tree: null, isReplaced: true })
    if (isNew) return
    if (form.activityType === 'RUN') run.value = defaultQuickRun()
    if (form.activityType === 'STRENGTH') strength.value = { exercises: [] }
    if (!isByCoach) return
    if (form.description === description) form.description = ''
    if (form.name === named.last) form.name = ''
    named = { name: '', task: null, isSuggested: true, last: '' }
  }

  // ---- Another sport ----

  /**
   * What another sport starts with; null if it has its own version or starts empty. Nothing is carried over to strength
   * training, and from there only to the sport `OTHER`.
   */
  function carriedOver(activityType: string, current = task.value): TrainTaskNode | null {
    const changesKind = [form.activityType, activityType].includes('STRENGTH') && activityType !== 'OTHER'
    return sports.value[activityType] || changesKind || lacksAmount.value ? null : current
  }
  function changeSport(activityType: string, current = task.value) {
    const taken = carriedOver(activityType, current)
    const { isReplaced } = own.value
    change(editor.value === 'tree' ? { tree: current } : {})
    form.activityType = activityType
    if (!taken) return
    change({ isQuick: false, tree: normalizedTask(withoutForeignTargets(taken, activityType)), isReplaced })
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
    /** Planned weights can only be edited in the quick editor for strength training, and only if `isOwn`. */
    isLocked: computed(() => hasWeights.value && !isPrescription.value),
    isPrescription,
    /** Removes planned weights that keep a new session from being saved, for example on a past day */
    dropWeights() {
      strength.value = {
        exercises: strength.value.exercises.map((exercise) => ({ ...exercise, targetWeightKg: null })),
      }
      change({ tree: tree.value && withoutWeights(tree.value) })
    },
    isReplaced: computed(() => own.value.isReplaced === true),
    carriedOver,
    changeSport,
    showTree() {
      change({ isQuick: false, ...(!isNew && { tree: normalizedTask(task.value) }) })
    },
    /** Restores the editor from a draft */
    show: change,
    /** Replaces the workout with that of another session */
    take(other: TrainTaskNode) {
      const wasQuick = own.value.isQuick
      named = { name: form.name, task: other, isSuggested: false, last: form.name }
      change({ isQuick: false, tree: normalizedTask(other), isReplaced: true })
      if ((isOwn.value || wasQuick) && form.activityType === 'STRENGTH') takeIntoQuickEditor()
    },
    showQuickEditor() {
      if (tree.value && (!isNew || form.activityType === 'RUN')) return takeIntoQuickEditor()
      change({ isQuick: true })
      return true
    },
  }
}

export type EditedWorkout = ReturnType<typeof useEditedWorkout>
