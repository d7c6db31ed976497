/*
 * Puts the numbers of the statistics into Chinese questions for the coach, as plain strings. Two
 * helpers do the summing up: one writes a clause for each week, the other a clause for each day
 * with training between two dates, both included. The exported functions wrap these in a sentence
 * that fits the drawing in question. For the ring calendar the date range is worked out again from
 * the same start and ring counts that the calendar itself uses, so text and drawing cover the same
 * days.
 */
import { addMonths, monthDayLabel, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import type { LoadTrendDay } from '@/lib/api/schedule'
import { PURPOSE_KEYS, PURPOSE_LABELS, trainingDays } from '@/training/load/training-days'
import { weekdayName } from '@/training/format'
import type { LatestRatio, WeekBucket } from '@/training/load/training-weeks'
import { RING_COUNTS, ringRangeStart, type RingCalendar, type RingPeriod } from './ring-calendar'
import type { WeekMetric } from './week-chart'

/** The questions to the coach about the statistics, with their numbers */

const weekSummary = (weeks: readonly WeekBucket[]) =>
  weeks
    .map(
      ({ start, km, minutes, daysTrained, ratio }) =>
        `${start}起：${km.toFixed(1)}公里，${Math.round(minutes)}分钟，练${daysTrained}天，负荷比${ratio ?? '无'}`,
    )
    .join('；')

/** For each day with training: 3月9日周日 有氧 10.0公里 负荷85 */
const daySummaryLine = (days: readonly LoadTrendDay[], first: DateKey, last: DateKey): string =>
  [...trainingDays(days).known.values()]
    .filter(({ date, purpose }) => purpose && date >= first && date <= last)
    .sort((a, b) => (a.date < b.date ? -1 : 1))
    .map(({ date, purpose, km, load }) => {
      // An amount of 0 becomes false and is filtered out below, so a run without a load reads 有氧
      // 10.0公里 and nothing more.
      const amounts = [km > 0 && `${km.toFixed(1)}公里`, load > 0 && `负荷${Math.round(load)}`]
      // `purpose` can be asserted because the filter above has dropped the days without one.
      return [monthDayLabel(date) + weekdayName(date), PURPOSE_LABELS[purpose!], ...amounts]
        .filter(Boolean)
        .join(' ')
    })
    .join('；')

export const ratioQuestion = ({ ratio, acute, baseline }: LatestRatio, weeks: readonly WeekBucket[]) =>
  `帮我看懂训练统计：负荷比 ${ratio ?? '暂无'}，近期负荷 ${acute ?? '暂无'}，基线负荷 ${baseline ?? '暂无'}。最近 12 周：${weekSummary(weeks)}`

export function weeksQuestion(weeks: readonly WeekBucket[], metric: WeekMetric): string {
  const isKm = metric === 'km'
  const shares = weeks.map(({ start, kmBy, minBy }) => {
    // Follows the order of `PURPOSE_KEYS` and leaves out intensities that are missing or 0. A week
    // without training keeps its start date with nothing after it.
    const amounts = PURPOSE_KEYS.flatMap((key) => {
      const amount = (isKm ? kmBy : minBy)[key]
      if (!amount) return []
      return PURPOSE_LABELS[key] + (isKm ? `${amount.toFixed(1)}公里` : `${Math.round(amount)}分钟`)
    })
    return `${start}起 ${amounts.join('、')}`
  })
  return `这张「最近 12 周每周${isKm ? '跑量' : '训练时长'}」的图怎么看？每周：${weekSummary(weeks)}。各周按强度分：${shares.join('；')}`
}

/**
 * The daily list begins at the first week's start, so `weeks` must not be empty and must run from
 * the oldest to the newest.
 */
export const daysQuestion = (days: readonly LoadTrendDay[], weeks: readonly WeekBucket[], today: DateKey) =>
  `这张最近 12 周每天的训练格子怎么看？每周：${weekSummary(weeks)}。逐日数据（日期 强度 公里 负荷）：${daySummaryLine(days, weeks[0]!.start, today)}`

const RING_SPANS: Record<RingPeriod, string> = { month: '5 周', quarter: '13 周', year: '12 个月' }

export function ringQuestion(
  days: readonly LoadTrendDay[],
  { innerLabel, outerLabel, trainedDays }: RingCalendar,
  { today, period, offset }: { today: DateKey; period: RingPeriod; offset: number },
): string {
  const first = ringRangeStart(today, period, offset)
  // The day after the outermost ring. For a year that begins on 2025-04-01 it is 2026-04-01, so
  // `last` becomes 2026-03-31.
  const end =
    period === 'year'
      ? `${addMonths(first.slice(0, 7), RING_COUNTS.year)}-01`
      : shiftDateKey(first, RING_COUNTS[period] * WEEK_LENGTH)
  const last = shiftDateKey(end, -1)
  // Without an offset the outermost ring can reach past today, so the range is cut there. Date
  // keys compare correctly as strings.
  const lines = daySummaryLine(days, first, last < today ? last : today)
  return `这张环形训练日历（${RING_SPANS[period]}，${innerLabel}到${outerLabel}）怎么看？我练了 ${trainedDays} 天。逐日数据（日期 强度 公里 负荷）：${lines}`
}
