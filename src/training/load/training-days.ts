import type { LoadTrend, LoadTrendDay } from '@/lib/api/schedule'
import { monthDayLabel, shiftDateKey, WEEKDAY_SHORT_LABELS, type DateKey } from '@/lib/time'
import { domainIntensityClass } from '../entries/activity-entries'
import type { IntensityClass } from '../zones/anchors'
import { weekdayName } from '../format'
import { finiteNumberOrNull, positiveNumberOrNull } from '@/lib/checks'

/** What the service's load trend tells about single days. */

/** From easy to hard, with the unknown last: the order in which charts stack them */
export const PURPOSE_LABELS: Record<IntensityClass, string> = {
  recovery: '恢复',
  aerobic: '有氧',
  threshold: '阈值',
  critical: '临界',
  interval: '最大摄氧量',
  speed: '重复跑',
  sprint: '冲刺',
  unknown: '强度不明',
}
export const PURPOSE_KEYS = Object.keys(PURPOSE_LABELS) as IntensityClass[]

export const WEEKDAY_LABELS = WEEKDAY_SHORT_LABELS.map((day) => `周${day}`)

/** A day whose training is known, even if there was none */
export interface KnownDay {
  date: DateKey
  /** The day's main intensity; null without training */
  purpose: IntensityClass | null
  km: number
  minutes: number
  load: number
  loadRatio: number | null
}

interface TrainingDays {
  /** A day that is missing here is unknown. */
  known: ReadonlyMap<DateKey, KnownDay>
  /** At least 1 */
  heaviestLoad: number
}

const UNKNOWN = ['unknown_no_activity', 'missing_day']
/**
 * The runner's usual daily load; null if unknown, and in the first weeks, when the days before the first activity would
 * count as rest.
 */
export const usualLoadOf = ({ baselineDailyLoad21d, ratioUnavailableReason }: LoadTrendDay) =>
  ratioUnavailableReason === 'warming_up' ? null : finiteNumberOrNull(baselineDailyLoad21d)

export const isLoadKnown = ({ coverageStatus }: LoadTrendDay) => !UNKNOWN.includes(coverageStatus ?? '')

function readDay(day: LoadTrendDay): KnownDay {
  const km = positiveNumberOrNull(day.volumeKm) ?? 0
  const minutes = positiveNumberOrNull(day.movingTimeMin) ?? 0
  const isTrained = km > 0 || minutes > 0 || positiveNumberOrNull(day.activityCount) !== null
  return {
    date: day.date.slice(0, 10),
    purpose: isTrained ? domainIntensityClass(day.dominantPurpose) : null,
    km,
    minutes,
    load: finiteNumberOrNull(day.dailyLoad) ?? 0,
    loadRatio: finiteNumberOrNull(day.loadRatio),
  }
}

const readBefore = new WeakMap<readonly LoadTrendDay[], TrainingDays>()

/** Cached for each array, because several charts use the same days */
export function trainingDays(days: readonly LoadTrendDay[]): TrainingDays {
  let read = readBefore.get(days)
  if (!read) {
    const known = new Map<DateKey, KnownDay>()
    let heaviestLoad = 1
    for (const day of days) {
      const facts = readDay(day)
      heaviestLoad = Math.max(heaviestLoad, facts.load)
      if (isLoadKnown(day)) known.set(facts.date, facts)
      else known.delete(facts.date)
    }
    readBefore.set(days, (read = { known, heaviestLoad }))
  }
  return read
}

/** The opacity for a share of the highest value; even the lowest stays visible. */
export const opacityForShare = (share: number): number => 0.35 + 0.65 * Math.min(1, share)

/** Null unless newer days are still being summed up */
export const lastSettledDay = ({ stale, computedThrough }: LoadTrend): DateKey | null =>
  (stale && computedThrough?.slice(0, 10)) || null

/** Marks days as unknown while they are still being summed up. */
export function markUnsettledDays(trend: LoadTrend): LoadTrendDay[] {
  const lastSettled = lastSettledDay(trend)
  if (!lastSettled) return trend.days
  return trend.days.map((day) =>
    day.date.slice(0, 10) > lastSettled ? { ...day, coverageStatus: 'missing_day' } : day,
  )
}

/** 周三 12月23日 */
export const dayLabel = (date: DateKey): string => `${weekdayName(date)} ${monthDayLabel(date)}`

/** 12月21日–12月27日 那周 */
export const weekLabel = (monday: DateKey): string =>
  `${monthDayLabel(monday)}–${monthDayLabel(shiftDateKey(monday, 6))} 那周`

export interface ContributingActivity {
  id: number
  date: DateKey
}

/** The activities that count towards these days, each once, oldest first */
export function contributingActivities(
  days: readonly LoadTrendDay[],
  dates: readonly DateKey[],
): ContributingActivity[] {
  const found = new Map<number, ContributingActivity>()
  for (const day of days) {
    const date = day.date.slice(0, 10)
    if (!dates.includes(date)) continue
    for (const { activityId: id } of day.intensityContributions ?? []) {
      if (!found.has(id)) found.set(id, { id, date })
    }
  }
  return [...found.values()].sort((a, b) => a.date.localeCompare(b.date))
}
