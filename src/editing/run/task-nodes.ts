/*
 * Makes the plain objects a workout tree consists of, and reads and compares such objects. A step
 * is put together from a target and an intensity, and both write their type twice: in a field of
 * the node and again inside the value. To compare two trees, both are first brought into one form
 * and then compared as JSON. Short texts are built by walking down a group and joining the amounts
 * of its steps. No function here writes to a node it is given; changed nodes are copies.
 */
import type { IntensityZone, TaskIntensityValue, TrainTaskNode } from '@/lib/api/records'
import { buildIsoDuration, parseDurationSeconds } from '@/lib/durations'
import type { PaceRange } from '@/training/inputs/pace-range'
import { formatRestDuration } from '@/training/inputs/wheels'
import { childrenOf, isGroupNode, isRecoveryStep } from '@/training/workout/tree'
import { ZONE_KEYS, zoneName } from '@/training/workout/zone-names'
import { taskDistanceKm, taskDurationSeconds } from '@/training/workout/targets'

/** Builds, reads and compares the steps of a stored workout. */

type MaybeNode = TrainTaskNode | null | undefined
export type StepTarget = Pick<TrainTaskNode, 'targetType' | 'targetValue'>
export type StepIntensity = Pick<TrainTaskNode, 'intensityType' | 'intensityValue'>

export const runningZoneName = (zone: string | null | undefined) => zoneName(zone, 'RUNNING_PACE')

// ---- Building ----

export const step = (name: string, target: StepTarget, effort: StepIntensity): TrainTaskNode => ({
  kind: 'SINGLE',
  name,
  description: null,
  ...target,
  ...effort,
})

export const group = (name: string, repeatance: number, children: TrainTaskNode[]): TrainTaskNode => ({
  kind: 'GROUP',
  name,
  description: null,
  repeatance,
  children,
})

/** At least one second */
export function compactIsoDuration(time: number): string {
  // Rounding comes before the split, so that it carries over: 59.6 becomes 60 and is passed on as
  // 1 minute and 0 seconds. Zero and negative times become 1 second.
  const seconds = Math.max(1, Math.round(time))
  // 3725 seconds give 1 hour, 62 % 60 = 2 minutes and 5 seconds.
  return buildIsoDuration(Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60)
}

export const timeTarget = (seconds: number): StepTarget => ({
  targetType: 'TIME',
  targetValue: { targetType: 'TIME', duration: compactIsoDuration(seconds) },
})

/**
 * Metres are rounded to whole ones, but kilometres keep their fraction: 400.4 M becomes 400, while
 * 1.5 KM stays 1.5.
 */
export const distanceTarget = (value: number, unit: 'KM' | 'M' = 'M'): StepTarget => ({
  targetType: 'DISTANCE',
  targetValue: { targetType: 'DISTANCE', value: unit === 'M' ? Math.round(value) : value, unit },
})

const intensity = (value: TaskIntensityValue): StepIntensity => ({
  intensityType: value.intensityType,
  intensityValue: value,
})

/**
 * Without a zone the intensity fields are still written, with the type NO_SET. The sets of
 * strength exercises are stored that way.
 */
export const zoneIntensity = (zone: IntensityZone | null): StepIntensity =>
  intensity(
    zone ? { intensityType: 'RUNNING_PACE', mode: 'ZONE', zone } : { intensityType: 'NO_SET', any: 0 },
  )

/**
 * Paces are seconds per kilometre, so `from` gets the smaller number, the fast end.
 */
export const absolutePaceIntensity = ({ fast, slow }: PaceRange): StepIntensity =>
  intensity({
    intensityType: 'RUNNING_PACE',
    mode: 'ABSOLUTE',
    from: Math.round(fast),
    to: Math.round(slow),
  })

// ---- Reading ----

export function zoneOfNode(node: MaybeNode): IntensityZone | null {
  // A missing node or intensity ends as null, and so does an absolute pace or a zone that isn't in
  // ZONE_KEYS.
  const { intensityType, mode, zone } = node?.intensityValue ?? {}
  const isZone = intensityType === 'RUNNING_PACE' && mode === 'ZONE'
  return (isZone && ZONE_KEYS.find((key) => key === zone)) || null
}

export const isRecoveryLeaf = (node: MaybeNode): boolean => isRecoveryStep(node)

// ---- Comparing ----

const WHOLE_DURATION = /^PT(?=\d)(?:\d+H)?(?:\d+M)?(?:\d+S)?$/

/**
 * 0, false and an empty text count as values, so a step with `restSeconds: 0` differs from one
 * without the field.
 */
const isNothing = (value: unknown) => value == null || (Array.isArray(value) && !value.length)

/** For comparing: the order of fields, missing values, empty lists and the format of a duration don't matter. */
export function toComparable(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(toComparable)
  if (!value || typeof value !== 'object') return value
  // JSON.stringify writes fields in the order they were added, hence the sorting. Durations become
  // numbers, so PT90S equals PT1M30S.
  const fields = Object.entries(value)
    .filter(([, field]) => !isNothing(field))
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, field]) => [
      name,
      name === 'duration' && typeof field === 'string' && WHOLE_DURATION.test(field)
        ? parseDurationSeconds(field)
        : toComparable(field),
    ])
  return Object.fromEntries(fields)
}

/**
 * Nothing equals a missing `other`, not even a missing `one`.
 */
export const isSameTrainTask = (one: unknown, other: unknown): boolean =>
  other != null && JSON.stringify(toComparable(one)) === JSON.stringify(toComparable(other))

/** The tree editor stores a step's targets twice: in its fields, and in a list. Removes the list if it adds nothing. */
function withoutEcho(step: TrainTaskNode): TrainTaskNode {
  // The list goes only if it holds exactly the target and, for a running pace, the pace after it.
  // Any further entry or another order keeps it, so no information is lost.
  const { trainingTargets, ...rest } = step
  const { targetType: type, targetValue, intensityType, intensityValue } = step
  const pace = intensityType === 'RUNNING_PACE' ? [{ type: 'PACE', intensityValue }] : []
  return isSameTrainTask(trainingTargets, [{ type, targetValue }, ...pace]) ? rest : step
}
/**
 * Only the lists of steps are removed; one on a group stays and counts as a difference.
 */
export const withoutRepeatedTargets = (task: TrainTaskNode): TrainTaskNode =>
  isGroupNode(task) ? { ...task, children: childrenOf(task).map(withoutRepeatedTargets) } : withoutEcho(task)

// ---- Short texts ----

/** 400 米, or 400m if `compact` */
export function nodeAmountText(node: MaybeNode, compact = false): string {
  // Time wins over distance, and a time of 0 counts as none. A step with neither gives an empty
  // text.
  const seconds = taskDurationSeconds(node)
  if (seconds) return formatRestDuration(seconds)
  const km = taskDistanceKm(node)
  return km ? `${Math.round(km * 1000)}${compact ? 'm' : ' 米'}` : ''
}

/** 4×(400m+200m) */
export function compactStructureText(node: TrainTaskNode): string {
  if (!isGroupNode(node)) return nodeAmountText(node, true)
  // Recoveries are left out: four rounds of 400 m with a 200 m recovery give 4×400m. The brackets
  // appear only if two or more texts remain.
  const texts = childrenOf(node)
    .filter((child) => !isRecoveryLeaf(child))
    .map(compactStructureText)
    .filter(Boolean)
  const body = texts.length > 1 ? `(${texts.join('+')})` : (texts[0] ?? '')
  return node.repeatance! > 1 ? `${node.repeatance}×${body}` : body
}
