import type { TrainResultItem } from '@/lib/api/records'
import { clamp } from '@/lib/checks'

/** The part of a run that becomes a segment, in kilometres of that run */
export interface Stretch {
  start: number
  end: number
}

const SHORTEST_KM = 0.1
/** Shorter runs aren't offered. */
const SHORTEST_RUN_KM = 0.2

export const lengthOf = ({ start, end }: Stretch) => Math.max(0, end - start)
/** 0.3 − 0.2 is a little less than 0.1. */
export const isLongEnough = (stretch: Stretch) => lengthOf(stretch) >= SHORTEST_KM - 1e-9

/** A stretch of the wanted length, or the whole run if the run is shorter. The start stays if possible. */
export function stretchOfLength({ start }: Stretch, wanted: number, total: number): Stretch {
  const length = Math.min(wanted, total)
  const from = Math.min(start, Math.max(0, total - length))
  return { start: from, end: Math.min(total, from + length) }
}

/** Keeps both ends within the run and `SHORTEST_KM` apart by shifting the one that was moved. */
export function clampToRun({ start, end }: Stretch, total: number, moved: keyof Stretch): Stretch {
  const shortest = Math.min(SHORTEST_KM, total)
  const within = (km: number) => clamp(Number.isFinite(km) ? km : 0, 0, total)
  const [from, to] = [within(start), within(end)]
  if (to - from >= shortest) return { start: from, end: to }
  return moved === 'start'
    ? { start: Math.max(0, to - shortest), end: to }
    : { start: from, end: Math.min(total, from + shortest) }
}

/** Runs that are long enough and have a recorded route, the latest first */
export const segmentSourceRuns = (activities: readonly TrainResultItem[]): TrainResultItem[] =>
  activities
    .filter(
      ({ trainResult, summary }) =>
        summary?.routePolyline &&
        /run/i.test(trainResult.activityType ?? '') &&
        (summary.distance ?? 0) >= SHORTEST_RUN_KM,
    )
    .sort((one, other) => (one.trainResult.date < other.trainResult.date ? 1 : -1))
