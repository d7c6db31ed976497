import { formatClock, formatHoursClock } from '@/lib/durations'
import {
  isDateKey,
  momentMillis,
  monthDayWithYear,
  otherYear,
  toDateKey,
  todayKey,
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
export const formatEntryDate = (key: DateKey, currentYear = zonedDateParts().year): string =>
  isDateKey(key) ? `${monthDayWithYear(key, String(currentYear))} ${weekdayName(key)}` : key

/** 3/7 */
export const slashDate = (key: DateKey): string => key.slice(5).split('-').map(Number).join('/')

/** 3/7; in another year 2024/3/7 */
export const slashDateWithYear = (key: DateKey): string =>
  isDateKey(key) ? otherYear(key, '/') + slashDate(key) : key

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

/** 03/07; in another year than today, or than the day before it in the text, 2024/03/07 */
export const formatShortDateWithYear = (key: DateKey | null | undefined, before = todayKey()): string =>
  isDateKey(key) ? otherYear(key, '/', before) + formatShortDate(key) : (key ?? '')

/** 3/7 18:30, in another year 2024/3/7 18:30; empty for an invalid time */
export function formatShortDateTime(text: string | null | undefined): string {
  const time = zonedTimeOfDay(text ?? '').slice(0, 5)
  return time && `${slashDateWithYear(toDateKey(text!))} ${time}`
}

/** The day on which something happened, in the runner's time zone */
export const localDateOf = (text: string | null | undefined): DateKey =>
  toDateKey(text ?? '') || (text ?? '').slice(0, 10)

/** In milliseconds; 0 without a valid time */
export const parseTimestampMs = (text: string | null | undefined): number => momentMillis(text) || 0
