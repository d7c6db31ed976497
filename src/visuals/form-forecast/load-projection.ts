import { shiftDateKey, weekdayIndex, type DateKey } from '@/lib/time'

/** Fitness is the average load of the last weeks, fatigue that of the last days. */

export interface LoadState {
  /** Fitness */
  ctl: number
  /** Fatigue */
  atl: number
}

export interface LoadPoint extends LoadState {
  /** Form: how far fitness is above fatigue */
  tsb: number
}

/** Over how many days fitness and fatigue average the load */
interface Memory {
  ctlDays: number
  atlDays: number
}

export const LOAD_TIME_CONSTANTS: Memory = { ctlDays: 42, atlDays: 7 }

/** The state after one more day with this load */
export function nextLoadState(
  { ctl, atl }: LoadState,
  load: number,
  { ctlDays, atlDays }: Memory,
): LoadPoint {
  const fitness = ctl + (load - ctl) / Math.max(1, ctlDays)
  const fatigue = atl + (load - atl) / Math.max(1, atlDays)
  return { ctl: fitness, atl: fatigue, tsb: fitness - fatigue }
}

export interface ProjectionInput extends Memory {
  /** Oldest first; the last is today's. */
  history: readonly LoadState[]
  /** The usual load of each weekday, from Monday */
  weekly: readonly (number | null | undefined)[]
  todayIso: DateKey
  horizonDays: number
}

/**
 * Less load than usual for `startDays` days, at the beginning of the coming days (`head`) or at their end (`tail`).
 * With `head`, a negative `cutPercent` means more load.
 */
export interface LoadChange {
  cutPercent: number
  startDays: number
  window: 'head' | 'tail'
}

const MIN_SHARE = 0.2

/** The share of the usual load on the day that is `ahead` days from today and `remaining` days before the end */
function shareOn(ahead: number, remaining: number, { cutPercent, startDays, window }: LoadChange): number {
  const cut = cutPercent / 100
  if (window === 'head') return ahead <= startDays ? Math.max(MIN_SHARE, 1 - cut) : 1
  if (cut <= 0 || remaining >= startDays) return 1
  // The cut grows over the first half of its days.
  return 1 - cut * Math.min(1, (startDays - remaining) / Math.max(2, startDays / 2))
}

/** Projects fitness and fatigue for each coming day, with the usual load or with a change to it. */
export function projectTrainingLoad(
  { history, weekly, todayIso, horizonDays, ...memory }: ProjectionInput,
  change?: LoadChange,
): LoadPoint[] {
  const days = Math.max(1, Math.round(horizonDays))
  let state: LoadState = history.at(-1) ?? { ctl: 0, atl: 0 }
  return Array.from({ length: days }, (_, index) => {
    const ahead = index + 1
    const usual = weekly[weekdayIndex(shiftDateKey(todayIso, ahead))] ?? 0
    const point = nextLoadState(state, usual * (change ? shareOn(ahead, days - ahead, change) : 1), memory)
    state = point
    return point
  })
}
