/*
 * Chooses the figures shown for an activity, in display order. Distance decides between two
 * layouts: without it, only known figures appear; with it, the row has a fixed set, and missing
 * values are left to the formatters.
 */
import type { ActivityEntry } from '@/training/entries/entries'
import { formatClockDuration, formatOneDecimal, formatRoundedInteger } from '@/training/format'
import { formatPaceMarks } from '@/training/quantities'

/** One of the figures in a row */
export interface FeedMetric {
  key: string
  value: string
  /** Only from the breakpoint `xl` on */
  wide?: boolean
}

export function feedMetrics(activity: ActivityEntry): FeedMetric[] {
  const { distanceKm, heartRate, calories, name, activityLabel, isRun } = activity
  // A distance of 0 counts as none. The activity's label is added only where the name doesn't
  // already say it.
  if (!distanceKm) {
    return [
      ...(name === activityLabel ? [] : [{ key: '类型', value: activityLabel }]),
      ...(heartRate ? [{ key: '心率', value: formatRoundedInteger(heartRate) }] : []),
      ...(calories ? [{ key: '千卡', value: formatRoundedInteger(calories) }] : []),
    ]
  }
  // Runs show time per kilometre, other activities speed.
  return [
    { key: '时间', value: formatClockDuration(activity.durationSeconds) },
    isRun
      ? { key: '配速', value: formatPaceMarks(activity.paceSecondsPerKm) }
      : { key: '均速', value: formatOneDecimal(activity.speedKmh) },
    { key: '心率', value: formatRoundedInteger(heartRate) },
    { key: activity.cadenceLabel, value: formatRoundedInteger(activity.cadence) },
    { key: '爬升', value: formatRoundedInteger(activity.elevationMeters) },
    { key: '千卡', value: formatRoundedInteger(calories), wide: true },
    { key: '最快 1 公里', value: formatPaceMarks(activity.fastestKmSeconds), wide: true },
  ]
}
