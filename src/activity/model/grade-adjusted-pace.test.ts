/*
 * Checks the grade-adjusted pace at three levels: a whole activity, one rep matched to segments by
 * id and revision, and the average over several reps.
 */
import { expect, test } from 'vitest'
import type { LoadSegment } from '@/lib/api/records'
import { averageGradeAdjusted, gradeAdjustedSummary, segmentGapPace } from './grade-adjusted-pace'
import { rep } from './test-reps'

/**
 * Leaving out the third argument marks the adjustment as unavailable, whereas null keeps it
 * applied but without a pace; both count as unknown slope.
 */
const stretch = (
  distanceM: number | null,
  paceSecPerKm: number | null,
  equivalentPaceSecPerKm?: number | null,
  more: LoadSegment = {},
): LoadSegment => ({
  distanceM,
  paceSecPerKm,
  equivalentPaceSecPerKm,
  gradeAdjustmentStatus: equivalentPaceSecPerKm === undefined ? 'unavailable' : 'applied',
  ...more,
})

// In the second case 3000 metres at 280 and 1000 at 320 give (3 × 280 + 320) / 4 = 290; the short
// stretch has no adjusted pace, so its actual one stands in.
test.each<[string, LoadSegment[], object | null]>([
  [
    'a stretch of unknown slope counts as level',
    [stretch(1000, 300, 270), stretch(1000, 300)],
    { gap: 285, actual: 300 },
  ],
  [
    'longer stretches count for more',
    [stretch(3000, 300, 280), stretch(1000, 320)],
    { gap: 290, actual: 305 },
  ],
  ['there is none if no slope is known', [stretch(1000, 300), stretch(1000, 300, null)], null],
  [
    'a stretch without a pace is left out',
    [stretch(1000, null, 250), stretch(1000, 300, 270)],
    { gap: 270, actual: 300 },
  ],
])('the grade-adjusted pace of a whole activity: %s', (_, segments, expected) => {
  expect(gradeAdjustedSummary(segments)).toEqual(expected)
})

/**
 * Ids and revisions come in snake case and camel case, so that both spellings are covered.
 */
const loads = [
  stretch(1000, 300, 280, { segment_ids: ['a'], segmentation_revision: 'r1' }),
  stretch(1000, 320, 300, { segmentIds: ['b'], segmentationRevision: 'r1' }),
  stretch(1000, 300, 280, { segmentIds: ['old'], segmentationRevision: 'r0' }),
  stretch(1000, 300, undefined, { segmentIds: ['flat'], segmentationRevision: 'r1' }),
]
const repOf = (...segmentIds: string[]) =>
  rep(1000, 300, { segmentId: segmentIds[0], segmentIds, segmentationRevision: 'r1' })

test('a rep has a grade-adjusted pace only if the current segmentation has one for all its segments', () => {
  expect(segmentGapPace(repOf('a', 'b'), loads)).toEqual({ gap: 290, actual: 310 })
  // Each list fails for its own reason: an id that no segment has, a segment of another revision,
  // one without an adjusted pace, and no ids at all.
  for (const ids of [['a', 'x'], ['old'], ['a', 'flat'], []])
    expect(segmentGapPace(repOf(...ids), loads)).toBeNull()
})

test('there is an average grade-adjusted pace only if at least half of the reps have one', () => {
  const [known, unknown] = [repOf('a'), repOf('x')]
  // Two known reps of four are exactly half, which is enough; one of three isn't.
  expect(averageGradeAdjusted([known, repOf('b'), unknown, unknown], loads)).toEqual({
    gap: 290,
    actual: 310,
  })
  expect(averageGradeAdjusted([known, unknown, unknown], loads)).toBeNull()
  expect(averageGradeAdjusted([], loads)).toBeNull()
})
