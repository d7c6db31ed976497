/*
 * Turns the daily training records into the cells of a ring calendar, a flat list with seven cells
 * for each ring. For a month or a quarter a ring is a week and a cell is one date. For a year a
 * ring is a month, and a cell gathers all trained days of that month that fall on the same
 * weekday. Both ways take their range from the same helpers as `ringRangeStart`, which callers can
 * use to find the first day shown.
 */
import type { LoadTrendDay } from '@/lib/api/schedule'
import {
  addMonths,
  mondayOf,
  monthDayWithYear,
  otherYear,
  monthLabel,
  shiftDateKey,
  WEEK_LENGTH,
  weekdayIndex,
  type DateKey,
} from '@/lib/time'
import type { IntensityClass } from '@/training/zones/anchors'
import {
  dayLabel,
  opacityForShare,
  PURPOSE_LABELS,
  trainingDays,
  WEEKDAY_LABELS,
  weekLabel,
  type KnownDay,
} from '@/training/load/training-days'
import { datesFrom } from '@/training/load/training-weeks'

/** A calendar like the rings of a tree: the oldest week or month is the innermost ring. Weekdays run clockwise. */

export type RingPeriod = 'month' | 'quarter' | 'year'

/**
 * The number of rings: weeks for `month` and `quarter`, months for `year`.
 */
export const RING_COUNTS: Record<RingPeriod, number> = { month: 5, quarter: 13, year: 12 }
/** How far back the outermost ring may lie, in weeks; for `year` in months */
export const RING_MAX_OFFSET: Record<RingPeriod, number> = { month: 104, quarter: 104, year: 24 }

export interface RingCell {
  /** 0 is the innermost and oldest. */
  ring: number
  /** 0 for Monday */
  weekday: number
  /** Null without known training */
  key: IntensityClass | null
  /**
   * The result of `opacityForShare`, or 0 without a key. The share is the day's load against the
   * heaviest load, or in a year the cell's trained days against those of the fullest cell.
   */
  weight: number
  /**
   * Set for week rings only; the cells of a year leave both this and `unknown` false.
   */
  future: boolean
  unknown: boolean
  /**
   * One date for a week ring, none if it is in the future. In a year, the trained days that the
   * cell stands for, possibly none.
   */
  dates: DateKey[]
  label: string
}

export interface RingCalendar {
  rings: number
  /** From the innermost ring outwards, seven for each ring */
  cells: RingCell[]
  /**
   * Counts only days with a purpose inside the rings shown, not all the days passed in.
   */
  trainedDays: number
  innerLabel: string
  outerLabel: string
}

const outerMonday = (today: DateKey, offset: number) => shiftDateKey(mondayOf(today), -offset * WEEK_LENGTH)

/**
 * Months as YYYY-MM, oldest first. On 2026-03-11 with offset 0, ring 0 is eleven months back,
 * 2025-04, and ring 11 is 2026-03.
 */
const monthsShown = (today: DateKey, offset: number): string[] => {
  const outer = addMonths(today.slice(0, 7), -offset)
  return Array.from({ length: RING_COUNTS.year }, (_, ring) => addMonths(outer, ring + 1 - RING_COUNTS.year))
}

/**
 * The first day of the innermost ring. On Wednesday 2026-03-11 with offset 0, `month` goes back
 * four weeks from Monday 2026-03-09 to 2026-02-09, and `year` gives 2025-04-01.
 */
export function ringRangeStart(today: DateKey, period: RingPeriod, offset: number): DateKey {
  if (period === 'year') return `${monthsShown(today, offset)[0]}-01`
  return shiftDateKey(outerMonday(today, offset), (1 - RING_COUNTS[period]) * WEEK_LENGTH)
}

export const ringCalendarCells = (
  days: readonly LoadTrendDay[],
  today: DateKey,
  period: RingPeriod,
  offset = 0,
): RingCalendar =>
  period === 'year' ? monthRings(days, today, offset) : weekRings(days, today, period, offset)

// ---- One ring for each week ----

function stateText(day: KnownDay): string {
  if (!day.purpose) return '没练'
  const km = day.km > 0 ? ` · ${day.km.toFixed(1)} 公里` : ''
  const load = day.load > 0 ? ` · 负荷 ${Math.round(day.load)}` : ''
  return PURPOSE_LABELS[day.purpose] + km + load
}

function weekRings(
  days: readonly LoadTrendDay[],
  today: DateKey,
  period: RingPeriod,
  offset: number,
): RingCalendar {
  const { known, heaviestLoad } = trainingDays(days)
  const first = ringRangeStart(today, period, offset)
  const rings = RING_COUNTS[period]
  // The dates are consecutive and start on a Monday, which is why the index alone gives ring and
  // weekday: index 16 is ring 2, weekday 2, a Wednesday.
  const cells = datesFrom(first, rings * WEEK_LENGTH).map((date, index): RingCell => {
    const future = date > today
    // A future day is never looked up, so it stays blank even if a record exists for it.
    const day = future ? undefined : known.get(date)
    // A known day without a purpose is a rest day. It has no key either, but unlike a day without
    // a record it isn't marked `unknown`.
    const key = day?.purpose ?? null
    const state = day ? stateText(day) : future ? '还没到' : '没有记录'
    return {
      ring: Math.floor(index / WEEK_LENGTH),
      weekday: index % WEEK_LENGTH,
      key,
      weight: day && key ? opacityForShare(day.load / heaviestLoad) : 0,
      future,
      unknown: !future && !day,
      dates: future ? [] : [date],
      label: `${otherYear(mondayOf(date), '年', today)}${weekLabel(mondayOf(date))} · ${dayLabel(date)} · ${state}`,
    }
  })
  const labelOf = (monday: DateKey) => `${monthDayWithYear(monday, today)} 那周`
  return {
    rings,
    cells,
    trainedDays: cells.filter(({ key }) => key).length,
    innerLabel: labelOf(first),
    outerLabel: offset ? labelOf(outerMonday(today, offset)) : '本周',
  }
}

// ---- One ring for each month ----

function mostFrequent(purposes: readonly IntensityClass[]): IntensityClass | null {
  const counts = new Map<IntensityClass, number>()
  for (const purpose of purposes) counts.set(purpose, (counts.get(purpose) ?? 0) + 1)
  // For an empty list this is -Infinity, which matches no count, so the result is null. On a tie
  // the purpose that came first in the list wins, because a Map keeps its order of insertion.
  const most = Math.max(...counts.values())
  return [...counts].find(([, count]) => count === most)?.[0] ?? null
}

function monthRings(days: readonly LoadTrendDay[], today: DateKey, offset: number): RingCalendar {
  const months = monthsShown(today, offset)
  // Each slot needs an array of its own, since days are pushed into it below.
  const slots = months.flatMap((month) =>
    Array.from({ length: WEEK_LENGTH }, () => ({ month, trained: [] as KnownDay[] })),
  )
  for (const day of trainingDays(days).known.values()) {
    // Rest days and days outside the twelve months get -1 and are skipped. With 2026-03 as ring
    // 11, Wednesday 2026-03-11 goes to slot 11 × 7 + 2 = 79.
    const ring = day.purpose ? months.indexOf(day.date.slice(0, 7)) : -1
    if (ring >= 0) slots[ring * WEEK_LENGTH + weekdayIndex(day.date)]!.trained.push(day)
  }
  // The fullest slot sets the scale: if it holds 4 days, a slot with 2 gets a share of 0.5.
  const most = Math.max(1, ...slots.map(({ trained }) => trained.length))
  const cells = slots.map(({ month, trained }, index): RingCell => {
    const weekday = index % WEEK_LENGTH
    const key = mostFrequent(trained.flatMap(({ purpose }) => purpose ?? []))
    const state = key ? `练了 ${trained.length} 次 · 多数是${PURPOSE_LABELS[key]}` : '没练'
    return {
      ring: Math.floor(index / WEEK_LENGTH),
      weekday,
      key,
      weight: key ? opacityForShare(trained.length / most) : 0,
      future: false,
      unknown: false,
      dates: trained.map(({ date }) => date),
      label: `${monthLabel(month)}的${WEEKDAY_LABELS[weekday]} · ${state}`,
    }
  })
  return {
    rings: months.length,
    cells,
    trainedDays: slots.reduce((sum, { trained }) => sum + trained.length, 0),
    innerLabel: monthLabel(months[0]!),
    outerLabel: offset ? monthLabel(months.at(-1)!) : '本月',
  }
}
