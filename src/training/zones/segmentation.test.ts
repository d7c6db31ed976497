/*
 * Checks how an activity's segments become laps, intensity zones, reps and colours. Almost
 * everything starts from one fixture, `intervals`, whose laps are linked to segments by evidence
 * ids and whose load segments are linked by revision and segment ids. Tests that need another
 * situation spread the fixture into a new object, so it stays the same for the tests after them.
 */
import { describe, expect, it } from 'vitest'
import type { LoadSegment } from '@/lib/api/records'
import { buildRepStructure, groupRepsByDistance, type RepBout } from './reps'
import { lapIntensities, matchSegmentationRevision } from './lap-zones'
import {
  segmentationLaps,
  type ActivitySegment,
  type ActivitySegmentation,
  type SegmentRole,
} from './segmentation'
import { segmentRoleChoices, segmentRoleColor } from './segment-colors'

/**
 * Takes one parameter, so it can be passed straight to `map`, whose index is ignored.
 */
const id = (number: number) => `seg-${String(number).padStart(64, '0')}`

/**
 * Numbers are chosen so that results can be worked out by hand. Segment 2 has a heart rate of 120
 * and segment 3 one of 130. Two neighbours share a lap: 1 and 2 refer to `lap-1`, 7 and 8 to
 * `lap-4`, so nothing refers to `lap-5`.
 */
const segment = (
  number: number,
  role: SegmentRole,
  distanceM: number | null,
  durationS: number,
): ActivitySegment => ({
  segmentId: id(number),
  role,
  distanceM,
  durationS,
  metrics: { avgHeartRate: 100 + number * 10 },
  evidenceRefs: [`lap-${Math.ceil(number / 2)}`],
})

/** Warm-up, 2 × (two work segments and a jog), cool-down */
const intervals: ActivitySegmentation = {
  revision: 'r2',
  status: 'READY',
  segments: [
    segment(1, 'WARMUP', 2000, 700),
    segment(2, 'WORK', 600, 120),
    segment(3, 'WORK', 400, 80),
    segment(4, 'RECOVERY', 200, 90),
    segment(5, 'WORK', 600, 122),
    segment(6, 'WORK', 400, 78),
    segment(7, 'RECOVERY', 200, 95),
    segment(8, 'COOLDOWN', 1000, 400),
  ],
  structure: {
    type: 'INTERVAL',
    workSegmentIds: [2, 3, 5, 6].map(id),
    workBouts: [[2, 3].map(id), [5, 6].map(id)],
    recoverySegmentIds: [4, 7].map(id),
  },
  nativeLaps: ['lap-1', 'lap-2', 'lap-3', 'lap-4', 'lap-5'].map((evidenceId) => ({
    evidenceId,
    metrics: { totalDistanceMeters: 1000, deviceField: 1 },
  })),
}

/**
 * The default revision is that of `intervals`; a load from an older segmentation has to name its
 * own.
 */
const load = (ids: number[], zone: LoadSegment['zone'], segmentationRevision = 'r2'): LoadSegment => ({
  segmentationRevision,
  segmentIds: ids.map(id),
  zone,
})

describe('laps and their zones', () => {
  it('a lap has a zone only if load segments of that zone cover the whole lap', () => {
    const laps = segmentationLaps(intervals)
    // The metrics are spread into the lap itself, so a field that the types don't know, such as
    // `deviceField`, is kept.
    expect(laps[0]).toEqual({
      evidenceId: 'lap-1',
      totalDistanceMeters: 1000,
      deviceField: 1,
      segmentationRevision: 'r2',
      segmentIds: [1, 2].map(id),
    })
    // Segment 8 is left out on purpose. Lap 1 has segments 1 and 2, both Z2; lap 2 has 3 and 4, in
    // Z2 and Z3; lap 3 has 5 and 6, both Z5; lap 4 has 7 in Z1 and 8 without a load.
    const loads = [load([1, 2, 3], 'Z2'), load([4], 'Z3'), load([5, 6], 'Z5'), load([7], 'Z1')]
    expect(lapIntensities(laps, loads, intervals).map((lap) => lap?.intensity ?? null)).toEqual([
      'aerobic',
      null, // two zones
      'interval',
      null, // partly uncovered
      null, // no segment
    ])
    // Segment 4 is covered by the Z3 load, but ids count only within one revision, and this lap is
    // of `r1` while the loads are of `r2`.
    expect(lapIntensities([{ segmentId: id(4), segmentationRevision: 'r1' }], loads, intervals)).toEqual([
      null,
    ])
  })

  it('load segments of an older revision count only if none is current and all segments they cover still exist', () => {
    // Only the first can be carried over: the second also names segment 99, which `intervals`
    // lacks, and the third covers nothing.
    const older = [load([2], 'Z5', 'r1'), load([2, 99], 'Z5', 'r1'), load([], 'Z5', 'r1')]
    expect(matchSegmentationRevision(intervals, older)).toEqual([older[0]])
    // One load of the current revision displaces all older ones, and it is kept although segment
    // 99 doesn't exist: that check is for older revisions only.
    expect(matchSegmentationRevision(intervals, [...older, load([99], 'Z2')])).toEqual([load([99], 'Z2')])
    // An unavailable segmentation has no usable revision, even though `r2` is still set on it.
    expect(matchSegmentationRevision({ ...intervals, status: 'UNAVAILABLE' }, older)).toEqual([])
  })

  it('kilometre splits replace missing laps, and their elapsed time isn’t taken for timer time', () => {
    // The basis decides which duration field is filled. With ELAPSED, `totalTimerTimeSeconds`
    // stays unset, so nobody mistakes time that may include pauses for running time.
    const kilometerSplits = [{ distanceM: 1000, durationS: 300, durationBasis: 'ELAPSED' as const }]
    const laps = segmentationLaps({ revision: 'r2', kilometerSplits })
    expect(laps).toEqual([
      { totalDistanceMeters: 1000, totalElapsedTimeSeconds: 300, segmentationRevision: 'r2', segmentIds: [] },
    ])
    // Neither the lap nor the load has segments. A bare check that every segment is covered would
    // be true for an empty list, so this pins down that such a lap has no zone.
    expect(lapIntensities(laps, [load([], 'Z2')], { revision: 'r2' })).toEqual([null])
  })
})

describe('the reps of a session', () => {
  it('are merged from their segments, with a heart rate weighted by time', () => {
    const { structured, reps, repRecoveries, segments } = buildRepStructure(intervals)
    expect(structured).toBe(true)
    expect(reps).toHaveLength(2)
    // Segments 2 and 3 make the first rep: 600 + 400 m in 120 + 80 s, which is 200 s per km. The
    // heart rate is (120 × 120 + 130 × 80) / 200 = 124, where a plain mean would give 125. The
    // indexes count from zero in the list of all segments.
    expect(reps[0]).toMatchObject({
      fromIndex: 1,
      toIndex: 2,
      distanceM: 1000,
      durationS: 200,
      paceSecPerKm: 200,
      avgHeartRate: 124,
    })
    expect(repRecoveries.map(({ durationS }) => durationS)).toEqual([90, 95])
    // Warm-up and cool-down are left out, and the two work segments of a bout count as one entry.
    expect(segments.map(({ kind }) => kind)).toEqual(['work', 'recovery', 'work', 'recovery'])
  })

  it('don’t include one with a segment whose distance is unknown', () => {
    // Index 2 is segment 3, part of the first bout. That whole rep is dropped rather than
    // shortened to segment 2, and the second one remains.
    const segments = intervals.segments!.map((item, index) =>
      index === 2 ? { ...item, distanceM: null } : item,
    )
    expect(buildRepStructure({ ...intervals, segments }).reps).toHaveLength(1)
  })

  // The group names a single segment, yet the last row below expects four reps: as many as there
  // are WORK segments, since without a structure no bouts join them in pairs.
  const grouped = [{ groupId: 'g', segmentIds: [id(2)] }]
  it.each<[string, ActivitySegmentation | null, string, number]>([
    ['without a segmentation', null, 'insufficient-data', 0],
    ['with an unavailable segmentation', { ...intervals, status: 'UNAVAILABLE' }, 'insufficient-data', 0],
    ['in a steady run', { ...intervals, structure: { type: 'CONTINUOUS' } }, 'continuous', 0],
    ['in an unknown structure', { ...intervals, structure: { type: 'HILLS' } }, 'insufficient-data', 0],
    ['without a structure or groups', { ...intervals, structure: null }, 'continuous', 0],
    [
      'without a structure, but with a group',
      { ...intervals, structure: null, groups: grouped },
      'structured',
      4,
    ],
  ])('are looked for %s, with the result $2', (_, segmentation, reason, reps) => {
    const structure = buildRepStructure(segmentation)
    expect([structure.reason, structure.reps.length]).toEqual([reason, reps])
  })

  // The pace fits the duration: a quarter of a second per metre is 250 s per km. The cast allows
  // leaving out fields of `RepBout` that grouping by distance doesn't need here.
  const rep = (distanceM: number, more: Partial<RepBout> = {}) =>
    ({
      distanceM,
      durationS: distanceM / 4,
      paceSecPerKm: 250,
      avgHeartRate: null,
      groupIds: [],
      ...more,
    }) as RepBout

  it('are grouped by distance if they have no segments, otherwise as the service grouped them', () => {
    const distances = (reps: RepBout[]) =>
      groupRepsByDistance(reps).map((group) => [group.distanceM, group.count])
    // 410 and 400 m are close enough to form one group, shown by their mean of 405. The rep
    // without distance is dropped, and groups are sorted by distance, not by order of running.
    expect(distances([rep(1000), rep(410), rep(800), rep(400), rep(0)])).toEqual([
      [405, 2],
      [800, 1],
      [1000, 1],
    ])
    // A rep with a segment but no group isn't grouped by distance instead.
    expect(distances([rep(400, { segmentId: 'a' })])).toEqual([])
    const ofService = [
      rep(400, { segmentId: 'a', groupIds: ['x'] }),
      rep(1000, { segmentId: 'b', groupIds: ['x', 'y'] }),
    ]
    // A rep counts in each of its groups: `x` has the mean of 400 and 1000 m, and `y` has the
    // second rep alone. Unlike above, very different distances stay together.
    expect(distances(ofService)).toEqual([
      [700, 2],
      [1000, 1],
    ])
  })
})

it('segments are coloured by intensity if it is known and the anchors can be trusted, else by role; the likeliest roles are offered first', () => {
  const trusted = { lt2_pace_sec_per_km: 300, profile_confidence: 0.8 }
  // Segment 2, run at 200 s per km, well faster than the anchor of 300.
  const work = intervals.segments![1]!
  expect(segmentRoleColor('WORK', work, trusted)).toBe('var(--intensity-critical)')
  expect(segmentRoleColor('WORK', work, trusted, 'speed')).toBe('var(--intensity-speed)')
  // Null differs from leaving the argument out: it says that the intensity is unknown, so the
  // role's colour is used although the anchors would do.
  expect(segmentRoleColor('WORK', work, trusted, null)).toBe('#d44848')
  expect(segmentRoleColor('WORK', work, null)).toBe('#d44848')
  expect(segmentRoleColor(null, work, null)).toBe('var(--intensity-unknown)')
  // A probability can't be 2. Taken at face value it would put WARMUP first; instead it comes
  // after RECOVERY with its 0.
  const roleProbabilities = { COOLDOWN: 0.3, WARMUP: 2, RECOVERY: 0 }
  expect(segmentRoleChoices({ ...work, roleProbabilities }, null).map(({ role }) => role)).toEqual([
    'COOLDOWN',
    'RECOVERY',
    'WARMUP',
  ])
})
