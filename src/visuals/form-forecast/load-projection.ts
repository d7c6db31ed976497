import { shiftDateKey, weekdayIndex, type DateKey } from '@/lib/time'

/** Fitness and fatigue: the load that the body is used to over weeks, and over days. */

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

/** In days, how long each remembers */
interface Memory {
  ctlDays: number
  atlDays: number
}

export const MEMORY: Memory = { ctlDays: 42, atlDays: 7 }

/** The day after, with its load */
export function nextLoadState(
  { ctl, atl }: LoadState,
  load: number,
  { ctlDays, atlDays }: Memory,
): LoadPoint {
  const fitness = ctl + (load - ctl) / Math.max(1, ctlDays)
  const fatigue = atl + (load - atl) / Math.max(1, atlDays)
  return { ctl: fitness, atl: fatigue, tsb: fitness - fatigue }
}

export interface Prospect extends Memory {
  /** Oldest first; the last is today's. */
  history: readonly LoadState[]
  /** What a usual day weighs, from Monday */
  weekly: readonly (number | null | undefined)[]
  todayIso: DateKey
  horizonDays: number
}

/** Days with less load than usual, or with more: at the beginning of what lies ahead, or at its end */
export interface LoadChange {
  cutPercent: number
  startDays: number
  window: 'head' | 'tail'
}

const LEAST_SHARE = 0.2

/** What share of a usual day is left, so many days ahead and before the end */
function shareOn(ahead: number, remaining: number, { cutPercent, startDays, window }: LoadChange): number {
  const cut = cutPercent / 100
  if (window === 'head') return ahead <= startDays ? Math.max(LEAST_SHARE, 1 - cut) : 1
  if (cut <= 0 || remaining >= startDays) return 1
  // Over the first half it comes in by and by.
  return 1 - cut * Math.min(1, (startDays - remaining) / Math.max(2, startDays / 2))
}

/** Every day to come, if the runner goes on as usual or changes that */
export function projectTrainingLoad(
  { history, weekly, todayIso, horizonDays, ...memory }: Prospect,
  change?: LoadChange,
): LoadPoint[] {
  const days = Math.max(1, Math.round(horizonDays))
  let state: LoadState = history.at(-1) ?? { ctl: 0, atl: 0 }
  return Array.from({ length: days }, (_, place) => {
    const ahead = place + 1
    const usual = weekly[weekdayIndex(shiftDateKey(todayIso, ahead))] ?? 0
    const point = nextLoadState(state, usual * (change ? shareOn(ahead, days - ahead, change) : 1), memory)
    state = point
    return point
  })
}
