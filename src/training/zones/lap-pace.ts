import { positiveNumberOrNull } from '@/lib/checks'
import type { LapRecord } from './segmentation'

/** A lap's distance, time and pace */

type LapMeasures = Pick<
  LapRecord,
  'totalDistanceMeters' | 'totalTimerTimeSeconds' | 'totalElapsedTimeSeconds' | 'reportedDurationSeconds'
>

/** 0 if it isn't known. The recorded value may be text. */
export function lapDistanceMeters({ totalDistanceMeters }: LapMeasures): number {
  const metres = Number(totalDistanceMeters)
  return Number.isFinite(metres) && metres > 0 ? metres : 0
}

/** The first of the lap's three times that isn't missing, even if it is 0 */
export function recordedLapSeconds(lap: LapMeasures): number | null {
  const recorded = lap.totalTimerTimeSeconds ?? lap.totalElapsedTimeSeconds ?? lap.reportedDurationSeconds
  const seconds = Number(recorded ?? NaN)
  return Number.isFinite(seconds) && seconds >= 0 ? seconds : null
}

export function lapPaceSecPerKm(lap: LapMeasures): number | null {
  const pace = ((recordedLapSeconds(lap) ?? 0) * 1000) / lapDistanceMeters(lap)
  return positiveNumberOrNull(pace)
}
