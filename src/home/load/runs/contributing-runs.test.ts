/*
 * Checks which runs are listed for a one-day column, in which order and with what shares, using a
 * day whose load is only partly assigned to runs.
 */
import { expect, test } from 'vitest'
import type { LoadTrendDay } from '@/lib/api/schedule'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import { activity } from '@/training/test-records'
import { dayBuckets, type Metric } from '../buckets'
import { contributingRuns } from './contributing-runs'

const DAY = '2026-12-23'
const contributions = [
  { activityId: 1, aerobicBaseLoad: 30, thresholdLoad: 10 },
  { activityId: 2, thresholdLoad: 30 },
  // Counts towards this day, though its record has the next day's date
  { activityId: 3, aerobicBaseLoad: 10 },
]
/**
 * The column holds 40 + 60 = 100, but the contributions add up to 80, so 20 belongs to no run.
 */
const day: LoadTrendDay = {
  date: DAY,
  coverageStatus: 'observed',
  aerobicBaseLoad: 40,
  thresholdLoad: 60,
  intensityContributions: contributions,
}
const record = (id: number, date: string, more: object = {}) =>
  activityEntryFromRecord(activity(id, { date: `${date}T07:00:00+08:00`, ...more }))
const activities = [
  record(1, DAY),
  record(2, DAY),
  record(3, '2026-12-24'),
  // Without a load
  record(4, DAY),
  record(5, '2026-12-22'),
]
const found = (metric: Metric, bands: ('aerobic' | 'threshold')[] = []) =>
  contributingRuns(activities, dayBuckets([day], DAY)[0]!, [day], metric, new Set(bands)).map(
    ({ activity, share }) => `${activity.id} ${Math.round(share * 100)}%`,
  )

test('the run with the greatest share comes first, and load that belongs to no run lowers all shares', () => {
  // Run 4 stays at 0% because it lies within the day; run 5 has neither the date nor a
  // contribution.
  expect(found('load')).toEqual(['1 40%', '2 30%', '3 10%', '4 0%'])
  // Only threshold load counts: 30 and 10 of 60. Runs without any are dropped, even those of that
  // day.
  expect(found('composition', ['threshold'])).toEqual(['2 50%', '1 17%'])
})
