import { formatClock } from '@/lib/durations'
import type { LapRecord } from './segmentation'

/** Paces and speeds as an activity's page writes them, and the pace of a lap; null where nothing was measured. */

type MaybeNumber = number | null | undefined

const isPositive = (value: MaybeNumber): value is number => Number.isFinite(value) && value! > 0

/** 5'05 */
export const paceClockText = (secondsPerKm: MaybeNumber): string | null =>
  isPositive(secondsPerKm) && secondsPerKm >= 0.5 ? formatClock(secondsPerKm).replace(':', "'") : null

export const formatPaceFromMinutes = (minutesPerKm: MaybeNumber): string | null =>
  paceClockText((minutesPerKm ?? 0) * 60)

export const formatPaceFromSpeed = (kmh: MaybeNumber): string | null => paceClockText(3600 / (kmh ?? 0))

export const formatSpeedOneDecimal = (kmh: MaybeNumber): string | null =>
  isPositive(kmh) ? kmh.toFixed(1) : null

// ---- Laps ----

type LapMeasures = Pick<
  LapRecord,
  'totalDistanceMeters' | 'totalTimerTimeSeconds' | 'totalElapsedTimeSeconds' | 'reportedDurationSeconds'
>

/** 0 where it isn't known. Some devices write numbers as text. */
export function lapDistanceMeters({ totalDistanceMeters }: LapMeasures): number {
  const metres = Number(totalDistanceMeters)
  return isPositive(metres) ? metres : 0
}

/** By the first clock that the lap has, even where that one stood still. */
export function recordedLapSeconds(lap: LapMeasures): number | null {
  const recorded = lap.totalTimerTimeSeconds ?? lap.totalElapsedTimeSeconds ?? lap.reportedDurationSeconds
  const seconds = Number(recorded ?? NaN)
  return Number.isFinite(seconds) && seconds >= 0 ? seconds : null
}

/** Seconds per kilometre */
export function lapPaceSecPerKm(lap: LapMeasures): number | null {
  const pace = ((recordedLapSeconds(lap) ?? 0) * 1000) / lapDistanceMeters(lap)
  return isPositive(pace) ? pace : null
}
