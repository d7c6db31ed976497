import type { CorrectionWindow } from '@/lib/api/corrections'
import { timestampMillis } from '@/lib/time'
import { toHalfWidth } from '@/lib/typed-text'
import type { LapRecord } from '@/training/zones/segmentation'
import type { HeartRateWindow } from './corrected-heart-rate'

/** Stretches of a run whose heart rate is to be corrected, in seconds since its start */

/** In order; those that touch or overlap become one. */
export function mergeCorrectionWindows(windows: readonly CorrectionWindow[]): HeartRateWindow[] {
  const merged: HeartRateWindow[] = []
  const inOrder = windows
    .filter(({ fromSecond, toSecond }) => toSecond > fromSecond)
    .sort((a, b) => a.fromSecond - b.fromSecond)
  for (const { fromSecond, toSecond } of inOrder) {
    const last = merged.at(-1)
    if (last && fromSecond <= last.toSecond) last.toSecond = Math.max(last.toSecond, toSecond)
    else merged.push({ fromSecond, toSecond })
  }
  return merged
}

/** The seconds of a time such as 22:00 or 1:05:00; NaN if it isn't one */
function parseOffset(text: string): number {
  const fields = text.split(':').map(Number).reverse()
  const [seconds = NaN, minutes = NaN, hours = 0] = fields
  const isClock =
    fields.length <= 3 &&
    [seconds, minutes, hours].every((field) => Number.isInteger(field) && field >= 0) &&
    minutes < 60 &&
    seconds < 60
  return isClock ? hours * 3600 + minutes * 60 + seconds : NaN
}

/** Reads a typed stretch such as 22:00-34:45; null if it isn't one. */
export function parseCorrectionWindow(text: string | null | undefined): HeartRateWindow | null {
  const [fromSecond, toSecond, ...others] = toHalfWidth(text ?? '')
    .split(/[-–~]/)
    .map(parseOffset)
  return !others.length && toSecond! > fromSecond! ? { fromSecond: fromSecond!, toSecond: toSecond! } : null
}

export interface LapTimeWindow extends HeartRateWindow {
  /** From 1 */
  lapNumber: number
}

type TimedLap = Pick<
  LapRecord,
  'startTime' | 'timestamp' | 'totalElapsedTimeSeconds' | 'totalTimerTimeSeconds'
>

/** Each lap from its start to the start of the next; null without laps, or if a time is missing or out of order */
export function lapTimeWindows(laps: readonly TimedLap[]): LapTimeWindow[] | null {
  const last = laps.at(-1)
  if (!last) return null
  const starts = laps.map(({ startTime, timestamp }) => timestampMillis(startTime ?? timestamp) / 1000)
  const duration = Number(last.totalElapsedTimeSeconds ?? last.totalTimerTimeSeconds)
  const ends = [...starts.slice(1), starts.at(-1)! + duration]
  const windows = starts.map((start, index) => ({
    lapNumber: index + 1,
    fromSecond: start - starts[0]!,
    toSecond: ends[index]! - starts[0]!,
  }))
  return windows.every(({ fromSecond, toSecond }) => toSecond > fromSecond) ? windows : null
}
