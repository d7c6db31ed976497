/*
 * Turns a list of strength exercises into a workout tree and back. The tree has one group per
 * exercise, repeated once per set, and in it a single step that carries the target, rest and
 * weight. Reading is checked by writing: the exercises found are converted again, and the result
 * must equal the tree that was read. Both directions therefore have to change together, since a
 * field that only one of them knows makes stored workouts unreadable here.
 */
import { type TrainTaskNode } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { parseDurationSeconds } from '@/lib/durations'
import { childrenOf, isGroupNode } from '@/training/workout/tree'
import { trainTaskShape } from '@/training/workout/targets'
import { isSameTrainTask, timeTarget, withoutRepeatedTargets, zoneIntensity } from '../run/task-nodes'
import {
  isWithinLimits,
  newPrescribedExercise,
  validatePrescribedExercise,
  type PrescribedExercise,
  type StrengthPrescription,
} from '@/training/strength/prescription'

/** Converts between the quick editor's exercises and the stored workout tree. */

export interface StrengthConversion {
  task: TrainTaskNode
  /**
   * 力量 · 深蹲等 2 个动作, or just the name if there is one exercise
   */
  suggestedName: string
  /** 2 个动作 · 共 6 组 */
  summary: string
}

// ---- To the tree ----

/** A group that repeats its only step, the set */
function exerciseNode(exercise: PrescribedExercise): TrainTaskNode {
  const { exerciseId, sets, mode, reps, holdSeconds, targetWeightKg } = exercise
  const name = exercise.name.trim()
  const restSeconds = Math.round(exercise.restSeconds)
  // A rest that rounds to 0 and a weight of null leave their fields out, and reading turns the
  // gaps back into 0 and null. A weight of 0 is written, so it stays distinct from none.
  const set: TrainTaskNode = {
    kind: 'SINGLE',
    name,
    description: null,
    ...(mode === 'REPS'
      ? { targetType: mode, targetValue: { targetType: mode, value: reps } }
      : timeTarget(holdSeconds)),
    ...zoneIntensity(null),
    ...(restSeconds > 0 && { restSeconds }),
    ...(targetWeightKg !== null && { targetWeightKg }),
  }
  return {
    kind: 'GROUP',
    name,
    description: null,
    repeatance: sets,
    ...(exerciseId && { exerciseId }),
    children: [set],
  }
}

/** Null if an exercise is invalid, or there are none or too many */
export function strengthToTrainTask({ exercises }: StrengthPrescription): StrengthConversion | null {
  // The check returns a message for a fault and null otherwise, so `some` stops at the first
  // invalid exercise.
  if (!isWithinLimits(exercises.length, 'exercises') || exercises.some(validatePrescribedExercise))
    return null
  const task: TrainTaskNode = {
    kind: 'GROUP',
    name: '力量训练',
    description: null,
    repeatance: 1,
    children: exercises.map(exerciseNode),
  }
  const first = exercises[0]!.name.trim()
  return {
    task,
    suggestedName: `力量 · ${first}${exercises.length > 1 ? `等 ${exercises.length} 个动作` : ''}`,
    summary: trainTaskShape(task, { activityType: 'STRENGTH' }).headline ?? '',
  }
}

// ---- From the tree ----

function exerciseOf(group: TrainTaskNode): PrescribedExercise | null {
  // Only the first child is read. Any others are missing when the exercises are written again, and
  // the comparison then refuses the tree.
  const [set] = childrenOf(group)
  const target = set?.targetValue
  const mode = target?.targetType
  if (!set || isGroupNode(set) || (mode !== 'REPS' && mode !== 'TIME')) return null
  const { exerciseId } = group
  // The defaults come first and fill the number of the mode that isn't used. A missing
  // `repeatance` becomes NaN here, which doesn't pass the check when the tree is written again.
  return {
    ...newPrescribedExercise(
      trimmedText(group.name),
      typeof exerciseId === 'string' ? exerciseId : undefined,
    ),
    mode,
    sets: Number(group.repeatance),
    restSeconds: set.restSeconds ?? 0,
    targetWeightKg: set.targetWeightKg ?? null,
    ...(mode === 'REPS'
      ? { reps: Number(target!.value) }
      : { holdSeconds: parseDurationSeconds(target!.duration) }),
  }
}

/** Null if there are no exercises, or if they can't hold everything that is in the tree */
export function trainTaskToStrength(task: TrainTaskNode | null | undefined): StrengthPrescription | null {
  const exercises = childrenOf(task).map(exerciseOf)
  if (!task || !exercises.every((exercise) => exercise !== null)) return null
  const prescription = { exercises }
  // Undefined for an empty or invalid list, which equals no tree, so the result is null.
  const written = strengthToTrainTask(prescription)?.task
  return isSameTrainTask(withoutRepeatedTargets(task), written) ? prescription : null
}
