import type { IntensityZone, TrainTaskNode } from '@/lib/api/records'
import type { PaceRange } from '@/training/inputs/pace-range'
import { WORKOUT_VALUE_LIMITS as limits } from '@/training/inputs/wheels'
import { ZONE_KEYS } from '@/training/workout/zone-names'

/** A run in the quick editor: one steady run, or segments of repeated work intervals with recoveries between them */

export type RunTarget = 'DISTANCE' | 'TIME'

/** One work interval */
export interface RunWork {
  /** `DISTANCE` if undefined */
  workTarget?: RunTarget
  workDistanceMeters: number
  workSeconds: number
  zone: IntensityZone
  pace: PaceRange | null
  /** True while the pace follows a team's defaults; false once it was set by hand */
  _autoPace?: boolean
  /** A loop, or a step with fields that the editor doesn't have: it goes into the workout as it is. */
  workTask?: TrainTaskNode
}

export interface Recovery {
  kind: 'STAND' | 'JOG'
  /** Only `TIME` is valid for `STAND`. */
  mode: RunTarget
  seconds: number
  meters: number
  pace: PaceRange | null
}

export interface BetweenWorkRecovery extends Recovery {
  /** Like `workTask` */
  task?: TrainTaskNode
}

export interface QuickRunWork extends RunWork {
  recoveryBefore: BetweenWorkRecovery | null
}

/** The first work interval is in the segment's own fields; each round ends with the recovery. */
export interface QuickRunSegment extends RunWork {
  repeats: number
  recoveryKind: Recovery['kind']
  recoveryMode: RunTarget
  recoverySeconds: number
  recoveryMeters: number
  recoveryPace: PaceRange | null
  extraWorks?: QuickRunWork[]
}

/** Holds the fields of both kinds, so that switching between them loses nothing. */
export interface QuickRunWorkout {
  kind: 'CONTINUOUS' | 'INTERVAL'
  continuousTarget: RunTarget
  durationMinutes: number
  distanceKm: number
  continuousIntensity: IntensityZone | null
  continuousPace?: PaceRange | null
  /** Like `_autoPace`, for `continuousPace` */
  _continuousAuto?: boolean
  segments: QuickRunSegment[]
  /** 0 for none */
  warmupMinutes: number
  warmupPace: PaceRange | null
  cooldownMinutes: number
  cooldownPace: PaceRange | null
}

// ---- Defaults ----

const newSegment = (repeats: number, meters: number, zone: IntensityZone): QuickRunSegment => ({
  repeats,
  workDistanceMeters: meters,
  workSeconds: 60,
  zone,
  pace: null,
  recoveryKind: 'STAND',
  recoveryMode: 'TIME',
  recoverySeconds: 60,
  recoveryMeters: 200,
  recoveryPace: null,
})

export const defaultQuickRun = (): QuickRunWorkout => ({
  kind: 'CONTINUOUS',
  continuousTarget: 'TIME',
  durationMinutes: 1,
  distanceKm: 10,
  continuousIntensity: 'Z2',
  segments: [newSegment(8, 400, 'Z5')],
  warmupMinutes: 10,
  warmupPace: null,
  cooldownMinutes: 10,
  cooldownPace: null,
})

/** Short and fast, and faster still after a segment in Z6 or Z7 */
export const defaultIntervalSegment = (after?: QuickRunSegment): QuickRunSegment =>
  newSegment(6, 200, after?.zone === 'Z6' || after?.zone === 'Z7' ? 'Z7' : 'Z6')

// ---- Work intervals and recoveries of a segment ----

export const worksOf = ({ extraWorks = [], ...segment }: QuickRunSegment): QuickRunWork[] => {
  const { workTarget, workDistanceMeters, workSeconds, zone, pace, _autoPace, workTask } = segment
  const first = { workTarget, workDistanceMeters, workSeconds, zone, pace, _autoPace, workTask }
  return [{ ...first, recoveryBefore: null }, ...extraWorks]
}

export const recoveryOf = (segment: QuickRunSegment): Recovery => {
  const { recoveryKind: kind, recoveryMode, recoverySeconds: seconds, recoveryMeters: meters } = segment
  return kind === 'STAND'
    ? { kind, mode: 'TIME', seconds, meters, pace: null }
    : { kind, mode: recoveryMode, seconds, meters, pace: segment.recoveryPace }
}

/**
 * Each work interval keeps the recovery before it. The first can't have one: if another becomes the first, its recovery
 * goes to the previous first.
 */
export function reorderWorks<Work extends { recoveryBefore: unknown }>(
  works: readonly Work[],
  from: number,
  to: number,
): Work[] {
  const moved = [...works]
  if (!works[from] || !works[to]) return moved
  moved.splice(to, 0, ...moved.splice(from, 1))
  const { recoveryBefore } = moved[0]!
  return moved.map((work, index) => {
    if (index === 0) return { ...work, recoveryBefore: null }
    return recoveryBefore && work === works[0] ? { ...work, recoveryBefore } : work
  })
}

// ---- Limits ----

export const MAX_WORKS = 4

export const zoneOptionsFor = ({ kind }: QuickRunWorkout): (IntensityZone | null)[] =>
  kind === 'INTERVAL' ? [...ZONE_KEYS] : [null, ...ZONE_KEYS.slice(0, 4)]

export const canAddSegment = ({ segments }: QuickRunWorkout): boolean =>
  segments.length < limits.intervalSegments.max

const isWithin = (value: number, { min, max }: { min: number; max: number }) =>
  Number.isFinite(value) && value >= min && value <= max

export const isValidPaceRange = (pace: PaceRange | null | undefined): boolean =>
  !pace ||
  (Number.isFinite(pace.fast) && Number.isFinite(pace.slow) && pace.fast >= 60 && pace.fast <= pace.slow)

const isValidRecovery = ({ kind, mode, seconds, meters, pace }: Recovery): boolean =>
  isValidPaceRange(pace) &&
  (mode === 'TIME'
    ? isWithin(seconds, limits.recoverySeconds)
    : kind === 'JOG' && isWithin(meters, limits.recoveryMeters))

const isValidWork = ({ workTarget, workSeconds, workDistanceMeters, pace, recoveryBefore }: QuickRunWork) =>
  isValidPaceRange(pace) &&
  (!recoveryBefore || isValidRecovery(recoveryBefore)) &&
  (workTarget === 'TIME'
    ? isWithin(workSeconds, limits.workSeconds)
    : isWithin(workDistanceMeters, limits.workDistanceMeters))

const isValidSegment = (segment: QuickRunSegment): boolean =>
  Number.isInteger(segment.repeats) &&
  isWithin(segment.repeats, limits.repeats) &&
  worksOf(segment).length <= MAX_WORKS &&
  worksOf(segment).every(isValidWork) &&
  isValidRecovery(recoveryOf(segment))

export function isValidQuickRun(run: QuickRunWorkout): boolean {
  if (run.kind === 'CONTINUOUS') {
    const isTimed = run.continuousTarget === 'TIME'
    return (
      isValidPaceRange(run.continuousPace) &&
      (isTimed
        ? isWithin(run.durationMinutes, limits.durationMinutes)
        : isWithin(run.distanceKm, limits.distanceKm))
    )
  }
  return (
    isWithin(run.warmupMinutes, limits.warmupMinutes) &&
    isWithin(run.cooldownMinutes, limits.cooldownMinutes) &&
    isWithin(run.segments.length, limits.intervalSegments) &&
    run.segments.every(isValidSegment) &&
    isValidPaceRange(run.warmupPace) &&
    isValidPaceRange(run.cooldownPace)
  )
}
