/*
 * Prepares the weekly growth report for display: rows for the sources of points, a bar for each
 * dated day, chips for intensity, and sentences. Fields of the answer may be missing or unusable,
 * so numbers are checked or rounded before they are used. Parts without content become empty
 * strings, 0 or null and are filtered out before joining. `trainedDaysText` works on the bars from
 * `weeklyDayBars`, not on the answer itself.
 */
import type { WeeklyGrowthReport } from '@/lib/api/growth'
import { clamp, isAtLeastZero, positiveNumberOrNull, sumOf, trimmedText } from '@/lib/checks'
import { isDateKey, WEEKDAY_SHORT_LABELS, weekdayIndex, type DateKey } from '@/lib/time'

/** Rows and texts of the weekly growth report */

const whole = (value: unknown) => Math.max(0, Math.round(Number(value) || 0))

/**
 * Keeps a source with few points visible; a source without points has no bar at all.
 */
const MIN_BAR_PERCENT = 3

export function weeklyBreakdownRows(breakdown: WeeklyGrowthReport['breakdown'] = []) {
  const rows = breakdown.filter(Boolean).map(({ key, label, points }) => ({
    key: String(key ?? label ?? ''),
    label: trimmedText(label) || '其他来源',
    points: whole(points),
  }))
  // Adds up the rounded points, so the shares fit the numbers shown. A total of 0 has to return
  // early, as the shares would divide by it.
  const total = sumOf(rows.map(({ points }) => points))
  if (!total) return []
  return rows.map((row) => {
    // Each share is rounded on its own, so they may not add up to 100: 199 and 1 points give 100
    // and 1.
    const share = Math.round((row.points / total) * 100)
    return { ...row, share, barPercent: row.points ? clamp(share, MIN_BAR_PERCENT, 100) : 0 }
  })
}

/** 18, 8.2 */
const shortKm = (km: number) => String(Math.round(km * 10) / 10)
/**
 * The height for a trained day without kilometres. Longer runs are spread over the range from here
 * to 100.
 */
const LOWEST_BAR = 14

export function weeklyDayBars(days: WeeklyGrowthReport['days'] = [], today: DateKey) {
  // Positions from here on refer to days with a date, in `kilometres` as well as in the result.
  const dated = days.filter((day) => day?.date)
  const kilometres = dated.map(({ km }) => (isAtLeastZero(km) ? km : 0))
  // The 0 covers an empty week, for which `Math.max` would return minus infinity.
  const most = Math.max(0, ...kilometres)
  return dated.map(({ date, trained = false }, index) => {
    // If the date can't be read, the position decides: the first day is then labelled as Monday.
    const label = WEEKDAY_SHORT_LABELS[isDateKey(date) ? weekdayIndex(date) : index % 7]!
    const weekday = `周${label}`
    const km = kilometres[index]!
    // With a longest run of 10 km, 5 km give 14 + 86 × 0.5 = 57. If nobody ran, `most` is 0 and
    // the check avoids dividing 0 by 0.
    const height = Math.max(LOWEST_BAR, Math.round(LOWEST_BAR + (100 - LOWEST_BAR) * (most && km / most)))
    const outcome = !trained ? '没练' : km ? `${shortKm(km)} 公里` : '练了，没有跑步'
    return {
      date: date!,
      label,
      weekday,
      trained,
      kmText: shortKm(km),
      isToday: date === today,
      barPercent: trained ? height : 0,
      srText: `${weekday} ${outcome}`,
    }
  })
}

export function weeklyIntensityChips(breakdown: WeeklyGrowthReport['intensityBreakdown'] = []) {
  const chips = breakdown
    .filter(({ count }) => positiveNumberOrNull(count))
    .map(({ purpose, label, count }) => ({
      purpose: String(purpose ?? '').toUpperCase(),
      label: trimmedText(label) || '强度未知',
      count: Math.round(count!),
    }))
  // One known purpose is enough to keep all chips, including unknown ones. An empty list also
  // passes `every` and stays empty.
  return chips.every(({ purpose }) => purpose === 'UNKNOWN') ? [] : chips
}

// ---- In words ----

const monthDay = (date: string) => (date.length < 10 ? date : `${date.slice(5, 7)}/${date.slice(8, 10)}`)
/**
 * Turns 2026-03-02 into 03/02. If one end of the week is missing, the other stands alone, without
 * a dash.
 */
export const weekRangeText = ({ weekStart, weekEnd }: WeeklyGrowthReport) =>
  [weekStart, weekEnd].flatMap((date) => (date ? monthDay(date) : [])).join(' – ')

export function changeText(delta: number | undefined): string {
  if (!Number.isFinite(delta)) return ''
  // Rounded before the comparison with 0, so a change of 0.4 or -0.4 reads as no change instead of
  // an arrow with 0.
  const change = Math.round(delta!)
  if (!change) return '与上周持平'
  return `比上周 ${change > 0 ? '↑' : '↓'}${Math.abs(change)}`
}

function movingText(seconds: number | undefined): string {
  if (!positiveNumberOrNull(seconds)) return ''
  // Rounding to minutes before splitting off the hours avoids a remainder of 60: 3590 seconds
  // become 60 minutes, and so exactly 1 hour.
  const minutes = Math.round(seconds! / 60)
  if (!minutes) return '不到 1 分钟'
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60]
  if (!hours) return `${minutes} 分钟`
  return rest ? `${hours} 小时 ${rest} 分` : `${hours} 小时`
}

/** 52.6 公里 · 5 次 · 4 小时 45 分 */
export const trainingTotalsText = ({ runningKm, activityCount, movingSeconds }: WeeklyGrowthReport) =>
  [
    positiveNumberOrNull(runningKm) && `${shortKm(runningKm!)} 公里`,
    whole(activityCount) && `${whole(activityCount)} 次`,
    movingText(movingSeconds),
  ]
    .filter(Boolean)
    .join(' · ')

export function trainedDaysText(bars: ReturnType<typeof weeklyDayBars>): string {
  const trained = bars.filter((bar) => bar.trained)
  if (!trained.length) return '这周还没有训练'
  // Relies on the bars belonging to one week, since it only counts them.
  if (trained.length >= 7) return '周一到周日都练过'
  return `${trained.map(({ weekday }) => weekday).join('、')}练过`
}

/** 约 6 天到 Lv.13 · 本周最长连跑 3 天 */
export function outlookText({ daysToNextLevel, levelNow, longestStreakDays }: WeeklyGrowthReport): string {
  // Missing or negative values become 0, and their part is left out.
  const [days, streak] = [whole(daysToNextLevel), whole(longestStreakDays)]
  return [
    days && `约 ${days} 天到 Lv.${Math.max(1, whole(levelNow)) + 1}`,
    streak && `本周最长连跑 ${streak} 天`,
  ]
    .filter(Boolean)
    .join(' · ')
}
