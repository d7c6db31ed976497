import { twoDigits } from '@/lib/durations'
import {
  daysBetween,
  isDateKey,
  mondayOf,
  monthWeekStarts,
  shiftDateKey,
  WEEK_LENGTH,
  WEEKDAY_SHORT_LABELS,
  weekdayIndex,
  type DateKey,
} from '@/lib/time'
import { SLOT_TEXTS } from '@/training/workout/time-place'

/** For choosing a day on a calendar page, and a time on a dial of twelve hours */

// ---- The day ----

/** 3/2 周日 */
export function dateChipLabel(date: string): string {
  if (!isDateKey(date)) return '选日期'
  return `${Number(date.slice(5, 7))}/${Number(date.slice(8))} 周${WEEKDAY_SHORT_LABELS[weekdayIndex(date)]}`
}

export const monthOf = (date: DateKey): string => date.slice(0, 7)
export { addMonths as shiftMonth } from '@/lib/time'

export function monthTitle(month: string): string {
  const [year, number] = month.split('-')
  return `${year} 年 ${Number(number)} 月`
}

export interface MonthCell {
  date: DateKey
  /** Of the month */
  day: number
  /** Belongs to the month before or after the one that is shown */
  outside: boolean
}

const weekCells = (monday: DateKey, isOutside: (date: DateKey) => boolean): MonthCell[] =>
  Array.from({ length: WEEK_LENGTH }, (_, weekday) => {
    const date = shiftDateKey(monday, weekday)
    return { date, day: Number(date.slice(8)), outside: isOutside(date) }
  })

/** The weeks that touch the month, from Monday */
export const monthGrid = (month: string): MonthCell[][] =>
  monthWeekStarts(month).map((monday) => weekCells(monday, (date) => monthOf(date) !== month))

/** All weeks that contain a day from `first` to `last` */
export function weekGrid(first: DateKey, last: DateKey): MonthCell[][] {
  const monday = mondayOf(first)
  const count = Math.floor(daysBetween(monday, last) / WEEK_LENGTH) + 1
  return Array.from({ length: count }, (_, week) =>
    weekCells(shiftDateKey(monday, week * WEEK_LENGTH), () => false),
  )
}

// ---- The time ----

/** `TIME` comes with a time of day. */
export type PlanSlot = 'AM' | 'PM' | 'TIME' | 'UNSPECIFIED'

export const MINUTE_CHOICES = [0, 15, 30, 45]

export function parseHourMinute(text: string): { hour: number; minute: number } | null {
  const [, hour, minute] = /^(\d{2}):(\d{2})$/.exec(text) ?? []
  return hour && minute ? { hour: Number(hour), minute: Number(minute) } : null
}
export const formatHourMinute = (hour: number, minute: number) => `${twoDigits(hour)}:${twoDigits(minute)}`

export const slotTimeLabel = (slot: PlanSlot, time: string): string =>
  slot === 'TIME' && parseHourMinute(time) ? time : (SLOT_TEXTS[slot] ?? '不定时间')

export const hourChoices = (afternoon: boolean): number[] =>
  Array.from({ length: 12 }, (_, hour) => hour + (afternoon ? 12 : 0))

export const twelveHourLabel = (hour: number): string => String(hour % 12 || 12)

/** Clockwise from the top, in per cent of the dial's box */
export function dialPosition(index: number, count: number, radius = 40): { left: number; top: number } {
  const angle = (2 * Math.PI * index) / count
  return { left: 50 + radius * Math.sin(angle), top: 50 - radius * Math.cos(angle) }
}
