/*
 * Reads the days of a drafted plan and gathers them into weeks, each with its span and total
 * distance. Malformed days aren't dropped but become days without a date or sessions, so the
 * numbering stays intact. The grouping goes through the days in the order given.
 */
import { isRecord, sumOf, trimmedText } from '@/lib/checks'
import { daysBetween, isDateKey, mondayOf, type DateKey } from '@/lib/time'
import { formatWeekdayShortDate, slashDate } from '@/training/format'
import { readSessions, type DraftSession } from './draft-session'

/** The days of a drafted plan, week by week */

export interface DraftDay {
  /** 周六 12/26 */
  label: string
  date: DateKey | null
  /** Empty on a rest day */
  sessions: readonly DraftSession[]
}

export interface DraftWeek {
  key: string
  /** 12/28–1/3 */
  span: string
  km: number
  days: readonly DraftDay[]
}

export function readDay(value: unknown, index: number): DraftDay {
  const day = isRecord(value) ? value : {}
  // Text that isn't a valid date can still be the label. If there is none, the position is used:
  // index 2 becomes 第 3 天.
  const date = isDateKey(day.date) ? day.date : null
  const isResting = day.isRestDay === true || day.is_rest_day === true
  return {
    label: date ? formatWeekdayShortDate(date) : trimmedText(day.date) || `第 ${index + 1} 天`,
    date,
    sessions: isResting ? [] : readSessions(day.sessions, date),
  }
}

/** 12/28–1/3 */
export const spanOf = (dates: readonly DateKey[]): string =>
  [...new Set([...dates.slice(0, 1), ...dates.slice(-1)])].map(slashDate).join('–')

export function groupIntoWeeks(days: readonly DraftDay[]): DraftWeek[] {
  const weeks = new Map<string, DraftDay[]>()
  const first = days.find(({ date }) => date)?.date
  // Dates less than seven days after the first stay in one group even across a Monday, so Thursday
  // to the next Tuesday is one week, not two.
  const isShort = first && days.every(({ date }) => !date || daysBetween(first, date) < 7)
  // A day without a date belongs to the week of the day before it.
  let key = isShort || !first ? '' : mondayOf(first)
  for (const day of days) {
    if (day.date && !isShort) key = mondayOf(day.date)
    weeks.set(key, [...(weeks.get(key) ?? []), day])
  }
  // A Map keeps the order of insertion, so the weeks come in the order of their first days.
  return [...weeks].map(([key, own]) => ({
    key,
    span: spanOf(own.flatMap(({ date }) => date ?? [])),
    km: sumOf(own.flatMap(({ sessions }) => sessions.map(({ km }) => km))),
    days: own,
  }))
}
