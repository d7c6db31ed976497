import type { PlanDay } from '@/lib/api/plan-skeleton'
import { isRecord, trimmedText } from '@/lib/checks'
import { isDateKey, momentMillis, type DateKey } from '@/lib/time'
import { adjustmentSourceLabel, describeDaySessions, formatAdjustmentTime } from './adjustments'

/** One change of a plan: how, when and why it was made, and the changed days before and after */
interface PlanChange {
  source: string
  time: string
  reason: string
  days: { date: DateKey; before: string; after: string }[]
}

type ChangedDays = readonly Record<string, unknown>[]
const daysOf = (adjustment: unknown): ChangedDays =>
  isRecord(adjustment) && Array.isArray(adjustment.days) ? adjustment.days.filter(isRecord) : []
const dateOf = ({ date }: Record<string, unknown>) => trimmedText(date).slice(0, 10)

/** The sessions of `day` that `other` doesn't have, as JSON */
function without(day: unknown, other: unknown): string[] {
  const textsOf = (one: unknown) =>
    (isRecord(one) && Array.isArray(one.sessions) ? one.sessions : []).map((each) => JSON.stringify(each))
  const others = textsOf(other)
  return textsOf(day).filter((text) => !others.includes(text))
}
const wasMoved = (from: Record<string, unknown>, to: Record<string, unknown>): boolean => {
  const come = without(to.after, to.before)
  return without(from.before, from.after).some((text) => come.includes(text))
}

/**
 * The day itself and all days connected with it by moved sessions, directly or through other days. If only one of them
 * were restored, a session would be lost or be on two days. The given day comes last, so that nothing is taken away
 * from it before the others are restored.
 */
export function daysToRestoreTogether(date: DateKey, adjustments: readonly unknown[]): DateKey[] {
  const together = [date]
  // The loop also reaches the days that are added meanwhile.
  for (const known of together)
    for (const days of adjustments.map(daysOf)) {
      const day = days.find((one) => dateOf(one) === known)
      const others = days.filter((one) => day && (wasMoved(one, day) || wasMoved(day, one))).map(dateOf)
      together.push(...others.filter((other) => !together.includes(other)))
    }
  return together.reverse()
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
      days: daysOf({ days }).flatMap((day) => {
        const date = dateOf(day)
        return isDateKey(date) ? { date, before: sessionsOf(day.before), after: sessionsOf(day.after) } : []
      }),
    }))
    .filter(({ days }) => days.length)
    .sort((one, other) => (momentMillis(other.at) || 0) - (momentMillis(one.at) || 0))
    .map(({ at, ...change }) => ({ ...change, time: formatAdjustmentTime(at) }))
}
