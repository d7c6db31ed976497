/*
 * Gives training days their display state, one date at a time or as a strip ending today.
 */
import { shiftDateKey, type DateKey } from '@/lib/time'

export type StrengthDayState = 'done' | 'today' | 'missed' | 'plan'

export const STRENGTH_DAY_STATE_LABELS: Readonly<Record<StrengthDayState, string>> = {
  done: '练完',
  today: '今天',
  missed: '没记',
  plan: '计划',
}

/**
 * A logged day is done even if it lies ahead; the rest needs date keys that sort in calendar
 * order.
 */
export function strengthDayState(date: DateKey, today: DateKey, logged: boolean): StrengthDayState {
  if (logged) return 'done'
  if (date === today) return 'today'
  return date < today ? 'missed' : 'plan'
}

export interface StrengthStripDay {
  date: DateKey
  state: 'done' | 'missed' | null
}

/** The last `count` days up to today, oldest first */
export function strengthDayStrip(
  today: DateKey,
  count: number,
  done: ReadonlySet<DateKey>,
  missed: ReadonlySet<DateKey>,
): StrengthStripDay[] {
  return Array.from({ length: count }, (_, index) => {
    // With a count of 7, index 0 shifts by -6 and index 6 by 0, which is today.
    const date = shiftDateKey(today, index + 1 - count)
    return { date, state: done.has(date) ? 'done' : missed.has(date) ? 'missed' : null }
  })
}
