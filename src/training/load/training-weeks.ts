import type { LoadTrendDay } from '@/lib/api/schedule'
import { mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import type { IntensityClass } from '../zones/anchors'
import { LOAD_BANDS } from '../zones/load-bands'
import { finiteNumberOrNull, sumOf } from '@/lib/checks'
import { isLoadKnown, trainingDays, usualLoadOf } from './training-days'

/** Weekly sums, and the load ratio: the recent load compared with the usual one */

export type AmountsByPurpose = Partial<Record<IntensityClass, number>>

export interface WeekAmounts {
  km: number
  minutes: number
  load: number
  daysTrained: number
  kmBy: AmountsByPurpose
  minBy: AmountsByPurpose
}

export interface WeekBucket extends WeekAmounts {
  /** A Monday */
  start: DateKey
  /** A Sunday */
  end: DateKey
  /** The last load ratio of the week */
  ratio: number | null
  /** A day of this week, up to today, is unknown. */
  hasUnknown: boolean
  knownDays: number
}

export const datesFrom = (first: DateKey, count = WEEK_LENGTH): DateKey[] =>
  Array.from({ length: count }, (_, index) => shiftDateKey(first, index))

/** Oldest first, up to the Monday of today's week */
export const mondaysUntil = (today: DateKey, count: number): DateKey[] =>
  Array.from({ length: count }, (_, index) =>
    shiftDateKey(mondayOf(today), (index + 1 - count) * WEEK_LENGTH),
  )

export function addToPurpose(totals: AmountsByPurpose, purpose: IntensityClass, amount: number) {
  if (amount > 0) totals[purpose] = (totals[purpose] ?? 0) + amount
}

export function weeklyLoadBuckets(days: readonly LoadTrendDay[], today: DateKey, count = 12): WeekBucket[] {
  const { known } = trainingDays(days)
  return mondaysUntil(today, count).map((start) => {
    const dates = datesFrom(start)
    const week: WeekBucket = {
      start,
      end: dates.at(-1)!,
      km: 0,
      minutes: 0,
      load: 0,
      daysTrained: 0,
      kmBy: {},
      minBy: {},
      ratio: null,
      hasUnknown: false,
      knownDays: 0,
    }
    for (const date of dates) {
      if (date > today) break
      const day = known.get(date)
      if (!day) {
        week.hasUnknown = true
        continue
      }
      week.knownDays += 1
      week.km += day.km
      week.minutes += day.minutes
      week.load += day.load
      week.ratio = day.loadRatio ?? week.ratio
      if (!day.purpose) continue
      week.daysTrained += 1
      addToPurpose(week.kmBy, day.purpose, day.km)
      addToPurpose(week.minBy, day.purpose, day.minutes)
    }
    return week
  })
}

export interface RatioBox {
  left: number
  /** Width of a week */
  slot: number
  top: number
  bottom: number
}

const HIGHEST_RATIO = 2
/** Between these the load is balanced. */
export const BALANCED_RATIO = { from: 0.8, to: 1.3 }

/** A ratio's position on a scale from 0 to 2, as a share: 0.5 for a ratio of 1; 1 for all ratios above 2 */
export const ratioPosition = (ratio: number): number =>
  Math.min(HIGHEST_RATIO, Math.max(0, ratio)) / HIGHEST_RATIO

/** The weeks' ratios as a line that breaks where one is missing */
export function loadRatioPath(
  weeks: readonly Pick<WeekBucket, 'ratio'>[],
  { left, slot, top, bottom }: RatioBox,
) {
  const ry = (ratio: number) => bottom - ratioPosition(ratio) * (bottom - top)
  const dots: { x: number; y: number }[] = []
  const commands = weeks.flatMap(({ ratio }, index) => {
    if (ratio === null) return []
    const [x, y] = [left + index * slot + slot / 2, ry(ratio)]
    dots.push({ x, y })
    const isPieceStart = (weeks[index - 1]?.ratio ?? null) === null
    return `${isPieceStart ? 'M' : 'L'} ${x.toFixed(1)} ${y.toFixed(1)}`
  })
  const bandTop = ry(BALANCED_RATIO.to)
  return { ratioPath: commands.join(' '), dots, bandTop, bandH: ry(BALANCED_RATIO.from) - bandTop, ry }
}

export interface LatestRatio {
  ratio: number | null
  acute: number | null
  baseline: number | null
  date: DateKey | null
}

/** The values of the last known day that has at least one of them */
export function latestLoadRatio(days: readonly LoadTrendDay[]): LatestRatio {
  for (const day of [...days].reverse()) {
    const ratio = finiteNumberOrNull(day.loadRatio)
    const acute = finiteNumberOrNull(day.acuteDailyLoad7d)
    const baseline = usualLoadOf(day)
    if (!isLoadKnown(day) || (ratio ?? acute ?? baseline) === null) continue
    return { ratio, acute, baseline, date: day.date.slice(0, 10) }
  }
  return { ratio: null, acute: null, baseline: null, date: null }
}

export interface LoadShare {
  key: IntensityClass
  pct: number
}

/** Rounded to whole percent, so the sum may differ from 100 */
export function loadShareByDomain(days: readonly LoadTrendDay[]): LoadShare[] {
  const known = days.filter(isLoadKnown)
  const loads = LOAD_BANDS.map(({ key, field }) => ({
    key,
    load: sumOf(known.map((day) => finiteNumberOrNull(day[field]) ?? 0)),
  }))
  const total = sumOf(loads.map(({ load }) => load))
  if (total <= 0) return []
  return loads
    .filter(({ load }) => load > 0)
    .map(({ key, load }) => ({ key, pct: Math.round((load / total) * 100) }))
}
