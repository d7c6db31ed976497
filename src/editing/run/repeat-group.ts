/*
 * Reads and changes a repeat group that consists of at most one work step and one recovery, in
 * that order. `repeatGroupParts` decides whether a group is that simple, and the setters go
 * through it, so any other group comes back unchanged. A step's list of targets is the source for
 * each edit; `withTargets` then copies the first amount and pace into the step's own fields, which
 * keeps the two in agreement. Edits return new objects and reuse the steps that they don't touch.
 */
import type { IntensityZone, TaskIntensityValue, TaskTrainingTarget, TrainTaskNode } from '@/lib/api/records'
import { isRecord, trimmedText } from '@/lib/checks'
import type { PaceRange } from '@/training/inputs/pace-range'
import { childrenOf, isGroupNode } from '@/training/workout/tree'
import { ZONE_KEYS } from '@/training/workout/zone-names'
import { taskDistanceKm, taskDurationSeconds } from '@/training/workout/targets'
import {
  absolutePaceIntensity,
  distanceTarget,
  timeTarget,
  zoneIntensity,
  type StepTarget,
} from './task-nodes'

/**
 * A simple group of repeats has at most one work interval and one recovery. It can be edited without opening its steps.
 */

export interface RepeatGroupParts {
  work: TrainTaskNode | null
  recovery: TrainTaskNode | null
}

export type GroupRecovery = { mode: 'TIME'; seconds: number } | { mode: 'DISTANCE'; meters: number }

/**
 * A step without a list counts as one with an empty list, even if its own fields have a target.
 */
const targetsOf = (step: TrainTaskNode): TaskTrainingTarget[] => step.trainingTargets ?? []

/**
 * Falls back to an empty object, so callers can destructure it and find undefined fields.
 */
const intensityOf = (entry: TaskTrainingTarget | undefined): TaskIntensityValue =>
  isRecord(entry?.intensityValue) ? entry.intensityValue : {}

const isAmount = ({ type }: TaskTrainingTarget) => type === 'TIME' || type === 'DISTANCE'

function isWork(node: TrainTaskNode): boolean {
  const targets = targetsOf(node)
  if (isGroupNode(node)) return false
  // With no targets to judge by, the name decides: only an unnamed step or one with the default
  // name counts as work.
  if (!targets.length) return ['', '训练'].includes(trimmedText(node.name))
  // A timed step fails here, which is also what keeps a timed recovery from being taken for work.
  return targets.every(({ type }) => type === 'DISTANCE' || type === 'PACE')
}

/** A recovery has one time or distance, and no pace other than the easiest zone. */
function isRecovery(node: TrainTaskNode): boolean {
  // The entries besides the amounts. A step with 90 seconds and a Z1 pace has two entries and one
  // other, so 2 − 1 = 1 amount passes; two amounts or none fail.
  const others = targetsOf(node).filter((entry) => !isAmount(entry))
  return (
    !isGroupNode(node) &&
    targetsOf(node).length - others.length === 1 &&
    others.every((entry) => entry.type === 'PACE' && intensityOf(entry).zone === 'Z1')
  )
}

/** Null if the group isn't a simple one */
export function repeatGroupParts(group: TrainTaskNode): RepeatGroupParts | null {
  // The position decides the role: the first child is tested as work, the second as recovery, and
  // a third rules the group out. An empty group is simple, with both parts null.
  const [work = null, recovery = null, ...others] = childrenOf(group)
  const isPlain = (!work || isWork(work)) && (!recovery || isRecovery(recovery)) && !others.length
  return isPlain ? { work, recovery } : null
}

// ---- Reading a step ----

type MaybeStep = TrainTaskNode | null | undefined

/**
 * Rounding removes the fractions of the conversion, so 0.4 km gives 400. Zero and a missing
 * distance both give null.
 */
export const metersOf = (step: MaybeStep): number | null =>
  Math.round((taskDistanceKm(step) ?? 0) * 1000) || null

export const secondsOf = (step: MaybeStep): number | null =>
  Math.round(taskDurationSeconds(step) ?? 0) || null

const paceEntryOf = (step: MaybeStep) =>
  intensityOf(step?.trainingTargets?.find(({ type }) => type === 'PACE'))

/**
 * Null for a zone or an incomplete range. The ends may be stored in either order, so they are
 * sorted: from 280 to 270 gives fast 270 and slow 280.
 */
export function workPaceRangeOf(step: MaybeStep): PaceRange | null {
  const { intensityType, mode, from, to } = paceEntryOf(step)
  if (intensityType !== 'RUNNING_PACE' || mode !== 'ABSOLUTE' || !(from! > 0) || !Number.isFinite(to))
    return null
  return { fast: Math.min(from!, to!), slow: Math.max(from!, to!) }
}

/**
 * The counterpart of `workPaceRangeOf`: the mode of the first pace entry allows at most one of the
 * two to give a result.
 */
export function workZoneOf(step: MaybeStep): IntensityZone | null {
  const { mode, zone } = paceEntryOf(step)
  return (mode === 'ZONE' && ZONE_KEYS.find((key) => key === zone)) || null
}

// ---- Changing the group: the given one stays as it is ----

/** The step's own fields repeat the first amount and the first pace of the list. */
function withTargets(step: TrainTaskNode, trainingTargets: TaskTrainingTarget[]): TrainTaskNode {
  const amount = trainingTargets.find(isAmount)?.targetValue
  const pace = intensityOf(trainingTargets.find(({ type }) => type === 'PACE'))
  // The presence of a duration tells a time from a distance. A list without an amount makes the
  // step free, so the old target can't linger in the step's own fields.
  const target: StepTarget = isRecord(amount)
    ? { targetType: amount.duration ? 'TIME' : 'DISTANCE', targetValue: amount }
    : { targetType: 'FREE', targetValue: { targetType: 'FREE', any: 0 } }
  const intensity = pace.intensityType
    ? { intensityType: 'RUNNING_PACE', intensityValue: pace }
    : zoneIntensity(null)
  // The order matters: the derived fields come after `step` and so replace its old ones, while
  // notes, ids and other fields stay.
  return { ...step, ...target, ...intensity, trainingTargets }
}

/**
 * Drops any earlier time or distance, puts the new amount first and keeps the other entries, so a
 * pace survives a new distance.
 */
const withAmount = (step: TrainTaskNode, { targetType, targetValue }: StepTarget): TrainTaskNode =>
  withTargets(step, [
    { type: targetType!, targetValue },
    ...targetsOf(step).filter((entry) => !isAmount(entry)),
  ])

/**
 * Counts the steps made since the module was loaded; it keeps ids distinct when the clock gives
 * the same millisecond twice.
 */
let made = 0
/** The tree editor tells its rows apart by an id. */
const newStep = (name: string): TrainTaskNode =>
  withTargets(
    {
      id: `task_q${(++made).toString(36)}${Date.now().toString(36)}`,
      kind: 'SINGLE',
      name,
      description: null,
      restSeconds: null,
    },
    [],
  )

function withSteps(group: TrainTaskNode, change: Partial<RepeatGroupParts>): TrainTaskNode {
  const parts = repeatGroupParts(group)
  if (!parts) return group
  // A part that `change` doesn't mention stays as it is; one given as null is removed by the
  // filter below.
  const { work, recovery } = { ...parts, ...change }
  return { ...group, children: [work, recovery].filter((step) => step != null) }
}

/**
 * For a group that isn't simple this makes a step in vain, as `withSteps` then returns the group
 * unchanged.
 */
const workOf = (group: TrainTaskNode) => repeatGroupParts(group)?.work ?? newStep('训练')

export const setWorkDistance = (group: TrainTaskNode, meters: number): TrainTaskNode =>
  withSteps(group, { work: withAmount(workOf(group), distanceTarget(meters)) })

export function setWorkPace(group: TrainTaskNode, range: PaceRange | null): TrainTaskNode {
  const work = workOf(group)
  const others = targetsOf(work).filter(({ type }) => type !== 'PACE')
  // A null range adds no entry, which removes the pace and leaves the step without an intensity.
  const pace = range ? [{ type: 'PACE', intensityValue: absolutePaceIntensity(range).intensityValue }] : []
  return withSteps(group, { work: withTargets(work, [...others, ...pace]) })
}

/**
 * The recovery keeps its name, which may say whether the runner stands or jogs, unless it changes between a time and a
 * distance.
 */
export function setRecovery(group: TrainTaskNode, amount: GroupRecovery): TrainTaskNode {
  const isTimed = amount.mode === 'TIME'
  const name = isTimed ? '恢复' : '慢跑恢复'
  const { work = null, recovery = null } = repeatGroupParts(group) ?? {}
  const step = recovery ?? newStep(name)
  // Checked on the step before its amount changes. A new step has no targets yet, so it counts as
  // another kind and is given the same name once more.
  const isSameKind = targetsOf(step).some(({ type }) => type === amount.mode)
  const changed = withAmount(step, isTimed ? timeTarget(amount.seconds) : distanceTarget(amount.meters))
  // Work is added if there is none, because a recovery alone would move to first place, where it
  // would be tested as work.
  return withSteps(group, {
    work: work ?? newStep('训练'),
    recovery: isSameKind ? changed : { ...changed, name },
  })
}

export const removeRecovery = (group: TrainTaskNode): TrainTaskNode => withSteps(group, { recovery: null })
