import { isDateKey, mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import type { TrainingEntry } from './entries'
import { slashDate } from '../format'

/** Entries by week, with what each week adds up to. */

export interface WeekTotals {
  distanceKm: number
  runCount: number
  load: number
  calories: number
  /** Activities other than runs: 另有 2 次骑行 */
  otherSports: string[]
  /** `otherSports`, and how many loads aren't in the sum: 2 次负荷未计入 */
  exclusions: string[]
  /** Planned for today or later */
  plannedRemaining: number
  /** Of past days, without those that were done in part */
  plannedOverdue: number
}

export interface WeekGroup {
  /** Its Monday */
  key: DateKey
  title: string
  rangeLabel: string
  items: TrainingEntry[]
  totals: WeekTotals
}

export const MIXED_UNITS_NOTE = '不同口径不合并：非跑步不计入公里数与次数；心率、手动及未算出负荷不计入合计'

export function weeklyEntryTotals(entries: readonly TrainingEntry[]): WeekTotals {
  const sum = { distanceKm: 0, runCount: 0, load: 0, calories: 0, plannedRemaining: 0, plannedOverdue: 0 }
  const timesOf = new Map<string, number>()
  let otherLoads = 0
  for (const entry of entries) {
    if (entry.kind === 'plan') {
      if (entry.declined) continue
      if (!entry.overdue) sum.plannedRemaining += 1
      else if (!entry.partial) sum.plannedOverdue += 1
      continue
    }
    sum.calories += entry.calories ?? 0
    if (entry.isRun) {
      sum.runCount += 1
      sum.distanceKm += entry.distanceKm ?? 0
    } else {
      timesOf.set(entry.activityLabel, (timesOf.get(entry.activityLabel) ?? 0) + 1)
    }
    if (entry.load.kind === 'pace') sum.load += entry.load.value ?? 0
    else if (entry.load.kind !== 'none') otherLoads += 1
  }
  const otherSports = Array.from(timesOf, ([label, count]) => `另有 ${count} 次${label}`)
  return {
    ...sum,
    distanceKm: Math.round(sum.distanceKm * 10) / 10,
    load: Math.round(sum.load),
    calories: Math.round(sum.calories),
    otherSports,
    exclusions: otherLoads ? [...otherSports, `${otherLoads} 次负荷未计入`] : otherSports,
  }
}

function weekLabels(
  monday: DateKey,
  thisMonday: DateKey,
  month: string,
): Pick<WeekGroup, 'title' | 'rangeLabel'> {
  if (!isDateKey(monday)) return { title: monday, rangeLabel: monday }
  const titles: Record<DateKey, string> = {
    [thisMonday]: '本周',
    [shiftDateKey(thisMonday, -7)]: '上周',
    [shiftDateKey(thisMonday, 7)]: '下周',
  }
  const days = Array.from({ length: WEEK_LENGTH }, (_, index) => shiftDateKey(monday, index))
  const counted = days.filter((day) => day.startsWith(month)).map(slashDate)
  return {
    title: titles[monday] ?? `${slashDate(monday)} 那周`,
    rangeLabel: [...new Set([counted[0], counted.at(-1)])].join(' – '),
  }
}

/**
 * Weeks newest first; `order` is that of the entries within them. If the entries are those of one `month` (2027-01),
 * the weeks at its edges only name the days that they count.
 */
export function groupEntriesByWeek(
  entries: readonly TrainingEntry[],
  thisMonday: DateKey,
  order: 'desc' | 'asc' = 'desc',
  month = '',
): WeekGroup[] {
  const mondays = new Map<DateKey, DateKey>()
  const weeks = new Map<DateKey, TrainingEntry[]>()
  for (const entry of entries) {
    let monday = mondays.get(entry.date)
    if (monday === undefined) {
      monday = mondayOf(entry.date)
      mondays.set(entry.date, monday)
    }
    const items = weeks.get(monday)
    if (items) items.push(entry)
    else weeks.set(monday, [entry])
  }
  const direction = order === 'asc' ? 1 : -1
  return [...weeks]
    .sort(([a], [b]) => (a < b ? 1 : -1))
    .map(([key, items]) => ({
      key,
      ...weekLabels(key, thisMonday, month),
      items: items.sort((a, b) => direction * (a.startedAt - b.startedAt)),
      totals: weeklyEntryTotals(items),
    }))
}
