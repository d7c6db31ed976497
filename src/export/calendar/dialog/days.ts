/*
 * Turns a named choice of days into a date range relative to today, and checks a range before it
 * is exported. Both ends of a range are included, which is why the offsets below are one less than
 * the number of days.
 */
import { addMonths, mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { countDays, type DayRange } from '../content/words'
import type { Layout } from '../pages/layouts'

/** Which days are exported */

interface DayChoice {
  value: string
  label: string
  /** The default layout for these days */
  layout: Layout
  days: (today: DateKey) => DayRange
}

/**
 * next is the first day after the range. For February 2024 it is 2024-03-01, which gives
 * 2024-02-29 without knowing the month's length.
 */
const until = (dateFrom: DateKey, next: DateKey): DayRange => ({ dateFrom, dateTo: shiftDateKey(next, -1) })

export const DAY_CHOICES = [
  {
    value: 'week',
    label: '本周',
    layout: 'cards',
    days: (today) => until(mondayOf(today), shiftDateKey(mondayOf(today), WEEK_LENGTH)),
  },
  {
    value: 'month',
    label: '本月',
    layout: 'month',
    days: (today) => until(`${today.slice(0, 7)}-01`, `${addMonths(today.slice(0, 7), 1)}-01`),
  },
  {
    value: 'last4',
    label: '最近 4 周',
    layout: 'cards',
    // 27 days back plus today make 28, or 4 weeks.
    days: (today) => ({ dateFrom: shiftDateKey(today, -27), dateTo: today }),
  },
  {
    value: 'next8',
    label: '接下来 8 周',
    layout: 'cards',
    days: (today) => ({ dateFrom: today, dateTo: shiftDateKey(today, 55) }),
  },
  {
    value: 'year',
    label: '今年',
    layout: 'summary',
    days: (today) => ({ dateFrom: `${today.slice(0, 4)}-01-01`, dateTo: today }),
  },
] as const satisfies readonly DayChoice[]

export type DayChoiceKey = (typeof DAY_CHOICES)[number]['value'] | 'custom'

const MAX_DAYS = 366

/** Why these days can't be exported; empty if they can */
export function daysProblem({ dateFrom, dateTo }: DayRange): string {
  // Empty dates must be caught first, as the later checks compare and count real days.
  if (!dateFrom || !dateTo) return '请选择开始和结束日期'
  if (dateTo < dateFrom) return '结束日期不能早于开始日期'
  return countDays({ dateFrom, dateTo }) > MAX_DAYS ? `最多支持 ${MAX_DAYS} 天` : ''
}
