/*
 * Checks how the segments of an activity become the rows of its interval table, and when a
 * grade-adjusted pace may be shown for them. The fixtures build one interval session, and each
 * test overrides only the parts it is about. `rowsOf` derives structure and laps from the same
 * segmentation, so the rows always describe one consistent session.
 */
import { expect, test } from 'vitest'
import type { LoadSegment } from '@/lib/api/records'
import { buildRepStructure } from '@/training/zones/reps'
import { segmentationLaps, type ActivitySegmentation } from '@/training/zones/segmentation'
import { buildIntervalDetailRows, equivalentPaceOfSegments } from './detail-rows'

/**
 * The defaults describe a stretch whose pace is usable, so each case changes only what it tests.
 */
const load = (ids: string[], changes: Partial<LoadSegment> = {}): LoadSegment => ({
  segmentIds: ids,
  durationS: 300,
  equivalentPaceSecPerKm: 250,
  gradeAdjustmentStatus: 'applied',
  gradeCoverage: 0.9,
  ...changes,
})

// The average is total time over total distance: 300 s at 250 s/km is 1.2 km and 600 s at 300 s/km
// is 2 km, so 900 s over 3.2 km gives 281.25. Weighting the paces by time would give about 283.
test.each([
  ['of two segments is that of the stretch they share', ['a', 'b'], [load(['a', 'b'])], 250],
  [
    'of two segments with a stretch each is the average over their whole distance',
    ['a', 'b'],
    [load(['a']), load(['b'], { durationS: 600, equivalentPaceSecPerKm: 300 })],
    281.25,
  ],
  [
    'is missing if too little is known about the slopes',
    ['a', 'b'],
    [load(['a', 'b'], { gradeCoverage: 0.79 })],
    null,
  ],
  ['is missing if the stretch also covers another segment', ['a'], [load(['a', 'b'])], null],
  ['is missing if one of two segments has no stretch', ['a', 'b'], [load(['a'])], null],
  ['is missing if a segment has two stretches', ['a'], [load(['a']), load(['a'])], null],
])('the grade-adjusted pace %s', (_, ids, loads, pace) => {
  expect(equivalentPaceOfSegments(ids, loads)).toEqual(pace)
})

/** A warm-up in two laps, a rep in two, a recovery, and a rep in one */
function session(changes: Partial<ActivitySegmentation> = {}): ActivitySegmentation {
  // The second warm-up lap has no distance, to show what a sum does with an unknown part.
  const parts = [
    ['w1', 'WARMUP', 1000, 330],
    ['w2', 'WARMUP', null, 340],
    ['a1', 'WORK', 1000, 240],
    ['a2', 'WORK', 1000, 250],
    ['r', 'RECOVERY', 100, 150],
    ['b', 'WORK', 1000, 245],
  ] as const
  // Each segment is backed by exactly one whole lap, so by default no row has laps to unfold.
  return {
    revision: 'r1',
    segments: parts.map(([segmentId, role, distanceM, durationS]) => ({
      segmentId,
      role,
      distanceM,
      durationS,
      evidenceRefs: [`lap-${segmentId}`],
      sourceRanges: [{ evidenceId: `lap-${segmentId}`, startFraction: 0, endFraction: 1 }],
    })),
    structure: {
      type: 'INTERVAL',
      workBouts: [['a1', 'a2'], ['b']],
      workSegmentIds: ['a1', 'a2', 'b'],
      recoverySegmentIds: ['r'],
      roleBouts: [['w1', 'w2'], ['a1', 'a2'], ['r'], ['b']],
    },
    ...changes,
  }
}

/**
 * Loads and zones stay empty, as these tests look only at the grouping, the numbering and the
 * totals.
 */
const rowsOf = (segmentation: ActivitySegmentation, showRoles = true) =>
  buildIntervalDetailRows({
    snapshot: segmentation,
    structure: buildRepStructure(segmentation),
    laps: segmentationLaps(segmentation),
    loads: [],
    roleZones: new Map(),
    boutZones: new Map(),
    showRoles,
  })

test('each warm-up, rep and recovery has a row, which contains its segments if there are several', () => {
  // The warm-up lasts 330 + 340 = 670 s, but its distance is null because one lap's is unknown.
  // The first rep adds up to 2000 m and 490 s. Markers count the reps, so the last row is 2
  // although it comes fourth.
  const rows = rowsOf(session())
  expect(
    rows.map(({ id, marker, role, distanceM, durationS }) => [id, marker, role, distanceM, durationS]),
  ).toEqual([
    ['bout:w1', '1', 'WARMUP', null, 670],
    ['group:work:2', '1', 'WORK', 2000, 490],
    ['r', 'R', 'RECOVERY', 100, 150],
    ['b', '2', 'WORK', 1000, 245],
  ])
  expect(rows.map(({ children }) => children.map(({ id }) => id))).toEqual([
    ['w1', 'w2'],
    ['a1', 'a2'],
    [],
    [],
  ])
  // Only a row of a single segment has a role that can be corrected.
  expect(rows.map(({ segment }) => segment?.segmentId)).toEqual([undefined, undefined, 'r', 'b'])
})

test('the row of a rep that the watch recorded as several laps contains these laps', () => {
  // `others` still holds the second work segment, which the structure below leaves out of the
  // bouts so that the first one stands alone as a rep.
  const [w1, w2, a1, ...others] = session().segments!
  const evidenceRefs = ['lap-x', 'lap-y']
  // Both ranges cover their laps from start to end, so the segment is made of two whole laps.
  const sourceRanges = evidenceRefs.map((evidenceId) => ({ evidenceId, startFraction: 0, endFraction: 1 }))
  const laps = [
    { evidenceId: 'lap-x', metrics: { totalDistanceMeters: 400, totalElapsedTimeSeconds: 96 } },
    { evidenceId: 'lap-y', metrics: { totalDistanceMeters: 1200 } },
  ]
  // The override replaces the whole structure, so the default `roleBouts` are gone as well.
  const segmentation = session({
    segments: [w1!, w2!, { ...a1!, evidenceRefs, sourceRanges }, ...others],
    nativeLaps: laps,
    structure: { type: 'INTERVAL', workBouts: [['a1'], ['b']], workSegmentIds: ['a1', 'b'] },
  })
  const rep = rowsOf(segmentation).find(({ id }) => id === 'a1')!
  // The child ids start with the segment's id, which keeps them apart from the rows of segments.
  expect(rep.children.map(({ id, sourceLabel }) => [id, sourceLabel])).toEqual([
    ['a1:source:0:0', '原始第 1 圈'],
    ['a1:source:1:0', '原始第 2 圈'],
  ])
})

test('the parts of a continuous run are numbered and have no roles', () => {
  // Without bouts nothing is grouped: the six segments give six rows, and even the two warm-up
  // laps stay separate.
  const rows = rowsOf(session({ structure: { type: 'CONTINUOUS' } }), false)
  expect(rows.map(({ marker, role }) => [marker, role])).toEqual(
    ['1', '2', '3', '4', '5', '6'].map((marker) => [marker, null]),
  )
})
