/*
 * Formats distances and durations for chat texts, with an empty string or a dash for unusable
 * numbers.
 */
import { formatClock, formatHoursClock } from '@/lib/durations'

/** Distances and times as plain text */

type MaybeNumber = number | null | undefined
/**
 * Also rejects NaN and infinity.
 */
const isPositive = (value: MaybeNumber): value is number => Number.isFinite(value) && value! > 0

/** 5, 5.3 */
const short = (value: number) => String(Number(value.toFixed(1)))

/** 400 米, 12.4 公里 */
export function chatDistanceText(km: MaybeNumber): string {
  if (!isPositive(km)) return ''
  return km < 1 ? `${Math.round(km * 1000)} 米` : `${short(km)} 公里`
}

/** 1:05:09 or 5:09 */
export function chatDurationText(seconds: MaybeNumber): string {
  if (!isPositive(seconds)) return ''
  // Rounds first, so 3599.6 seconds already count as an hour.
  return Math.round(seconds) < 3600 ? formatClock(seconds) : formatHoursClock(seconds)
}

/** 5, 5.3; a dash if it isn't known */
export const kmShortText = (km: MaybeNumber): string => (Number.isFinite(km) ? short(km!) : '-')
