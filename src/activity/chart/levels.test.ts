/*
 * Checks which samples the paces of laps and of grade-adjusted stretches cover, on an artificial
 * run of constant speed. Samples are one second and 3 m apart, so the expected indexes can be
 * worked out by hand: 150 m is sample 50. The table varies loads and distances, the later tests
 * the times that laps carry.
 */
import { expect, test } from 'vitest'
import type { LoadSegment } from '@/lib/api/records'
import type { LapRecord } from '@/training/zones/segmentation'
import { equivalentPaceSeries, lapLevels, lapSpans } from './levels'
import { trackOfColumns } from '../test-tracks'

/** 3 m/s for 100 seconds */
const distance = Array.from({ length: 101 }, (_, second) => second * 3)

/**
 * Replaces the regular 150 m at second 50: 10 makes the distance fall back from 147 m, NaN leaves
 * a gap.
 */
const distanceWith = (odd: number) => distance.map((metres, second) => (second === 50 ? odd : metres))

/**
 * By default a stretch yields a pace; a case overrides only what it is about.
 */
const stretch = (startDistanceM: number, endDistanceM: number, changes: object = {}): LoadSegment => ({
  startDistanceM,
  endDistanceM,
  equivalentPaceSecPerKm: 300,
  gradeAdjustmentStatus: 'applied',
  gradeCoverage: 1,
  ...changes,
})

test.each<[string, LoadSegment[], number[], number[][]]>([
  [
    'for each stretch',
    [stretch(0, 150), stretch(150, 300)],
    distance,
    [
      [0, 50],
      [50, 100],
    ],
  ],
  [
    'only if enough of the slopes is known',
    [stretch(0, 90, { gradeCoverage: 0.79 }), stretch(90, 300, { gradeCoverage: 0.8 })],
    distance,
    [[30, 100]],
  ],
  [
    'only if the service adjusted the pace for slopes',
    [stretch(0, 300, { gradeAdjustmentStatus: 'unavailable' })],
    distance,
    [],
  ],
  ['only if no stretches overlap', [stretch(0, 160), stretch(150, 300)], distance, []],
  ['only if the distance never goes backwards', [stretch(0, 300)], distanceWith(10), []],
  [
    'even if a sample has no distance',
    [stretch(0, 150), stretch(150, 300)],
    distanceWith(NaN),
    [
      [0, 50],
      [50, 100],
    ],
  ],
])('there is a grade-adjusted pace %s', (_, loads, metres, spans) => {
  const levels = equivalentPaceSeries(trackOfColumns({ distance: metres }), loads)
  expect(levels.map(({ span }) => [span.from, span.to])).toEqual(spans)
})

const lap = (measures: Partial<LapRecord>): LapRecord => ({
  segmentationRevision: 'r1',
  segmentIds: [],
  ...measures,
})

test('a lap ends when the next one starts; if that is unknown, at its recorded end or after its duration', () => {
  const track = trackOfColumns({ distance })
  const laps = [
    lap({ totalElapsedTimeSeconds: 20, totalDistanceMeters: 60 }),
    lap({
      startTime: '2026-12-01T06:00:20Z',
      timestamp: '2026-12-01T06:00:50Z',
      totalElapsedTimeSeconds: 30,
    }),
    lap({ totalElapsedTimeSeconds: 25, totalDistanceMeters: 75 }),
    lap({ totalElapsedTimeSeconds: 25 }),
  ]
  // Each end has another source: the next lap's start (20), the lap's own timestamp (50), the
  // durations 20 + 30 + 25 (75), the last sample (100).
  const ends = lapSpans(laps, track).map((span) => span && [span.from, span.to])
  expect(ends).toEqual([
    [0, 20],
    [20, 50],
    [50, 75],
    [75, 100],
  ])
  // Only the first and third laps have a distance: 20 s for 60 m and 25 s for 75 m are both 333
  // s/km.
  expect(lapLevels(laps, track).map(({ secondsPerKm }) => Math.round(secondsPerKm))).toEqual([333, 333])
})

test('if it is unknown where one lap ends and the next begins, only these two laps are left out', () => {
  const laps = [
    lap({ totalElapsedTimeSeconds: 30 }),
    lap({}),
    lap({ startTime: '2026-12-01T06:00:10Z' }),
    lap({ startTime: '2026-12-01T06:01:00Z' }),
  ]
  // The second lap would end at second 10, before the 30 already reached, so its end is null and
  // the third lap has no start.
  expect(lapSpans(laps, trackOfColumns({ distance }))).toEqual([
    { from: 0, to: 30 },
    null,
    null,
    { from: 60, to: 100 },
  ])
})
