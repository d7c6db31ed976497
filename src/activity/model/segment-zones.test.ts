/*
 * Checks which zone a rep gets from the loads of its segments, and when a run can be shown segment
 * by segment. Segments b and c share a zone, a has another, and d has none, which covers ties,
 * sums and missing zones.
 */
import { expect, test } from 'vitest'
import type { IntensityZone } from '@/lib/api/records'
import { boutZones, dominantSegmentZone, segmentationWithRoles, segmentZoneOf } from './segment-zones'
import { rep } from './test-reps'

const load = (id: string, zone: IntensityZone, trainingClassName: string) => ({
  segmentationRevision: 'r1',
  segmentIds: [id],
  zone,
  trainingClassName,
})
const loads = [load('a', 'Z3', '阈值'), load('b', 'Z2', '有氧'), load('c', 'Z2', '有氧')]
/**
 * All four segments exist in each case; those without a given time have an undefined duration,
 * which counts as 0 s like null.
 */
const segmentationOf = (...seconds: (number | null)[]) => ({
  revision: 'r1',
  segments: ['a', 'b', 'c', 'd'].map((segmentId, index) => ({ segmentId, durationS: seconds[index] })),
})
const bout = (...segmentIds: string[]) =>
  rep(1000, 300, { segmentId: segmentIds[0], segmentIds, segmentationRevision: 'r1' })

// Times add up per zone, not per segment: a alone has 500 s, but b and c together have 600 s and
// win. A single segment without a zone, or one missing from the segmentation, leaves the whole rep
// without a zone.
test.each([
  ['the first one if both zones took equally long', [300, 300], ['a', 'b'], '阈值'],
  ['the second one if it took longer', [200, 400], ['a', 'b'], '有氧'],
  ['the one that two segments share if they took longer together', [500, 300, 300], ['a', 'b', 'c'], '有氧'],
  ['a segment of unknown length counts as 0 s', [1, null], ['b', 'a'], '阈值'],
  ['none if a segment has no zone', [300, 300, 300, 300], ['a', 'd'], undefined],
  ['none if a segment no longer exists', [300], ['a', 'x'], undefined],
])(
  'a rep of several segments has the zone in which most of its time was spent: %s',
  (_, seconds, ids, label) => {
    expect(dominantSegmentZone(bout(...ids), segmentationOf(...seconds), loads)?.label).toBe(label)
  },
)

test('a rep has no zone if its segmentation is outdated', () => {
  const segmentation = { ...segmentationOf(300, 300), revision: 'r2' }
  expect(dominantSegmentZone(bout('a', 'b'), segmentation, loads)).toBeNull()
})

test('a rep and a recovery with the same start index have separate zones', () => {
  // Both bouts have the same `fromIndex`, so only the kind in the key keeps the second from
  // overwriting the first.
  const recovery = { ...bout('b'), kind: 'recovery' as const }
  const zones = boutZones([bout('a'), recovery], segmentationOf(300, 300), loads)
  expect(segmentZoneOf(zones, bout('a'))).toMatchObject({ intensity: 'threshold' })
  expect(segmentZoneOf(zones, recovery)).toMatchObject({ intensity: 'aerobic' })
  expect(segmentZoneOf(zones, rep(1, 1, { fromIndex: 9 }))).toBeNull()
})

// For intervals, evidence on one segment is enough. A steady run needs no evidence, only a
// segment.
test.each([
  ['yes for a steady run', { structure: { type: 'CONTINUOUS' }, segments: [{ segmentId: 'a' }] }, true],
  [
    'yes for intervals with evidence',
    { segments: [{ segmentId: 'a' }, { segmentId: 'b', evidenceRefs: ['lap-1'] }] },
    true,
  ],
  ['no for segments without evidence', { segments: [{ segmentId: 'a' }] }, false],
  ['no for a steady run without segments', { structure: { type: 'CONTINUOUS' } }, false],
  [
    'no for a run that could not be segmented',
    { status: 'UNAVAILABLE', structure: { type: 'CONTINUOUS' }, segments: [{ segmentId: 'a' }] },
    false,
  ],
])('whether a run can be shown segment by segment: %s', (_, segmentation, hasRoles) => {
  expect(segmentationWithRoles(segmentation)).toBe(hasRoles ? segmentation : null)
})
