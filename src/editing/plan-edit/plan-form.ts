import { isRecord } from '@/lib/checks'
import { isSame } from '@/lib/form'
import type { TrainSet, TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { isDateKey, type DateKey } from '@/lib/time'
import { taskDurationSeconds } from '@/training/workout/targets'
import { defaultQuickRun } from '../run/quick-run'
import { paceOfNode } from '@/training/workout/pace'
import { mainStepsOf } from '@/training/workout/strides'
import { isStrengthCategory, strengthCategoryLabel } from '@/training/workout/sport'
import { plainSessionText } from '@/training/session/display'

/** What the dialog edits of any session besides its workout; `TeamForm` has what only teams need. */
export interface PlanForm {
  date: DateKey
  activityType: string
  /** Only counts for the sport `OTHER`; empty for a general session */
  conditioningKind: string
  name: string
  description: string
}

export const newPlanForm = (date: DateKey): PlanForm => ({
  date,
  activityType: 'RUN',
  conditioningKind: '',
  name: '',
  description: '',
})

export function planFormOf({ date, details }: Pick<TrainSet, 'date' | 'details'>): PlanForm {
  const kind = details?.conditioningKind
  return {
    date: date.slice(0, 10),
    activityType: details?.activityType || 'RUN',
    conditioningKind: isStrengthCategory(kind) ? kind : '',
    name: details?.name ?? '',
    description: plainSessionText(details?.description),
  }
}

// ---- What is wrong with a workout ----

const nodesOf = (task: TrainTaskNode | null): TrainTaskNode[] =>
  task ? [task, ...(task.children ?? []).flatMap(nodesOf)] : []

const isGroup = ({ kind, children }: TrainTaskNode) => kind === 'GROUP' || Array.isArray(children)

export const hasPlannedWeights = (task: TrainTaskNode | null | undefined): boolean =>
  nodesOf(task ?? null).some((node) => !isGroup(node) && Boolean(node.targetWeightKg))

export const withoutWeights = (task: TrainTaskNode): TrainTaskNode => ({
  ...task,
  targetWeightKg: undefined,
  ...(task.children && { children: task.children.map(withoutWeights) }),
})

/** Empty if every group contains steps */
export function emptyGroupFault(task: TrainTaskNode | null): string {
  const empty = nodesOf(task).find((node) => isGroup(node) && !node.children?.length)
  return empty ? `「${empty.name?.trim() || '训练组'}」还是空的，填好每组跑什么才能保存` : ''
}

/** What is wrong with the workout itself; empty if nothing is */
export function workoutFault(task: TrainTaskNode | null): string {
  if (!task) return '训练内容还没填完整'
  /** In per cent of the maximum */
  const heartRates = nodesOf(task).flatMap(({ intensityType, intensityValue }) =>
    intensityType === 'MAXIMUM_HEART_RATE' && isRecord(intensityValue) ? [intensityValue] : [],
  )
  if (heartRates.some(({ from, to }) => Number(from) > Number(to))) return '心率上限不能低于下限'
  if (heartRates.some(({ to }) => Number(to) > 100)) return '最大心率百分比不能超过 100%'
  return emptyGroupFault(task)
}

/** A new run starts with one minute as a placeholder: the runner must still choose an amount. */
export const needsAmount = (task: TrainTaskNode | null, activityType: string): boolean =>
  activityType === 'RUN' &&
  task !== null &&
  !isGroup(task) &&
  taskDurationSeconds(task) === defaultQuickRun().durationMinutes * 60

// ---- Another sport ----

const SPORT_OF_INTENSITY: Record<string, string> = {
  RUNNING_PACE: 'RUN',
  CYCLING_POWER: 'RIDE',
  SWIMMING_PACE: 'SWIM',
}

const isForeignType = (intensityType: unknown, activityType: string): boolean => {
  const sport = SPORT_OF_INTENSITY[String(intensityType)]
  return sport !== undefined && sport !== activityType
}

/** Steps from the tree editor also have their intensity in the list of targets. */
const ownTargets = ({ trainingTargets }: TrainTaskNode, activityType: string) =>
  trainingTargets?.filter(
    ({ intensityValue }) =>
      !isRecord(intensityValue) || !isForeignType(intensityValue.intensityType, activityType),
  )

const isForeign = (node: TrainTaskNode, activityType: string): boolean =>
  isForeignType(node.intensityType, activityType) ||
  ownTargets(node, activityType)?.length !== node.trainingTargets?.length

export const hasForeignTargets = (task: TrainTaskNode | null, activityType: string): boolean =>
  nodesOf(task).some((node) => isForeign(node, activityType))

/** The same workout without the paces and powers of another sport */
export const withoutForeignTargets = (task: TrainTaskNode, activityType: string): TrainTaskNode => ({
  ...task,
  ...(isForeign(task, activityType) && {
    intensityType: 'NO_SET',
    intensityValue: null,
    trainingTargets: ownTargets(task, activityType),
  }),
  ...(task.children && {
    children: task.children.map((child) => withoutForeignTargets(child, activityType)),
  }),
})

// ---- What is said about the workout ----

/** What is said about a workout doesn't fit another one. The session still belongs to the coach's plan. */
const withoutNotes = ({ planCoach }: TrainSetDetails): TrainSetDetails => ({
  category: null,
  purpose: null,
  paceRange: null,
  planAuxiliary: null,
  planKeySession: null,
  planCoach: planCoach && {},
})

/** In a fixed order, so that two lists can be compared */
const differentOnes = (all: unknown[]) => [...new Set(all.map((one) => JSON.stringify(one)))].sort()

const effortsOf = (task: TrainTaskNode) => {
  const steps = nodesOf(task).filter((node) => !isGroup(node))
  return differentOnes(steps.map((step) => [paceOfNode(step), step.intensityValue?.zone]))
}

/** Steady or in repeats, and in which zones. Warm-up, cool-down and strides don't make it another kind of workout. */
const kindOfWorkout = (task: TrainTaskNode) =>
  differentOnes(
    mainStepsOf(task).map(({ node, zone, isRepeated }) => [
      isRepeated,
      node.intensityValue?.zone ?? zone ?? paceOfNode(node),
    ]),
  )

/**
 * Clears what was written for the old workout: everything if the sport has changed, the pace text if any effort has, and
 * category and purpose if it has become another kind of workout.
 */
export function clearOutdatedNotes(
  before: TrainSetDetails | null | undefined,
  activityType: string | null | undefined,
  task: TrainTaskNode | null,
): TrainSetDetails {
  if (!before) return {}
  if ((activityType || 'RUN') !== (before.activityType || 'RUN')) return withoutNotes(before)
  const { trainTask: old, paceRange, category, purpose } = before
  if (!old || !task) return {}
  return {
    ...(paceRange && !isSame(effortsOf(old), effortsOf(task)) && { paceRange: null }),
    ...((category || purpose) &&
      !isSame(kindOfWorkout(old), kindOfWorkout(task)) && { category: null, purpose: null }),
  }
}

// ---- What is sent ----

interface EditedPlan {
  form: PlanForm
  task: TrainTaskNode | null
  /** From the quick editors, for a session that the runner didn't name */
  suggestedName?: string
  slot?: string
  /** The shared session that this one was taken over from */
  template?: TrainSetDetails
  /** `task` isn't the stored workout with changes, but another one. */
  isReplaced?: boolean
}

const kindOf = ({ activityType, conditioningKind }: PlanForm) =>
  activityType === 'OTHER' && conditioningKind ? conditioningKind : null

/** Fields that the form doesn't have, copied from the shared session unless the sport was changed */
function besideForm(template: TrainSetDetails, activityType: string, task: TrainTaskNode | null) {
  if ((template.activityType || 'RUN') !== activityType) return {}
  const { slot, purpose, category, planAuxiliary, paceRange } = template
  return {
    slot,
    purpose,
    category,
    planAuxiliary,
    paceRange,
    ...clearOutdatedNotes(template, activityType, task),
  }
}

export function newTrainSet(
  { form, task, suggestedName, slot, template }: EditedPlan,
  ownerId: number,
): Partial<TrainSet> {
  const conditioningKind = kindOf(form)
  return {
    ownerId,
    ordinal: null,
    order: null,
    date: form.date,
    details: {
      ...(template && besideForm(template, form.activityType, task)),
      setType: 'SINGLE',
      activityType: form.activityType,
      conditioningKind,
      name:
        form.name.trim() || suggestedName || (conditioningKind && strengthCategoryLabel(conditioningKind)),
      description: form.description.trim() || null,
      ...(slot && { slot }),
      trainTask: task,
    },
    correspondingTrainResultId: null,
  }
}

/** Fields that the form doesn't know stay as they were, except for the source and notes on an earlier workout. */
export function changedTrainSet(
  plan: TrainSet,
  { form, task, isReplaced }: EditedPlan,
  isPrescription: boolean,
): TrainSet {
  return {
    ...plan,
    ordinal: plan.ordinal ?? null,
    order: plan.order ?? plan.ordinal ?? null,
    date: form.date,
    details: {
      setType: 'SINGLE',
      ...plan.details,
      source: null,
      activityType: form.activityType,
      conditioningKind: kindOf(form),
      name: form.name.trim() || null,
      description: form.description.trim() || null,
      trainTask: task,
      ...clearOutdatedNotes(plan.details, form.activityType, task),
      ...(isReplaced && withoutNotes(plan.details ?? {})),
    },
    correspondingTrainResultId: plan.correspondingTrainResultId ?? null,
    ...(isPrescription && { strengthPrescriptionVersion: 1 }),
  }
}

export const isBackfill = (date: DateKey, today: DateKey) => isDateKey(date) && date < today
