import { meanOf } from '@/lib/checks'
import type { WeekAmounts, WeekBucket } from '@/training/load/training-weeks'

/** This week's totals, beside the means of the eleven weeks before it. */

const MEASURES = [
  { label: '本周跑量', unit: '公里', digits: 1, amountOf: (week: WeekAmounts) => week.km },
  { label: '本周时长', unit: '小时', digits: 1, amountOf: (week: WeekAmounts) => week.minutes / 60 },
  { label: '本周练了', unit: '天', digits: 0, amountOf: (week: WeekAmounts) => week.daysTrained },
  // Some loads, such as those entered by hand, can't be added up, so in a week with training a load of 0 means unknown.
  {
    label: '本周负荷',
    unit: '',
    digits: 0,
    amountOf: ({ load, daysTrained }: WeekAmounts) => load || (daysTrained ? null : 0),
  },
] as const

export interface WeekFigure {
  label: string
  unit: string
  /** A dash if it isn't known */
  value: string
  /** 11 周均 36.0: the mean of the earlier weeks, as far as they are known; empty if none is */
  mean: string
  /** This week's total once all that is planned is done; empty if that adds nothing */
  planned: string
  /** One value for each known week, oldest first; this week's includes what is still planned */
  course: number[]
}

export const weekFigures = (weeks: readonly WeekBucket[], remaining: WeekAmounts): WeekFigure[] => {
  const thisWeek = weeks.at(-1)!
  return MEASURES.map(({ label, unit, digits, amountOf }) => {
    const known = (week: WeekBucket) => (week.knownDays ? amountOf(week) : null)
    const before = weeks
      .slice(0, -1)
      .map(known)
      .filter((amount) => amount !== null)
    const now = known(thisWeek)
    const open = amountOf(remaining) ?? 0
    const total = (now ?? 0) + open
    return {
      label,
      unit: now === null ? '' : unit,
      value: now?.toFixed(digits) ?? '–',
      mean: before.length ? `${before.length} 周均 ${meanOf(before)!.toFixed(digits)}` : '',
      planned: open ? total.toFixed(digits) : '',
      course: now !== null || open ? [...before, total] : before,
    }
  })
}

/** The course as points of a line in a box of 116 × 22 */
export function sparkline(course: readonly number[]): { x: number; y: number }[] {
  const lowest = Math.min(...course)
  const span = Math.max(1, Math.max(1, ...course) - lowest)
  return course.map((amount, index) => ({
    x: 2 + (index / Math.max(1, course.length - 1)) * 112,
    y: 20 - ((amount - lowest) / span) * 17,
  }))
}
