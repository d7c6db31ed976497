/*
 * Checks the figures built from a record and its summary, one kind of activity per row. The rows
 * start from the same full summary and change only what matters to them, so a null in the result
 * shows that a figure was held back although its value was there.
 */
import { expect, test } from 'vitest'
import type { ActivityPlanMatch } from '@/lib/api/plan-match'
import type { ActivitySummary, TrainResult } from '@/lib/api/records'
import { PACE_LOAD_METHOD } from '@/training/zones/intensity-distribution'
import { activity } from '@/training/test-records'
import { buildActivityViewModel, type ActivityViewModel } from './view-model'

/**
 * The fractions are deliberate material for rounding: 151.6 becomes 152 beats, 117.6 a load of 118
 * and 98.7 a completion of 99%.
 */
const summary: ActivitySummary = {
  distance: 10,
  exerciseTime: 'PT45M30S',
  avgSpeed: 12,
  fastestKmSpeed: 28.34,
  avgBPM: 151.6,
  avgCadence: 88,
  avgPower: 240.4,
  avgTrainLoad: 117.6,
  caloricExpenditure: 846.2,
  trainLoadMethod: PACE_LOAD_METHOD,
  trainLoadStatus: 'ok',
  minElevationMeters: 20.4,
  maxElevationMeters: 31,
  completePercentage: 98.7,
}
/**
 * Changes are spread last, so a null or 0 in a row replaces the summary's value instead of leaving
 * it.
 */
const modelOf = (record: Partial<TrainResult>, changes: ActivitySummary = {}) =>
  buildActivityViewModel(activity(1, record, { ...summary, ...changes }))

// In the first row 12 km/h is 3600 / 12 = 300 s, hence 5'00", and a cadence of 88 is doubled to
// 176. Its elevations differ by 10.6 m and are shown; in the second row 29.9 - 20.4 = 9.5 m is too
// little. For the entry by hand, a distance of 0 counts as unknown, so the typed 5.5 km is used.
// The whole-day record loses the figures of a training but keeps its heart rate, power and
// elevations.
test.each<[string, Partial<TrainResult>, ActivitySummary, Partial<ActivityViewModel>]>([
  [
    'a run has a pace, and its cadence in steps a minute',
    { activitySubType: 'trail_running' },
    {},
    {
      type: '跑步 · 越野跑',
      date: '2026/03/10',
      distance: { value: '10.00', unit: '公里' },
      duration: '45:30',
      avgPace: { value: "5'00", unit: '/公里' },
      avgSpeed: null,
      avgCadence: 176,
      cadenceUnit: 'spm',
      avgHeartRate: 152,
      absoluteLoad: 118,
      relativeLoadBaselinePending: true,
      elevationRange: '20-31 米',
      trainingCompletion: 99,
    },
  ],
  ['a level run has no range of elevations', {}, { maxElevationMeters: 29.9 }, { elevationRange: null }],
  [
    'a ride has speeds instead of paces, and its cadence in revolutions a minute',
    { activityType: 'RIDE' },
    {},
    {
      avgPace: null,
      avgSpeed: { value: '12.0', unit: '公里/时' },
      fastestKm: null,
      fastestKmSpeed: { value: '28.3', unit: '公里/时' },
      avgCadence: 88,
      cadenceUnit: 'rpm',
    },
  ],
  [
    'an entry by hand has the distance and duration that were typed in',
    { manualDistanceKm: 5.5, manualDurationSeconds: 2730 },
    { distance: 0, exerciseTime: null, trainLoadMethod: 'manual', trainLoadThresholdSource: 'missing' },
    {
      distance: { value: '5.50', unit: '公里' },
      duration: '0:45:30',
      tlIsManual: true,
      tlNeedsThreshold: false,
    },
  ],
  [
    'the load of a run says that it needs a threshold if none is known',
    {},
    { trainLoadThresholdSource: 'missing', relativeLoadScore: 61.2 },
    { tlNeedsThreshold: true, relativeLoadBaselinePending: false, relativeLoadScore: 61 },
  ],
  [
    'core training has neither a note about its load nor a completion percentage',
    { activityType: 'OTHER', activitySubType: 'CORE' },
    { trainLoadStatus: 'not_applicable' },
    { type: '其他 · 核心', tlCaveat: null, trainingCompletion: null },
  ],
  [
    "a watch's record of a whole day has no distance, duration or load",
    { activityType: 'health_monitor', activeKilocalories: 300, manualDistanceKm: 3 },
    {},
    {
      isHealthMonitor: true,
      distance: null,
      duration: null,
      absoluteLoad: null,
      avgPace: null,
      calories: null,
      trainingCompletion: null,
      tlCaveat: null,
      avgHeartRate: 152,
      avgPower: 240,
      elevationRange: '20-31 米',
    },
  ],
  [
    'a record with a day but no time shows that day',
    { nativeMetricsJson: { datePrecision: 'DATE_ONLY', activityDate: '2026-03-08' } },
    {},
    { date: '2026/03/08' },
  ],
])('an activity’s figures: %s', (_, record, changes, expected) => {
  // Compares only the figures that a row names, so a row says nothing about the others.
  expect(modelOf(record, changes)).toMatchObject(expected)
})

test('no completion percentage is shown if the runner changed the session', () => {
  // The cast is enough because the view model reads nothing but `changed` from the match.
  const match = { changed: true } as ActivityPlanMatch
  // Without the match, the same summary would give 99.
  expect(buildActivityViewModel(activity(1, {}, summary), match).trainingCompletion).toBeNull()
})
