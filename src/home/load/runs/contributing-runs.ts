import { computed } from 'vue'
import type { LoadsByBand, LoadTrendDay } from '@/lib/api/schedule'
import { positiveNumberOrNull, sumOf } from '@/lib/checks'
import { shiftDateKey } from '@/lib/time'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import type { ActivityEntry } from '@/training/entries/entries'
import { useTraining } from '@/training/reading'
import { intensityMix, LOAD_BANDS, type LoadBand } from '@/training/zones/load-bands'
import type { Metric, TrendBucket } from '../buckets'
import type { LoadChart } from '../useLoadChart'

/** Which activities explain a column of the chart */

export interface ContributingRun {
  activity: ActivityEntry
  /** Its share of the column, or of the chosen intensities, from 0 to 1 */
  share: number
  /** Its main intensities */
  mix: ReturnType<typeof intensityMix>
}

/**
 * The greatest share first. If intensities are chosen, only their load counts. The shares add up to less than 100 % if
 * the service assigns some of the load to no activity.
 */
export function contributingRuns(
  activities: readonly ActivityEntry[],
  bucket: TrendBucket,
  /** The days of the column */
  days: readonly LoadTrendDay[],
  metric: Metric,
  bands: ReadonlySet<LoadBand> = new Set(),
): ContributingRun[] {
  const counted = LOAD_BANDS.filter(({ key }) => !bands.size || bands.has(key))
  const loadIn = (loads: LoadsByBand) =>
    sumOf(counted.map(({ field }) => positiveNumberOrNull(loads[field]) ?? 0))
  const contributions = days.flatMap((day) => day.intensityContributions ?? [])
  const isIn = ({ date }: ActivityEntry) => date >= bucket.dateFrom && date <= bucket.dateTo

  const isLoad = metric !== 'distance' && metric !== 'duration'
  const weightOf = (activity: ActivityEntry, own: readonly LoadsByBand[]) => {
    // The service may count a night run's load towards another day.
    if (isLoad) return sumOf(own.map(loadIn))
    if (!isIn(activity)) return 0
    return (metric === 'duration' ? activity.durationSeconds : activity.isRun && activity.distanceKm) || 0
  }
  const behind = activities.flatMap((activity) => {
    const own = contributions.filter(({ activityId }) => activityId === activity.id)
    const weight = weightOf(activity, own)
    if (!weight && (bands.size || !activity.isRun || !isIn(activity))) return []
    return { activity, weight, mix: intensityMix(own.at(-1)) }
  })
  const weighed = LOAD_BANDS.map((band, index) => (counted.includes(band) && bucket.bands?.[index]) || 0)
  const whole = Math.max(sumOf(behind.map(({ weight }) => weight)), isLoad ? sumOf(weighed) : 0)
  return behind
    .map(({ weight, ...run }) => ({ ...run, share: whole && weight / whole }))
    .sort((a, b) => b.share - a.share || b.activity.startedAt - a.activity.startedAt)
}

/**
 * The activities that explain each column. `buckets` must be sorted by date; `runs` is undefined until all is loaded.
 */
export function useContributingRuns(chart: () => LoadChart, buckets: () => readonly TrendBucket[]) {
  const { training, error, refetch } = useTraining(() => {
    const [first, last] = [buckets()[0], buckets().at(-1)]
    return first && last
      ? { dateFrom: shiftDateKey(first.dateFrom, -1), dateTo: shiftDateKey(last.dateTo, 1) }
      : null
  })
  const activities = computed(() =>
    training.value?.trainResults.map((record) => activityEntryFromRecord(record)),
  )
  const runs = computed(() => {
    const known = activities.value
    const { metric, highlighted, daysOf } = chart()
    return (
      known && buckets().map((bucket) => contributingRuns(known, bucket, daysOf(bucket), metric, highlighted))
    )
  })
  return { runs, error, refetch }
}
