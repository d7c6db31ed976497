/*
 * Holds the intensity names, the arithmetic on day ranges and the number formats that the exports
 * share. Ranges include both end days, and date keys are compared as strings, which gives date
 * order because they are written year first. weeksOf returns whole weeks that can reach beyond the
 * range, so a caller that needs just the range's days cuts them with intersectDays.
 */
import { daysBetween, mondayOf, monthDayLabel, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import type { IntensityClass } from '@/training/zones/anchors'
import { ZONE_KEYS, zoneCssVar, zoneName } from '@/training/workout/zone-names'

/** Intensities, days and figures, for all exports */

// ---- Intensity ----

const classOf = (zone: string) => zoneCssVar(zone).replace('--intensity-', '') as IntensityClass

/** From easy to hard; an unknown intensity has no name. */
export const ZONE_LABELS = Object.fromEntries(
  ZONE_KEYS.map((zone) => [classOf(zone), zoneName(zone, 'RUNNING_PACE')]),
) as Partial<Record<IntensityClass, string>>

/**
 * Object.keys keeps the order of insertion for these names, so this list follows ZONE_KEYS.
 */
export const INTENSITIES = Object.keys(ZONE_LABELS) as IntensityClass[]

// ---- Days ----

export interface DayRange {
  dateFrom: DateKey
  dateTo: DateKey
}

export const countDays = ({ dateFrom, dateTo }: DayRange): number => daysBetween(dateFrom, dateTo) + 1

/**
 * A range that ends before it starts gives an empty list, not an error.
 */
export const daysOf = (range: DayRange): DateKey[] =>
  Array.from({ length: Math.max(0, countDays(range)) }, (_, index) => shiftDateKey(range.dateFrom, index))

/** The whole weeks, from Monday on, that contain the range */
export function weeksOf({ dateFrom, dateTo }: DayRange): DayRange[] {
  const first = mondayOf(dateFrom)
  // From Wednesday 6 to Tuesday 12 March 2024, first is Monday the 4th; 8 days lie between it and
  // the end, so the count is 1 + 1 = 2.
  const count = Math.floor(daysBetween(first, dateTo) / WEEK_LENGTH) + 1
  return Array.from({ length: Math.max(0, count) }, (_, index) => {
    const monday = shiftDateKey(first, index * WEEK_LENGTH)
    return { dateFrom: monday, dateTo: shiftDateKey(monday, WEEK_LENGTH - 1) }
  })
}

const monthOf = (date: DateKey) => date.slice(0, 7)

/** The range, divided into months */
export function monthsOf(range: DayRange): DayRange[] {
  const months = new Map<string, DayRange>()
  for (const date of daysOf(range)) {
    const month = months.get(monthOf(date))
    // Days come in ascending order, so the last one written is the end of the month's part.
    if (month) month.dateTo = date
    else months.set(monthOf(date), { dateFrom: date, dateTo: date })
  }
  return [...months.values()]
}

/**
 * Ranges that don't overlap give one whose dateTo is before its dateFrom, which daysOf treats as
 * empty.
 */
export const intersectDays = ({ dateFrom, dateTo }: DayRange, other: DayRange): DayRange => ({
  dateFrom: dateFrom > other.dateFrom ? dateFrom : other.dateFrom,
  dateTo: dateTo < other.dateTo ? dateTo : other.dateTo,
})

export const isWithinDays =
  ({ dateFrom, dateTo }: DayRange) =>
  ({ date }: { date: DateKey }) =>
    date >= dateFrom && date <= dateTo

/** 3月4日 – 10日, 3月28日 – 4月3日, 2024年12月30日 – 2025年1月5日 */
export function rangeText({ dateFrom, dateTo }: DayRange): string {
  const isOneYear = dateFrom.slice(0, 4) === dateTo.slice(0, 4)
  const withYear = (date: DateKey) => (isOneYear ? '' : `${date.slice(0, 4)}年`) + monthDayLabel(date)
  if (dateFrom === dateTo) return withYear(dateFrom)
  const end = monthOf(dateFrom) === monthOf(dateTo) ? `${Number(dateTo.slice(8))}日` : withYear(dateTo)
  return `${withYear(dateFrom)} – ${end}`
}

/** The same for a heading, with the year if it isn't the current one: 2025年3月4日 – 10日 */
export function headingRangeText({ today, ...range }: DayRange & { today: DateKey }): string {
  const text = rangeText(range)
  const year = range.dateFrom.slice(0, 4)
  // A range across two years already begins with its year, so it isn't added again.
  return year === today.slice(0, 4) || text.startsWith(year) ? text : `${year}年${text}`
}

// ---- Figures ----

/** 12.3, and 0.85 below a kilometre */
export const kmText = (km: number): string => km.toFixed(km > 0 && km < 1 ? 2 : 1)

/** 55 分钟, 1 小时 5 分; empty for 0 */
export function timeText(seconds: number): string {
  const whole = Math.round(seconds)
  if (whole <= 0) return ''
  const [hours, minutes] = [Math.floor(whole / 3600), Math.round((whole % 3600) / 60)]
  // Rounding can fill up the hour: 7170 seconds are 1 hour and 59.5 minutes, which becomes 2 小时
  // and not 1 小时 60 分. Below, 20 seconds round to 0 minutes but show as 1 分钟.
  if (minutes === 60) return `${hours + 1} 小时`
  return hours ? `${hours} 小时 ${minutes} 分` : `${Math.max(1, minutes)} 分钟`
}

export const joined = (...parts: unknown[]): string => parts.filter(Boolean).join(' · ')
