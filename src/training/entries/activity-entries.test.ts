/*
 * Feeds small activity records through `activityEntryFromRecord` and compares the listed fields of
 * the entry, so fields that a case leaves out may change unnoticed. The last test calls the
 * helpers for intensity codes directly.
 */
import { describe, expect, it } from 'vitest'
import type { ActivitySummary } from '@/lib/api/records'
import { activityEntryFromRecord, domainIntensityClass, domainIntensityLabel } from './activity-entries'
import { activity } from '../test-records'

describe('an activity', () => {
  it('that is a run has a pace, and its cadence counts the steps of both feet', () => {
    const summary = {
      distance: 10,
      exerciseTime: 'PT50M',
      avgSpeed: 12,
      avgCadence: 88,
      dominantPurpose: 'AEROBIC_BASE+ACTIVATION',
    }
    // 50 minutes are 3000 s, over 10 km 300 s per km; 88 steps of one foot become 176. The blank
    // name gives way to the sport's label. The joined purpose has a label made of both parts, but
    // its intensity stays unknown.
    expect(activityEntryFromRecord(activity(1, { name: ' ', nameSource: 'AI' }, summary))).toMatchObject({
      date: '2026-03-10',
      clock: '06:30',
      name: '跑步',
      aiNamed: true,
      paceSecondsPerKm: 300,
      speedKmh: 12,
      cadence: 176,
      cadenceLabel: '步频',
      intensity: 'unknown',
      intensityLabel: '有氧基础 + 激活区间',
      noRouteReason: '无轨迹',
    })
  })

  it('that is a ride has a speed in place of a pace, and a cadence in rpm', () => {
    const summary = { distance: 30, exerciseTime: 'PT0S', totalTime: 'PT1H', avgSpeed: 25, avgCadence: 85 }
    const record = { activityType: 'cycling', activitySubType: 'INDOOR_CYCLING', totalElevationGainMeters: 0 }
    // A zero exercise time counts as missing, so the total time is used: 30 km in 1 h is 30 km/h,
    // which wins over the recorded 25. An elevation gain of 0 is kept.
    expect(activityEntryFromRecord(activity(1, record, summary))).toMatchObject({
      activityLabel: '骑行',
      paceSecondsPerKm: null,
      speedKmh: 30,
      cadence: 85,
      cadenceUnit: 'rpm',
      elevationMeters: 0,
      noRouteReason: '室内',
    })
  })

  it('of which only the day is known has no time of day', () => {
    const nativeMetricsJson = { datePrecision: 'DATE_ONLY', activityDate: '2026-03-08T00:00' }
    const entry = activityEntryFromRecord(activity(1, { nativeMetricsJson }))
    // The T00:00 of the activity date must not show up as a start at midnight.
    expect([entry.date, entry.clock]).toEqual(['2026-03-08', ''])
  })

  // The pending case carries a 0 that must not be shown as a load, and a method without a number
  // counts as no load.
  it.each<[ActivitySummary, object]>([
    [
      { trainLoadStatus: 'pending', avgTrainLoad: 0 },
      { kind: 'pending', value: null },
    ],
    [{ trainLoadMethod: 'manual' }, { kind: 'none', value: null }],
    [
      { trainLoadMethod: 'manual', avgTrainLoad: 41.5 },
      { kind: 'manual', value: 41.5, unit: '手动' },
    ],
    [
      { trainLoadMethod: 'hr-trimp-v1', avgTrainLoad: 30 },
      { kind: 'hr', unanchored: false },
    ],
    [{ avgTrainLoad: 30 }, { kind: 'unknown-method' }],
    [
      { trainLoadMethod: 'external-pace-load-v1.6.0', trainLoadThresholdSource: 'missing', avgTrainLoad: 30 },
      { kind: 'pace', unanchored: true, unit: '' },
    ],
  ])('with %j has the load %j', (summary, load) => {
    expect(activityEntryFromRecord(activity(1, {}, summary)).load).toMatchObject(load)
  })
})

it('an unknown intensity code is ignored beside a known one, and has no label of its own', () => {
  expect(domainIntensityClass('NEW_DOMAIN, speed_exposure')).toBe('speed')
  expect(domainIntensityLabel('NEW_DOMAIN')).toBeNull()
})
