/*
 * Checks how the work segments of a run become repetitions and what is shown of them: totals,
 * intensity, bars and the text of the structure. The helpers build an interval session by default;
 * a `structure` that a test passes replaces the default one whole.
 */
import { expect, test } from 'vitest'
import type { TrainResultItem } from '@/lib/api/records'
import type { ActivitySegment, ActivitySegmentation } from '@/training/zones/segmentation'
import { activity } from '@/training/test-records'
import { barHeights, matchPreviewBars } from './preview-bars'
import { structureText } from './texts'
import { boutAggregate, workBoutGroups, workBoutPaceBars } from './work-bouts'

const profile = {
  lt1_pace_sec_per_km: 300,
  lt2_pace_sec_per_km: 270,
  critical_speed_pace_sec_per_km: 255,
  mas_pace_sec_per_km: 240,
  profile_confidence: 0.8,
}

/**
 * A segment is 1000 m long by default, so its duration in seconds is also its pace per km.
 */
const work = (segmentId: string, durationS: number | null, more: Partial<ActivitySegment> = {}) =>
  ({ segmentId, role: 'WORK', distanceM: 1000, durationS, ...more }) satisfies ActivitySegment

const run = (
  segments: ActivitySegment[],
  more: Partial<ActivitySegmentation> = {},
  item: Partial<TrainResultItem> = {},
): TrainResultItem => {
  const segmentation = { revision: 'r1', segments, structure: { type: 'INTERVAL' }, ...more }
  return { ...activity(4, { segmentation }), loadProfile: profile, ...item }
}

const jog = { ...work('jog', 200), role: 'RECOVERY' as const }

test('segments of the same repetition are grouped, and a segment that is in no group is a repetition by itself', () => {
  const intervals = run([work('a', 240), jog, work('b', 120), work('c', 125), work('d', 250)], {
    structure: { type: 'INTERVAL', workBouts: [['d'], ['b', 'c', 'jog']] },
  })
  // The order is that of the segments, not of `workBouts`. `a` is listed nowhere and stands alone,
  // and `jog` is left out for its role although an entry lists it.
  const ids = workBoutGroups(intervals).map((bout) => bout.map(({ segmentId }) => segmentId).join())
  expect(ids).toEqual(['a', 'b,c', 'd'])
  expect(workBoutGroups(run([work('a', 240)], { status: 'UNAVAILABLE' }))).toEqual([])
  expect(workBoutGroups(run([work('a', 240)], { structure: { type: 'CONTINUOUS' } }))).toEqual([])
})

test('the time of a repetition is unknown if a part of it wasn’t measured, and its heart rate comes from the other parts', () => {
  const beating = (beats: number | null) => ({ metrics: { avgHeartRate: beats } })
  // The heart rate is weighted by time: (300 × 160 + 100 × 180) / 400 = 165, where a plain mean
  // would give 170.
  expect(boutAggregate([work('a', 300, beating(160)), work('b', 100, beating(180))])).toEqual({
    distanceM: 2000,
    durationS: 400,
    pace: 200,
    heartRate: 165,
  })
  // Without a duration the 180 beats of `b` have no weight, so the 160 of `a` remain.
  expect(boutAggregate([work('a', 300, beating(160)), work('b', null, beating(180))])).toEqual({
    distanceM: 2000,
    durationS: null,
    pace: null,
    heartRate: 160,
  })
})

test('a repetition has the intensity that the service knows, or else that of its pace', () => {
  const trainingLoadSegments = [
    { segmentationRevision: 'r1', segmentIds: ['a'], zone: 'Z5' as const, zoneName: '最大摄氧量强度' },
  ]
  // The service's answer covers only `a`, and for the same revision. `b` is judged by its pace of
  // 262 s, which lies between the anchors 255 and 270.
  const { bars } = workBoutPaceBars(run([work('a', 250), work('b', 262)], {}, { trainingLoadSegments }))
  expect(bars).toMatchObject([
    { ordinal: 1, color: 'var(--intensity-interval)', intensityLabel: '最大摄氧量强度', speed: 4 },
    { ordinal: 2, color: 'var(--intensity-critical)', intensityLabel: '临界配速附近' },
  ])
})

test('without reliable pace anchors, the intensity of repetitions is unknown', () => {
  const loadProfile = { ...profile, profile_confidence: 0.2 }
  const intervals = run([work('a', 240), work('b', 250)], {}, { loadProfile })
  // Here the label also names the role, since the colour shows just that; the preview below has a
  // colour of its own for unknown intensity.
  expect(workBoutPaceBars(intervals).bars[0]!.intensityLabel).toBe('训练角色 · 强度未知')
  expect(matchPreviewBars(intervals).bars).toMatchObject([
    { label: '第 1 组', seconds: 240, color: 'var(--intensity-unknown)', intensityLabel: '强度未知' },
    { label: '第 2 组', seconds: 250, color: 'var(--intensity-unknown)', intensityLabel: '强度未知' },
  ])
})

test('a run without repetitions shows its average pace, and of more than 80 repetitions only the first 80 are shown', () => {
  const summary = { distance: 10, exerciseTime: 'PT50M' }
  const steady = run([work('a', 600)], { structure: { type: 'CONTINUOUS' } }, { summary })
  // Without groups one bar stands for the whole run: 50 minutes over 10 km are 300 s per km.
  expect(matchPreviewBars(steady)).toMatchObject({
    bars: [{ label: '全程', seconds: 300 }],
    truncated: false,
  })

  // 81 is the smallest number that goes over the limit.
  const many = matchPreviewBars(run(Array.from({ length: 81 }, (_, index) => work(`s${index}`, 90))))
  expect([many.bars.length, many.truncated]).toEqual([80, true])
  expect(matchPreviewBars(null)).toEqual({ bars: [], truncated: false })
})

test('the fastest repetition has the tallest bar, and one without a pace still has a low bar', () => {
  const heights = (...paces: (number | null)[]) => barHeights(paces.map((seconds) => ({ seconds })))
  // Heights are relative to the fastest: 400 s gets half of the 64 for 200 s. In proportion, 2000
  // s would get 6.4, but a known pace isn't drawn that low, and it stays above the 8 for an
  // unknown one.
  expect(heights(200, 400, 2000, null)).toEqual([64, 32, 16, 8])
  expect(heights(null)).toEqual([8])
})

// A label is preferred and loses the space before its units. Without one, the text counts the
// groups, or names the type alone.
test.each([
  [{ type: 'INTERVAL', label: '6 × 400 m + 2 KM' }, '6 × 400m + 2KM'],
  [{ type: 'INTERVAL', workBouts: [['a'], ['b']] }, '间歇训练 · 2 组'],
  [{ type: 'CONTINUOUS' }, '连续训练'],
  [null, ''],
])('the structure %o is shown as "%s"', (structure, text) => {
  expect(structureText(run([work('a', 240), work('b', 250)], { structure }))).toBe(text)
})
