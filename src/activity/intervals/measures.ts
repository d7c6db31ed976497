import { positiveNumberOrNull } from '@/lib/checks'
import { formatClockDuration } from '@/training/format'

/** Measured values as the tables of an activity show them; null if they are missing */

type MaybeNumber = number | null | undefined

/** 800 米, 1.01 公里 */
export function lengthText(metres: MaybeNumber): string | null {
  const length = positiveNumberOrNull(metres)
  if (!length) return null
  return Math.round(length) < 1000 ? `${Math.round(length)} 米` : `${(length / 1000).toFixed(2)} 公里`
}

/** 3:54 or 1:05:09 */
export const clockText = (seconds: MaybeNumber): string | null =>
  positiveNumberOrNull(seconds) ? formatClockDuration(seconds) : null

export const countText = (value: MaybeNumber): string | null =>
  positiveNumberOrNull(value) ? String(Math.round(value!)) : null
