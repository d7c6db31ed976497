import { sumOf } from '@/lib/checks'
import type { WeekAmounts, WeekBucket } from '@/training/load/training-weeks'

/** What this week comes to, beside the eleven before it. */

const MEASURES = [
  { label: '本周跑量', unit: '公里', digits: 1, amountOf: (week: WeekAmounts) => week.km },
  { label: '本周时长', unit: '小时', digits: 1, amountOf: (week: WeekAmounts) => week.minutes / 60 },
  { label: '本周练了', unit: '天', digits: 0, amountOf: (week: WeekAmounts) => week.daysTrained },
  { label: '本周负荷', unit: '', digits: 0, amountOf: (week: WeekAmounts) => week.load },
] as const

export interface WeekFigure {
  label: string
  unit: string
  /** A dash as long as no day of the week is summed up */
  value: string
  mean: string
  /** What it comes to with all that is still planned; empty when nothing is */
  planned: string
  /** Of the weeks that are known, oldest first; this one as it is planned */
  course: number[]
}

/** Whoever has trained has a load, which nobody knows of what was written down by hand. */
const isUntold = (label: string, { load, daysTrained }: WeekAmounts) =>
  label === '本周负荷' && !load && daysTrained > 0

export const weekFigures = (weeks: readonly WeekBucket[], rest: WeekAmounts): WeekFigure[] => {
  const thisWeek = weeks.at(-1)!
  return MEASURES.map(({ label, unit, digits, amountOf }) => {
    const isKnown = thisWeek.knownDays > 0 && !isUntold(label, thisWeek)
    const amounts = (some: readonly WeekBucket[]) => some.filter(({ knownDays }) => knownDays).map(amountOf)
    const before = amounts(weeks.slice(0, -1))
    const open = amountOf(rest)
    const total = amountOf(thisWeek) + open
    return {
      label,
      unit: isKnown ? unit : '',
      value: isKnown ? amountOf(thisWeek).toFixed(digits) : '–',
      mean: (sumOf(before) / (before.length || 1)).toFixed(digits),
      planned: open ? total.toFixed(digits) : '',
      course: isKnown || open ? [...before, total] : before,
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
