/*
 * Checks which laps are listed under a rep, how the rows are numbered, and how reps are averaged.
 * Laps are found in one of two ways: by the rep's indexes, or, if it has a segment id, by the
 * evidence from which it was measured.
 */
import { expect, test } from 'vitest'
import type { LapRecord } from '@/training/zones/segmentation'
import { repRows, repsForSegmentRange, summarizeReps } from './rep-rows'
import { rep } from './test-reps'

/**
 * The heart rate of 0 stands for a missing one and must come out as null.
 */
const lap = (evidenceId: string, totalDistanceMeters: number, seconds = 100): LapRecord => ({
  evidenceId,
  segmentationRevision: 'r1',
  segmentIds: [],
  totalDistanceMeters,
  totalTimerTimeSeconds: seconds,
  avgHeartRate: 0,
})
const laps = [lap('a', 2000, 600), lap('b', 480, 96), lap('c', 500), lap('d', 400, 120)]
const whole = (evidenceId: string) => ({ evidenceId, startFraction: 0, endFraction: 1 })

// Laps at the indexes may differ from the rep's distance by 8 per cent, here 80 m: 480 + 500 = 980
// is accepted, 500 + 400 = 900 is not. By evidence, the rows keep the order of the laps, not that
// of the references, and a lap used only up to 0.6 is dropped.
test.each([
  ['those between its indexes, if they add up to about its distance', { fromIndex: 1, toIndex: 2 }, [1, 2]],
  ['none if those between its indexes are too short together', { fromIndex: 2, toIndex: 3 }, []],
  ['none if one of its indexes is beyond the last lap', { fromIndex: 2, toIndex: 4 }, []],
  [
    'those from which it was measured',
    { segmentId: 's', evidenceRefs: ['c', 'b'], canonicalSourceRanges: [whole('b'), whole('c')] },
    [1, 2],
  ],
  [
    'only those that it covers completely',
    {
      segmentId: 's',
      evidenceRefs: ['b', 'c'],
      canonicalSourceRanges: [{ ...whole('b'), endFraction: 0.6 }, whole('c')],
    },
    [2],
  ],
])('the laps of a rep of 1000 m: %s', (_, more, lapIndexes) => {
  const rows = repsForSegmentRange(rep(1000, 200, more), laps)
  expect(rows.map(({ lapIndex }) => lapIndex)).toEqual(lapIndexes)
})

test('reps are numbered, and a rep that consists of several laps can be expanded', () => {
  // The first rep has a single lap, so there is nothing to expand. The number follows the position
  // in the list, whatever the kind of rep.
  const reps = [rep(400, 120, { fromIndex: 3, toIndex: 3 }), rep(980, 196, { fromIndex: 1, toIndex: 2 })]
  expect(repRows(reps, laps)).toMatchObject([
    { ordinal: 1, label: '训练 1', expandable: false, children: [{ lapIndex: 3, paceSecPerKm: 300 }] },
    {
      ordinal: 2,
      label: '训练 2',
      expandable: true,
      children: [{ paceSecPerKm: 200, avgHeartRate: null }, {}],
    },
  ])
  expect(repRows([rep(90, 60, { kind: 'recovery' })], [])).toMatchObject([{ label: '恢复 1', children: [] }])
})

test('a corrected lap is shown kilometre by kilometre, unless it is known from which laps the rep was measured', () => {
  const corrected = {
    ...laps[0]!,
    splitMethod: 'LAP_DISTANCE_LINEAR',
    correctedSplits: [
      { totalDistanceMeters: 1000, totalElapsedTimeSeconds: 300 },
      { totalDistanceMeters: 1000, totalElapsedTimeSeconds: 300 },
    ],
  }
  expect(repRows([rep(2000, 600)], [corrected])[0]!.children).toMatchObject([
    { lapIndex: 0, splitNumber: 1, paceSecPerKm: 300 },
    { lapIndex: 0, splitNumber: 2, paceSecPerKm: 300 },
  ])
  // With evidence the lap stays one row, although it has corrected splits.
  const measured = { segmentId: 's', evidenceRefs: ['a'], canonicalSourceRanges: [whole('a')] }
  expect(repRows([rep(2000, 600, measured)], [corrected])[0]).toMatchObject({
    expandable: false,
    children: [{ lapIndex: 0, distanceM: 2000 }],
  })
})

test('longer reps count for more in the averages of all reps', () => {
  // The 60 s without distance count in the average pace, 390 s over 1500 m, but not in the heart
  // rate, which is weighted over the 330 s that have one.
  const reps = [rep(1000, 200, { avgHeartRate: 170 }), rep(500, 130, { avgHeartRate: 160 }), rep(0, 60)]
  expect(summarizeReps(reps)).toEqual({
    count: 3,
    distanceM: 1500,
    durationS: 390,
    avgPaceSecPerKm: 260,
    bestPaceSecPerKm: 200,
    avgHeartRate: (170 * 200 + 160 * 130) / 330,
  })
  expect(summarizeReps([])).toMatchObject({
    count: 0,
    avgPaceSecPerKm: null,
    bestPaceSecPerKm: null,
    avgHeartRate: null,
  })
})
