import type { NativeMetrics } from '@/lib/api/records'

export type Pauses = NonNullable<NativeMetrics['pauseIntervals']>

/** How many seconds were paused between `from` and `to`, which are seconds since the start */
export function pausedSeconds(pauses: Pauses, from: number, to: number): number {
  let seconds = 0
  for (const { elapsedStartS, elapsedEndS } of pauses)
    seconds += Math.max(0, Math.min(elapsedEndS, to) - Math.max(elapsedStartS ?? Infinity, from)) || 0
  return seconds
}
