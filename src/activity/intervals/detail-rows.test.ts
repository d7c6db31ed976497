import { expect, test } from 'vitest'
import type { LoadSegment } from '@/lib/api/records'
import { buildRepStructure } from '@/training/zones/reps'
import { segmentationLaps, type ActivitySegmentation } from '@/training/zones/segmentation'
import { buildIntervalDetailRows, equivalentPaceOfSegments } from './detail-rows'

const load = (ids: string[], changes: Partial<LoadSegment> = {}): LoadSegment => ({
  segmentIds: ids,
  durationS: 300,
  equivalentPaceSecPerKm: 250,
  gradeAdjustmentStatus: 'applied',
  gradeCoverage: 0.9,
  ...changes,
})

test.each([
  ['two segments that share a stretch', ['a', 'b'], [load(['a', 'b'])], 250],
  [
    'two segments with a stretch each',
    ['a', 'b'],
    [load(['a']), load(['b'], { durationS: 600, equivalentPaceSecPerKm: 300 })],
    281.25,
  ],
  [
    'segments whose slopes are not known well enough',
    ['a', 'b'],
    [load(['a', 'b'], { gradeCoverage: 0.79 })],
    null,
  ],
  ['a segment whose stretch also covers another one', ['a'], [load(['a', 'b'])], null],
  ['two segments of which one has no stretch', ['a', 'b'], [load(['a'])], null],
  ['a segment with two stretches', ['a'], [load(['a']), load(['a'])], null],
])('the grade-adjusted pace of %s', (_, ids, loads, pace) => {
  expect(equivalentPaceOfSegments(ids, loads)).toEqual(pace)
})

/** A warm-up in two laps, a rep in two, a jog, and a rep in one */
function session(changes: Partial<ActivitySegmentation> = {}): ActivitySegmentation {
  const parts = [
    ['w1', 'WARMUP', 1000, 330],
    ['w2', 'WARMUP', null, 340],
    ['a1', 'WORK', 1000, 240],
    ['a2', 'WORK', 1000, 250],
    ['r', 'RECOVERY', 100, 150],
    ['b', 'WORK', 1000, 245],
  ] as const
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

test('a session has a row for each rep, which contains the segments of which it is made', () => {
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

test('a rep that the watch recorded as several laps contains them', () => {
  const [w1, w2, a1, ...others] = session().segments!
  const evidenceRefs = ['lap-x', 'lap-y']
  const sourceRanges = evidenceRefs.map((evidenceId) => ({ evidenceId, startFraction: 0, endFraction: 1 }))
  const laps = [
    { evidenceId: 'lap-x', metrics: { totalDistanceMeters: 400, totalElapsedTimeSeconds: 96 } },
    { evidenceId: 'lap-y', metrics: { totalDistanceMeters: 1200 } },
  ]
  const segmentation = session({
    segments: [w1!, w2!, { ...a1!, evidenceRefs, sourceRanges }, ...others],
    nativeLaps: laps,
    structure: { type: 'INTERVAL', workBouts: [['a1'], ['b']], workSegmentIds: ['a1', 'b'] },
  })
  const rep = rowsOf(segmentation).find(({ id }) => id === 'a1')!
  expect(rep.children.map(({ id, sourceLabel }) => [id, sourceLabel])).toEqual([
    ['a1:source:0:0', '原始第 1 圈'],
    ['a1:source:1:0', '原始第 2 圈'],
  ])
})

test('a continuous run has parts without roles', () => {
  const rows = rowsOf(session({ structure: { type: 'CONTINUOUS' } }), false)
  expect(rows.map(({ marker, role }) => [marker, role])).toEqual(
    ['1', '2', '3', '4', '5', '6'].map((marker) => [marker, null]),
  )
})
