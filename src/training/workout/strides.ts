import type { PlanSegment } from '@/lib/api/plan-sessions'
import type { TrainTaskNode } from '@/lib/api/records'
import { sumOf } from '@/lib/checks'
import { EASY_PACE } from '../quantities'
import { taskDistanceKm, taskDurationSeconds } from './targets'
import { isRestStep } from './tree'
import { walkWorkout, type WalkedStep } from './walk'
import { zoneNumber } from './zone-names'

/** Longer repeats are a workout of their own. */
const LONGEST_STRIDE_KM = 0.15
const HARDEST_EASY_ZONE = 2

interface Stretch {
  /** Of one repetition */
  km: number
  times: number
  zone: string | null | undefined
  kind: 'run' | 'rep' | 'recovery'
}

/**
 * Whether a run's repeats are only strides: all of them are short, and another stretch is either more than half of the
 * distance or harder than an easy run. The pace of the session is then that of the run, not of the repeats.
 */
export function areStrides(stretches: readonly Stretch[]): boolean {
  const those = (wanted: Stretch['kind']) => stretches.filter(({ kind }) => kind === wanted)
  const reps = those('rep')
  const isShort = reps.length > 0 && reps.every(({ km }) => km > 0 && km <= LONGEST_STRIDE_KM)
  const sum = sumOf(stretches.map(({ km, times }) => km * times))
  return isShort && those('run').some(({ km, zone }) => km > sum / 2 || zoneNumber(zone) > HARDEST_EASY_ZONE)
}

/** Warm-ups, cool-downs and rests planned by time count as 0 km, so that short repeats aren't taken for strides. */
const lengthOf = (
  km: number | null | undefined,
  seconds: number | null | undefined,
  isWarmupOrRest: boolean,
) => km || (isWarmupOrRest ? 0 : (seconds ?? 0) / EASY_PACE)

export function stretchOfStep({ node, times, zone, isRepeated, isWarmupOrRest }: WalkedStep): Stretch {
  return {
    km: lengthOf(taskDistanceKm(node), taskDurationSeconds(node), isWarmupOrRest),
    times,
    zone: node.intensityValue?.zone ?? zone,
    kind: isRestStep(node) ? 'recovery' : isRepeated ? 'rep' : 'run',
  }
}

/**
 * The steps that say how hard a run is: not its warm-up, cool-down, recoveries or strides. A warm-up before strides is
 * the run itself if there is no other.
 */
export function mainStepsOf(task: TrainTaskNode | null | undefined): WalkedStep[] {
  const steps: WalkedStep[] = []
  walkWorkout(task, (step) => void steps.push(step))
  const main = steps.filter(({ isWarmupOrRest }) => !isWarmupOrRest)
  if (!areStrides(steps.map(stretchOfStep))) return main
  const runs = main.filter(({ isRepeated }) => !isRepeated)
  return runs.length ? runs : steps.filter(({ isRepeated }) => !isRepeated)
}

/** The segment itself, and the recoveries between its repeats */
export function stretchesOfSegment(segment: PlanSegment, isWarmupOrRest: boolean): Stretch[] {
  const { distanceKm, durationS, zone, kind, recovery } = segment
  const times = Math.max(1, segment.repeat ?? 1)
  const km = lengthOf(distanceKm, durationS, isWarmupOrRest)
  const isRep = times > 1 || kind === 'ordered-work'
  return [
    { km, times, zone, kind: kind === 'recovery' ? 'recovery' : isRep ? 'rep' : 'run' },
    { km: recovery?.distanceKm ?? 0, times, zone: recovery?.zone, kind: 'recovery' },
  ]
}
