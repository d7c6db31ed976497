import { formatClock, formatHoursClock } from '@/lib/durations'
import {
  isDateKey,
  momentMillis,
  monthDayLabel,
  toDateKey,
  WEEKDAY_SHORT_LABELS,
  weekdayIndex,
  zonedDateParts,
  zonedTimeOfDay,
  type DateKey,
} from '@/lib/time'

/** Days, times and numbers. A missing number is shown as a dash. */

/** 周五; empty for an invalid day */
export const weekdayName = (key: DateKey): string =>
  isDateKey(key) ? `周${WEEKDAY_SHORT_LABELS[weekdayIndex(key)]}` : ''

/** 3月7日 周五; in another year 2024年3月7日 周四 */
export function formatEntryDate(key: DateKey, currentYear = zonedDateParts().year): string {
  if (!isDateKey(key)) return key
  const year = Number(key.slice(0, 4))
  return `${year === currentYear ? '' : `${year}年`}${monthDayLabel(key)} ${weekdayName(key)}`
}

/** 3/7 */
export const slashDate = (key: DateKey): string => key.slice(5).split('-').map(Number).join('/')

/** 周五 3/7 */
export const formatWeekdayShortDate = (key: DateKey): string =>
  isDateKey(key) ? `${weekdayName(key)} ${slashDate(key)}` : key

type MaybeNumber = number | null | undefined

const orDash = (value: MaybeNumber, write: (value: number) => string): string =>
  Number.isFinite(value) ? write(value!) : '—'

/** 1:05:09 or 5:09 */
export const formatClockDuration = (seconds: MaybeNumber): string =>
  orDash(seconds, (time) => (Math.round(time) < 3600 ? formatClock(time) : formatHoursClock(time)))

export const formatDecimal2 = (value: MaybeNumber): string => orDash(value, (number) => number.toFixed(2))
export const formatOneDecimal = (value: MaybeNumber): string => orDash(value, (number) => number.toFixed(1))
export const formatRoundedInteger = (value: MaybeNumber): string =>
  orDash(value, (number) => String(Math.round(number)))

/** −24 with a real minus; dates and ranges keep their hyphens. */
export const withMinusSigns = (text: string): string => text.replace(/(^|\s)-(?=\d)/g, '$1−')

// ---- Times of notes and events ----

/** 03/07; text that doesn't begin with a date stays as it is. */
export const formatShortDate = (text: string | null | undefined): string =>
  (text ?? '').replace(/^\d{4}-(\d\d)-(\d\d).*$/s, '$1/$2')

/** 3/7 18:30; empty for an invalid time */
export function formatShortDateTime(text: string | null | undefined): string {
  const time = zonedTimeOfDay(text ?? '').slice(0, 5)
  return time && `${slashDate(toDateKey(text!))} ${time}`
}

/** The day on which something happened, in the runner's time zone */
export const localDateOf = (text: string | null | undefined): DateKey =>
  toDateKey(text ?? '') || (text ?? '').slice(0, 10)

/** In milliseconds; 0 without a valid time */
export const parseTimestampMs = (text: string | null | undefined): number => momentMillis(text) || 0
