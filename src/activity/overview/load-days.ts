import type { LoadTrendDay } from '@/lib/api/schedule'
import { finiteNumberOrNull, sumOf } from '@/lib/checks'
import type { LoadSafety } from '@/visuals/load-safety/load-safety'
import { usualLoadOf } from '@/training/load/training-days'

/** The training loads of the days up to an activity */

/** Null if the day's load isn't known */
function loadOf({ dailyLoad, coverageStatus }: LoadTrendDay): number | null {
  if (coverageStatus === 'unknown_no_activity' || coverageStatus === 'missing_day') return null
  return finiteNumberOrNull(dailyLoad) ?? (coverageStatus === 'rest_day' ? 0 : null)
}

const MIN_DAYS = 7

/** The loads of the last two weeks, and the usual load on each day; null if fewer than seven days are given */
export function recentLoads(
  days: readonly LoadTrendDay[],
): { loads: (number | null)[]; baselines?: (number | null)[] } | null {
  if (days.length < MIN_DAYS) return null
  const recent = days.slice(-14)
  const baselines = recent.map(usualLoadOf)
  const hasBaseline = baselines.some((baseline) => baseline !== null)
  return { loads: recent.map(loadOf), ...(hasBaseline && { baselines }) }
}

/** The sums of the last four weeks; null unless all 28 days are given and at least two of the weeks have a load */
export function weeklyLoads(days: readonly LoadTrendDay[]): (number | null)[] | null {
  if (days.length < 28) return null
  const loads = days.slice(-28).map(loadOf)
  const weeks = [0, 7, 14, 21].map((start) => {
    const known = loads.slice(start, start + 7).filter((load) => load !== null)
    return known.length ? sumOf(known) : null
  })
  return weeks.filter(Boolean).length > 1 ? weeks : null
}

export const LOAD_RATIO_BANDS = [
  { key: 'low', label: '偏低', from: 0, to: 0.8 },
  { key: 'ok', label: '合适', from: 0.8, to: 1.3 },
  { key: 'high', label: '偏高', from: 1.3, to: 1.5 },
  { key: 'risk', label: '风险', from: 1.5, to: 2.2 },
]
const RISKY_ABOVE = 1.5

/** The load ratio of each day; null if no day has one */
export function loadSafetyOf(trend: readonly LoadTrendDay[]): LoadSafety | null {
  const days = trend.map(({ date, loadRatio, dailyLoad, ratioUnavailableReason }) => {
    const ratio = finiteNumberOrNull(loadRatio) ?? undefined
    const reason = ratio === undefined ? (ratioUnavailableReason ?? 'no_data') : undefined
    return { date, ratio, load: dailyLoad ?? undefined, reason }
  })
  if (days.every(({ ratio }) => ratio === undefined)) return null
  const riskDays = days.filter(({ ratio = 0 }) => ratio > RISKY_ABOVE).length
  return { kind: 'load_safety', data: { days, bands: LOAD_RATIO_BANDS, riskDays } }
}
