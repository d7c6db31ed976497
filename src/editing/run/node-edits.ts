import type { IntensityZone, TaskTrainingTarget, TrainTaskNode } from '@/lib/api/records'
import type { PaceRange } from '@/training/inputs/pace-range'
import { paceOfNode } from '@/training/workout/pace'
import { childrenOf } from '@/training/workout/tree'
import { zoneFromRunningName } from '@/training/workout/zone-names'
import { primaryTarget, taskDistanceKm, taskDurationSeconds } from '@/training/workout/targets'
import { MAX_WORKS, reorderWorks, type Recovery, type RunTarget } from './quick-run'
import {
  absolutePaceIntensity,
  distanceTarget,
  group,
  isRecoveryLeaf,
  runningZoneName,
  step,
  timeTarget,
  zoneIntensity,
  zoneOfNode,
  type StepIntensity,
} from './task-nodes'

/** Edits for a step or a loop of a run. None changes the node that it is given. Fields that aren't edited stay. */

type Nodes = readonly TrainTaskNode[]

// ---- What a step is ----

/** Null if the step's target is neither a time nor a distance */
export function targetKindOf(node: TrainTaskNode): RunTarget | null {
  const type = primaryTarget(node)?.targetType ?? node.targetType
  return type === 'TIME' || type === 'DISTANCE' ? type : null
}

export const secondsOf = (node: TrainTaskNode): number => taskDurationSeconds(node) ?? 60
export const metersOf = (node: TrainTaskNode): number => Math.round((taskDistanceKm(node) ?? 0.4) * 1000)

export const zoneOfWork = (node: TrainTaskNode, inherited: IntensityZone | undefined): IntensityZone =>
  zoneOfNode(node) ?? zoneFromRunningName(node.name) ?? inherited ?? 'Z5'

export const asRecovery = (node: TrainTaskNode): Recovery => ({
  kind: /原地|休息/.test(node.name ?? '') ? 'STAND' : 'JOG',
  mode: targetKindOf(node) ?? 'TIME',
  seconds: secondsOf(node),
  meters: metersOf(node),
  pace: paceOfNode(node),
})

// ---- Changing a step ----

/** Some steps also have their targets in a list, which must match their fields. */
function withListed(node: TrainTaskNode, type: string | null, change: TaskTrainingTarget): TrainTaskNode {
  const index = node.trainingTargets?.findIndex((target) => target.type === type) ?? -1
  if (index < 0) return node
  const replace = (target: TaskTrainingTarget, at: number) => {
    const { value: _, unit: _unit, duration: _duration, ...kept } = target
    return at === index ? { ...kept, ...change } : target
  }
  return { ...node, trainingTargets: node.trainingTargets!.map(replace) }
}

export function withTarget(node: TrainTaskNode, mode: RunTarget, amount: number): TrainTaskNode {
  if (!(amount > 0)) return node
  const target = mode === 'TIME' ? timeTarget(amount) : distanceTarget(amount)
  const entry = { type: mode, targetValue: target.targetValue }
  return { ...withListed(node, targetKindOf(node), entry), ...target }
}

const withIntensity = (node: TrainTaskNode, intensity: StepIntensity): TrainTaskNode => ({
  ...withListed(node, 'PACE', { type: 'PACE', intensityValue: intensity.intensityValue }),
  ...intensity,
})

/** With an exact pace, only the step's name says its zone. */
export const withPace = (node: TrainTaskNode, pace: PaceRange | null, zone: IntensityZone): TrainTaskNode =>
  pace
    ? { ...withIntensity(node, absolutePaceIntensity(pace)), name: runningZoneName(zone) }
    : withIntensity(node, zoneIntensity(zone))

/** An exact pace stays. */
export const withZone = (node: TrainTaskNode, zone: IntensityZone): TrainTaskNode => ({
  ...(paceOfNode(node) ? node : withIntensity(node, zoneIntensity(zone))),
  name: runningZoneName(zone),
})

export function withRecovery(node: TrainTaskNode, recovery: Recovery): TrainTaskNode {
  const { kind, mode, seconds, meters, pace } = recovery
  const before = asRecovery(node)
  const isSameAmount = mode === before.mode && seconds === before.seconds && meters === before.meters
  const timed = isSameAmount ? node : withTarget(node, mode, mode === 'TIME' ? seconds : meters)
  if (kind === 'STAND') {
    return kind === before.kind ? timed : { ...withIntensity(timed, zoneIntensity(null)), name: '原地恢复' }
  }
  const named = kind === before.kind ? timed : { ...timed, name: '恢复' }
  const isSamePace =
    kind === before.kind && pace?.fast === before.pace?.fast && pace?.slow === before.pace?.slow
  return isSamePace ? named : withIntensity(named, pace ? absolutePaceIntensity(pace) : zoneIntensity('Z1'))
}

// ---- The steps of a loop ----

const newWork = () => step('训练', distanceTarget(400), zoneIntensity('Z5'))
export const newRecovery = (name = '原地恢复') => step(name, timeTarget(60), zoneIntensity(null))

export const wrapInLoop = (node: TrainTaskNode): TrainTaskNode => group('循环', 2, [node, newRecovery()])

export const worksIn = (nodes: Nodes): TrainTaskNode[] => nodes.filter((node) => !isRecoveryLeaf(node))

/** The recovery between two rounds; null if there is none */
export function trailingRecovery(loop: TrainTaskNode): TrainTaskNode | null {
  const last = childrenOf(loop).at(-1)
  return last && isRecoveryLeaf(last) ? last : null
}

export const childrenWithoutTrailingRecovery = (loop: TrainTaskNode): TrainTaskNode[] =>
  trailingRecovery(loop) ? childrenOf(loop).slice(0, -1) : childrenOf(loop)

export const replaceAt = (nodes: Nodes, index: number, ...others: Nodes): TrainTaskNode[] => [
  ...nodes.slice(0, index),
  ...others,
  ...nodes.slice(index + 1),
]

export function insertBetweenWorkRecovery(nodes: Nodes, index: number): TrainTaskNode[] {
  const [before, after] = [nodes[index - 1], nodes[index]]
  if (!before || !after || isRecoveryLeaf(before) || isRecoveryLeaf(after)) return [...nodes]
  return replaceAt(nodes, index, newRecovery('段间原地恢复'), after)
}

/**
 * Removes a step, and with a work interval the recovery before it. If the loop begins with that interval, the recovery
 * between it and the next is removed instead. If it was the only work interval, nothing remains.
 */
export function removeChildWithRecovery(nodes: Nodes, index: number): TrainTaskNode[] {
  const node = nodes[index]
  if (!node) return [...nodes]
  if (isRecoveryLeaf(node)) return replaceAt(nodes, index)
  if (worksIn(nodes).length === 1) return []
  const isLed = isRecoveryLeaf(nodes[index - 1])
  const isFollowed = index === 0 && isRecoveryLeaf(nodes[1]) && nodes[2] && !isRecoveryLeaf(nodes[2])
  return nodes.filter((_, at) => at !== index && !(isLed && at === index - 1) && !(isFollowed && at === 1))
}

/** `from` and `to` are indexes among the work intervals. */
export function moveWorkInLoop(loop: TrainTaskNode, from: number, to: number): TrainTaskNode {
  const works: { work: TrainTaskNode; recoveryBefore: TrainTaskNode[] | null }[] = []
  let rests: TrainTaskNode[] = []
  for (const child of childrenOf(loop)) {
    if (isRecoveryLeaf(child)) rests.push(child)
    else {
      works.push({ work: child, recoveryBefore: rests.length ? rests : null })
      rests = []
    }
  }
  const moved = reorderWorks(works, from, to)
  return {
    ...loop,
    children: [...moved.flatMap(({ work, recoveryBefore }) => [...(recoveryBefore ?? []), work]), ...rests],
  }
}

export const withTrailingRecovery = (loop: TrainTaskNode, rest: TrainTaskNode | null): TrainTaskNode => ({
  ...loop,
  children: [...childrenWithoutTrailingRecovery(loop), ...(rest ? [rest] : [])],
})

export const addWork = (loop: TrainTaskNode): TrainTaskNode =>
  withTrailingRecovery(
    { ...loop, children: [...childrenWithoutTrailingRecovery(loop), newWork()] },
    trailingRecovery(loop),
  )

/** Replaces an inner loop by its steps, except a recovery at its end; null if that makes too many work intervals. */
export function unwrapChild(loop: TrainTaskNode, index: number): TrainTaskNode[] | null {
  const children = childrenOf(loop)
  const inner = childrenWithoutTrailingRecovery(children[index]!)
  const works = worksIn(children).length - 1 + worksIn(inner).length
  if (works > MAX_WORKS) return null
  return inner.length ? replaceAt(children, index, ...inner) : removeChildWithRecovery(children, index)
}
