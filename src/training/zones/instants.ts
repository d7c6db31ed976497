import { shiftDateKey, timestampMillis } from '@/lib/time'

/** Timestamps as devices write them; a long run has thousands. */

const DATE_TIME = /^\d{4}-\d\d-\d\dT(?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d{1,9})?)?(?:Z|[+-]\d\d:\d\d)?$/

/** The last valid date, kept because a recording rarely has more than one */
let realDay = '1970-01-01'

/** Chrome's `Date.parse` takes 30 February for 2 March. */
function hasRealDay(text: string): boolean {
  if (text.startsWith(realDay)) return true
  const day = text.slice(0, 10)
  if (shiftDateKey(day, 0) !== day) return false
  realDay = day
  return true
}

/** Whether a valid timestamp has a time zone or is an epoch number */
export const isUnambiguousTime = (value: unknown): boolean =>
  typeof value !== 'string' || value[10] !== 'T' || value.endsWith('Z') || '+-'.includes(value.at(-6)!)

/**
 * Milliseconds since 1970 of an ISO 8601 date-time or of an epoch number; NaN for anything else. A time without a zone
 * is read as if it were UTC.
 */
export function instantMillis(value: unknown): number {
  if (typeof value === 'number') return timestampMillis(value)
  if (typeof value !== 'string') return NaN
  if (!DATE_TIME.test(value)) return /^\d+$/.test(value) ? timestampMillis(value) : NaN
  if (!hasRealDay(value)) return NaN
  return Date.parse(isUnambiguousTime(value) ? value : `${value}Z`)
}
