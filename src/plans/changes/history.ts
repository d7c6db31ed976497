import type { PlanDay } from '@/lib/api/plan-skeleton'
import { isRecord, trimmedText } from '@/lib/checks'
import { isDateKey, momentMillis, type DateKey } from '@/lib/time'
import { adjustmentSourceLabel, describeDaySessions, formatAdjustmentTime } from './adjustments'

/** One change of a plan: who made it, when and why, and what each of its days held before. */
interface PlanChange {
  source: string
  time: string
  reason: string
  days: { date: DateKey; before: string; after: string }[]
}

const sessionsOf = (day: unknown) => describeDaySessions(isRecord(day) ? (day as unknown as PlanDay) : {})

/** The newest first */
export function planHistory(adjustments: readonly unknown[]): PlanChange[] {
  return adjustments
    .filter(isRecord)
    .map(({ source, at, reason, days }) => ({
      source: adjustmentSourceLabel(trimmedText(source)),
      at: trimmedText(at),
      reason: trimmedText(reason),
      days: (Array.isArray(days) ? days : []).filter(isRecord).flatMap((day) => {
        const date = trimmedText(day.date).slice(0, 10)
        return isDateKey(date) ? { date, before: sessionsOf(day.before), after: sessionsOf(day.after) } : []
      }),
    }))
    .filter(({ days }) => days.length)
    .sort((one, other) => (momentMillis(other.at) || 0) - (momentMillis(one.at) || 0))
    .map(({ at, ...change }) => ({ ...change, time: formatAdjustmentTime(at) }))
}
