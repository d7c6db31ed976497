import { trimmedText } from '@/lib/checks'
import { isRecord, sumOf } from '@/lib/checks'
import { daysBetween, isDateKey, mondayOf, type DateKey } from '@/lib/time'
import { formatWeekdayShortDate, slashDate } from '@/training/format'
import { readSessions, type DraftSession } from './draft-session'

/** The days of a drafted plan, week by week */

export interface DraftDay {
  /** 周六 12/26 */
  label: string
  date: DateKey | null
  /** None on a day of rest */
  sessions: readonly DraftSession[]
}

export interface DraftWeek {
  key: string
  /** 12/28–1/3 */
  span: string
  km: number
  days: readonly DraftDay[]
}

export function readDay(value: unknown, place: number): DraftDay {
  const day = isRecord(value) ? value : {}
  const date = isDateKey(day.date) ? day.date : null
  const isResting = day.isRestDay === true || day.is_rest_day === true
  return {
    label: date ? formatWeekdayShortDate(date) : trimmedText(day.date) || `第 ${place + 1} 天`,
    date,
    sessions: isResting ? [] : readSessions(day.sessions, date),
  }
}

export function toWeeks(days: readonly DraftDay[]): DraftWeek[] {
  const weeks = new Map<string, DraftDay[]>()
  const first = days[0]?.date
  const isShort = first && days.every(({ date }) => date && daysBetween(first, date) < 7)
  for (const day of days) {
    const key = isShort || !day.date ? '' : mondayOf(day.date)
    weeks.set(key, [...(weeks.get(key) ?? []), day])
  }
  return [...weeks].map(([key, own]) => ({
    key,
    span: [...new Set([own[0]!, own.at(-1)!].flatMap(({ date }) => (date ? slashDate(date) : [])))].join('–'),
    km: sumOf(own.flatMap(({ sessions }) => sessions.map(({ km }) => km))),
    days: own,
  }))
}
