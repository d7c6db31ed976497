import type { PlanSegment } from '@/lib/api/plan-sessions'
import { sumOf } from '@/lib/checks'
import { EASY_PACE } from '../quantities'
import { taskDistanceKm, taskDurationSeconds } from './targets'
import { isRestStep } from './tree'
import type { WalkedStep } from './walk'
import { zoneNumber } from './zone-names'

/** What is longer is trained for its own sake. */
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
 * Whether what a run repeats is only strides: short, after one stretch that makes up most of the way, or beside work of
 * its own. How fast the run is, is then told by that.
 */
export function areStrides(stretches: readonly Stretch[]): boolean {
  const those = (wanted: Stretch['kind']) => stretches.filter(({ kind }) => kind === wanted)
  const reps = those('rep')
  const isShort = reps.length > 0 && reps.every(({ km }) => km > 0 && km <= LONGEST_STRIDE_KM)
  const way = sumOf(stretches.map(({ km, times }) => km * times))
  return isShort && those('run').some(({ km, zone }) => km > way / 2 || zoneNumber(zone) > HARDEST_EASY_ZONE)
}

/** A warm-up by the clock is no run that anything could come after. */
const lengthOf = (km: number | null | undefined, seconds: number | null | undefined, isAround: boolean) =>
  km || (isAround ? 0 : (seconds ?? 0) / EASY_PACE)

export function stretchOfStep({ node, times, zone, isRepeated, isWarmupOrRest }: WalkedStep): Stretch {
  return {
    km: lengthOf(taskDistanceKm(node), taskDurationSeconds(node), isWarmupOrRest),
    times,
    zone: node.intensityValue?.zone ?? zone,
    kind: isRestStep(node) ? 'recovery' : isRepeated ? 'rep' : 'run',
  }
}

/** One, and the recoveries between its repeats */
export function stretchesOfSegment(segment: PlanSegment, isAround: boolean): Stretch[] {
  const { distanceKm, durationS, zone, kind, recovery } = segment
  const times = Math.max(1, segment.repeat ?? 1)
  const km = lengthOf(distanceKm, durationS, isAround)
  const isRep = times > 1 || kind === 'ordered-work'
  return [
    { km, times, zone, kind: kind === 'recovery' ? 'recovery' : isRep ? 'rep' : 'run' },
    { km: recovery?.distanceKm ?? 0, times, zone: recovery?.zone, kind: 'recovery' },
  ]
}
