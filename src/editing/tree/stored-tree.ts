/*
 * Turns a stored workout into the tree that the editor works on, and back again. Reading copies
 * the input once and then descends, giving each node a fresh id and each step one list of targets,
 * whichever form its amount was stored in. Writing takes the ids out and tidies names and empty
 * fields. Unknown fields travel along in the rest of the spread node. `normalizedTask` runs both
 * ways in a row.
 */
import { type TrainTaskNode } from '@/lib/api/records'
import { isRecord, trimmedTextOrNull } from '@/lib/checks'
import { detachedCopy } from '@/lib/requests/http'
import { childrenOf, isGroupNode } from '@/training/workout/tree'
import { primaryTarget } from '@/training/workout/targets'
import { newNodeId, type EditorNode, type TaskGroup, type TaskStep, type TrainingTargetEntry } from './nodes'
import { readTargetEntry, targetFieldsOf } from './targets'
import { amountValue, freeTarget, intensityValue, isAmountType, isIntensityType, noIntensity } from './values'

/** Converts between the stored tree and the edited one, and keeps fields that this client doesn't know. */

/** An object with a `$ref` is a reference, not a node. */
export const isStoredNode = (value: unknown): value is TrainTaskNode => isRecord(value) && !('$ref' in value)

const isStoredGroup = (node: TrainTaskNode) => isGroupNode(node) || node.kind === 'GROUP'

// ---- Reading ----

export const readTree = (stored: TrainTaskNode): EditorNode => readNode(detachedCopy(stored))

const readNode = (stored: TrainTaskNode): EditorNode =>
  isStoredGroup(stored) ? readGroup(stored) : readStep(stored)

function readGroup({ structuralRoot: _, ...stored }: TrainTaskNode): TaskGroup {
  // The stored fields come first so that the new id and the checked values replace them. A
  // `repeatance` that isn't a number counts as one round.
  return {
    ...stored,
    id: newNodeId(),
    kind: 'GROUP',
    repeatance: typeof stored.repeatance === 'number' ? stored.repeatance : 1,
    children: childrenOf(stored).filter(isStoredNode).map(readNode),
  }
}

function readStep({ children: _, ...stored }: TrainTaskNode): TaskStep {
  const trainingTargets = entriesOf(stored)
  const intensity = intensityOf(stored)
  const has = (type: string) => trainingTargets.some((entry) => entry.type === type)
  // An intensity other than the heart rate goes into the list as a pace. A step of 8 minutes with
  // zone Z4 in its intensity fields gets the entries TIME and PACE, unless its list already has a
  // pace.
  const type = intensity.intensityType === 'MAXIMUM_HEART_RATE' ? 'HEART_RATE_PERCENT' : 'PACE'
  if (intensity.intensityType !== 'NO_SET' && !has(type))
    trainingTargets.push({ type, intensityValue: intensity.intensityValue })
  // `intensity` is spread after the target fields so that the stored intensity wins over one
  // derived from the list.
  return {
    ...stored,
    id: newNodeId(),
    kind: 'SINGLE',
    ...(trainingTargets.length ? targetFieldsOf(trainingTargets) : freeTarget()),
    ...intensity,
    trainingTargets,
  }
}

function entriesOf({
  trainingTargets,
  targetType,
  targetValue,
  ...step
}: TrainTaskNode): TrainingTargetEntry[] {
  // A filled list takes precedence over the single target; an empty one counts as none.
  if (Array.isArray(trainingTargets) && trainingTargets.length) {
    return trainingTargets
      .filter((entry): entry is TrainingTargetEntry => isRecord(entry))
      .map(readTargetEntry)
  }
  const type = targetType ?? primaryTarget({ ...step, targetValue })?.targetType
  // TIME without a value gives no entry, and unless an intensity adds one, the step becomes free.
  if (!isAmountType(type) || !isRecord(targetValue)) return []
  return [{ type, targetValue: amountValue(type, targetValue) }]
}

function intensityOf({ intensityType, intensityValue: value }: TrainTaskNode) {
  const type = intensityType ?? value?.intensityType
  if (!isIntensityType(type) || !isRecord(value)) return noIntensity()
  return { intensityType: type, intensityValue: intensityValue(type, value) }
}

// ---- Writing ----

export const storedTree = (node: EditorNode): TrainTaskNode => detachedCopy(storedNode(node))

function storedNode({ id: _, structuralRoot: _root, ...node }: EditorNode): TrainTaskNode {
  const stored = {
    ...node,
    name: trimmedTextOrNull(node.name),
    description: trimmedTextOrNull(node.description),
  }
  // An empty list is truthy, so a group without children is still written as a group.
  if (node.children) {
    // NaN is written as 0, since JSON would turn it into null.
    const repeatance = Number.isFinite(node.repeatance) ? node.repeatance : 0
    return {
      ...stored,
      repeatance,
      exerciseId: node.exerciseId ?? undefined,
      children: node.children.map(storedNode),
    }
  }
  // JSON leaves out fields that are undefined, while a rest of 0 seconds passes `??` and is kept.
  const { restSeconds, trainingTargets } = node
  return {
    ...stored,
    restSeconds: restSeconds ?? undefined,
    trainingTargets: trainingTargets.length ? trainingTargets : undefined,
  }
}

/**
 * A stored workout as the editor would save it without any edits. Compare the editor's result with this, not with the
 * stored workout.
 */
export const normalizedTask = (stored: unknown): TrainTaskNode | null =>
  isStoredNode(stored) ? storedTree(readTree(stored)) : null
