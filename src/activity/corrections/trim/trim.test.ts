/*
 * Checks the trimming of an activity's ends on made-up tracks with one sample per second: when
 * samples were recorded, which drives are proposed for cutting, which windows are allowed, and
 * what remains in them.
 */
import { expect, test } from 'vitest'
import { withTrack, type Activity } from '@/training/reading/columns'
import { activityTrimOf, proposedCuts, trimKeepWindow, trimTrackSamples, trimWindowStats } from './trim'

/** An activity of so many seconds at each speed. Its samples have UTC times, its record the runner's local time. */
function activityOf(...stretches: [seconds: number, metresPerSecond: number][]): Activity {
  // One speed for each second, so a stretch of 600 seconds gives 600 samples.
  const speeds = stretches.flatMap(([seconds, speed]) => Array<number>(seconds).fill(speed))
  let distance = 0
  const record = { id: 1, userId: 1, activityType: 'RUN', date: '2026-12-20T06:35:20' }
  return withTrack({
    trainResult: {
      ...record,
      data: speeds.map((enhancedSpeed, second) => ({
        timestamp: new Date(Date.parse('2026-12-19T22:35:25Z') + second * 1000).toISOString(),
        enhancedSpeed,
        distance: (distance += enhancedSpeed),
      })),
    },
  })
}

test('the activity starts at the time in its record, whatever the time zone of its samples', () => {
  const { at, total } = trimTrackSamples(activityOf([600, 3]))!
  // The first sample comes 5 seconds after the record's start once whole quarter hours are
  // ignored. The last of the 600 follows 599 seconds later, at 604.
  expect([at[0], total]).toEqual([5, 604])
  expect(trimTrackSamples(activityOf([1, 3]))).toBeNull()
})

const RUN: [number, number] = [1800, 3]
// The drive home adds up to 60 + 90 + 30 + 20 + 120 = 320 seconds. The drive to the start takes
// 240 samples, the last of them at 5 + 239 = 244. A sprint of 15 seconds stays below the 60 that a
// drive needs.
test.each<[string, [number, number][], { head: number; tail: number }]>([
  ['nothing from a run', [RUN], { head: 0, tail: 0 }],
  ['no sprint at the end of a run', [RUN, [15, 7.5]], { head: 0, tail: 0 }],
  [
    'a drive home with a red light, and the stop before it',
    [RUN, [60, 0], [90, 11], [30, 0], [20, 5], [120, 13]],
    { head: 0, tail: 320 },
  ],
  ['a drive to the start, and the stop after it', [[200, 12], [40, 0], RUN], { head: 244, tail: 0 }],
  ['nothing at a traffic light in the middle of a run', [RUN, [90, 0], RUN], { head: 0, tail: 0 }],
  ['nothing if everything was a drive', [[900, 12]], { head: 0, tail: 0 }],
])('the app proposes to cut off %s', (_, stretches, cuts) => {
  const run = activityOf(...stretches)
  const { head, tail } = proposedCuts(trimTrackSamples(run)!, run.trainResult)
  expect(Math.abs(head - cuts.head)).toBeLessThan(3)
  expect(Math.abs(tail - cuts.tail)).toBeLessThan(3)
})

// 600 − 300 − 240 leaves exactly 60 seconds, which is enough; one second less isn't. A negative
// cut counts as 0, and two cuts of half a second don't add up to one.
test.each([
  [600, 0.5, 0.5, null],
  [600, 300, 240, { keepFromSeconds: 300, keepToSeconds: 360 }],
  [600, 300, 241, null],
  [600, -5, 30, { keepFromSeconds: 0, keepToSeconds: 570 }],
  [59, 0, 1, null],
])(
  'a trim must cut at least a second at one end and leave at least a minute: %d s without %d s at the start and %d s at the end',
  (total, head, tail, kept) => {
    expect(trimKeepWindow(total, head, tail)).toEqual(kept)
  },
)

test('pauses don’t count towards the time that is left after trimming', () => {
  const timeline = trimTrackSamples(activityOf([600, 3]))!
  const pauses = [
    { elapsedStartS: 100, elapsedEndS: 160 },
    { elapsedStartS: null, elapsedEndS: 400 },
  ]
  // Of the 300 seconds in the window, the first pause takes 30, from 130 to 160. The pause without
  // a start isn't counted. 300 seconds at 3 metres per second make 900 metres.
  expect(trimWindowStats(timeline, 130, 430, pauses)).toEqual({ meters: 900, seconds: 270 })
  // NaN fails the check for `metres >= 0`, so no sample is left and the distance is null instead
  // of 0.
  const unmeasured = { ...timeline, track: { ...timeline.track, distance: new Float64Array(600).fill(NaN) } }
  expect(trimWindowStats(unmeasured, 0, 300, [])).toEqual({ meters: null, seconds: 300 })
})

test('a stored trim is read even if it is incomplete or has text instead of numbers', () => {
  expect(activityTrimOf({ trim: { removedHeadSeconds: '15' } })).toEqual({
    removedHeadSeconds: 15,
    removedTailSeconds: 0,
  })
  expect([activityTrimOf({}), activityTrimOf(null)]).toEqual([null, null])
})
