/*
 * Checks how raw samples turn into the columns of a track: which samples survive, how timestamps
 * are read and how gaps in the distance are filled. Helpers wrap samples in a record, run
 * `readTrack` on it and reduce the result to plain values, while the distance fill is tested
 * directly on typed arrays.
 */
import { expect, test } from 'vitest'
import type { TrainSample } from '@/lib/api/records'
import { activity } from './test-records'
import { fillDistance, readTrack } from './track'

const START = Date.parse('2026-03-08T22:00:58Z')
/**
 * The start is at second 58, so offsets 0 and 1 share a minute and 2 falls in the next. The reader
 * must therefore both reuse its cached minute and replace it.
 */
const SECONDS = [0, 1, 2, 63, 3600]

const iso = (second: number) => new Date(START + second * 1000).toISOString()
const trackOf = (data: TrainSample[], record = {}) => readTrack(activity(1, { ...record, data }).trainResult)
/**
 * The heart rate makes each sample worth keeping, so only an unreadable time can drop it.
 */
const timesOf = (timestamps: TrainSample['timestamp'][], record = {}) => {
  const track = trackOf(
    timestamps.map((timestamp) => ({ timestamp, heartRate: 150 })),
    record,
  )
  return track && { startedAt: track.startedAt, seconds: [...track.seconds] }
}

test.each<[string, (second: number) => string | number]>([
  ['texts in UTC', iso],
  ['texts without milliseconds', (second) => iso(second).replace('.000', '')],
  ['texts with an offset', (second) => iso(second + 7200).replace('Z', '+02:00')],
  ['texts without an offset, in the runner’s time zone', (second) => iso(second + 8 * 3600).slice(0, 19)],
  ['epoch seconds', (second) => START / 1000 + second],
  ['epoch milliseconds', (second) => START + second * 1000],
  ['epoch nanoseconds as text', (second) => `${START + second * 1000}000000`],
])('a track reads times given as %s', (_, write) => {
  expect(timesOf(SECONDS.map(write))).toEqual({ startedAt: START, seconds: SECONDS })
})

test('samples without a readable time are left out; if all times are missing or equal, samples are a second apart', () => {
  // The text after the seconds differs from the first sample's, so the cached minute isn't reused
  // and the fraction survives as 1.25.
  const fraction = iso(1).replace('.000', '.250')
  expect(timesOf([iso(0), 'soon', fraction, '2026-03-08T22:01:75Z', null, iso(4)])?.seconds).toEqual([
    0, 1.25, 4,
  ])
  const date = iso(0)
  for (const timestamps of [
    [null, 'soon', undefined],
    [iso(9), iso(9), iso(9)],
  ]) {
    // Three samples at second 9 start at the record's date, because equal times are replaced by it
    // plus index × 1000 ms.
    expect(timesOf(timestamps, { date })).toEqual({ startedAt: START, seconds: [0, 1, 2] })
  }
})

test('missing and unusable values are NaN in their columns', () => {
  // The first sample holds only zeros, so it is dropped and the track starts a second later. The
  // second stays for its elevation of -3, although 0, 0 is no usable position.
  const track = trackOf([
    { timestamp: iso(0), distance: 0, enhancedSpeed: 0, heartRate: 0 },
    { timestamp: iso(1), distance: 0, elevationMeters: -3, positionLatitude: 0, positionLongitude: 0 },
    {
      timestamp: iso(2),
      distance: 3,
      cadence: 88,
      enhancedSpeed: 3,
      positionLatitude: 31,
      positionLongitude: 121,
    },
    { timestamp: iso(3), heartRate: 150, enhancedSpeed: 0, positionLatitude: 31, positionLongitude: 121 },
  ])!
  const { count, startedAt, has, ...columns } = track
  expect(count).toBe(3)
  expect(startedAt).toBe(START + 1000)
  expect(Object.fromEntries(Object.entries(columns).map(([name, column]) => [name, [...column]]))).toEqual({
    seconds: [0, 1, 2],
    heartRate: [NaN, NaN, 150],
    cadence: [NaN, 176, NaN],
    speed: [NaN, 3, NaN],
    elevation: [-3, NaN, NaN],
    distance: [0, 3, NaN],
    filledDistance: [0, 3, 3],
    longitude: [NaN, 121, 121],
    latitude: [NaN, 31, 31],
    route: [1, 2],
  })
  // `position` is false because all usable positions are the same.
  expect(has).toEqual({ heartRate: true, cadence: true, pace: true, elevation: true, position: false })
})

test('a missing distance is interpolated by time, and the filled distance never decreases', () => {
  // From 10 m at second 1 to 40 m at second 7 is 5 m/s, which gives 15 and 35 in the gap. The step
  // back to 35 stays at 40, and both ends take the nearest known value.
  const distance = Float64Array.of(NaN, 10, NaN, NaN, 40, 35, 50, NaN)
  const seconds = Float64Array.of(0, 1, 2, 6, 7, 8, 9, 10)
  expect([...fillDistance(distance, seconds)]).toEqual([10, 10, 15, 35, 40, 40, 50, 50])
})

test('a record without usable samples or without a time of day has no track', () => {
  // This sample is usable, so the last null below comes from the date's precision alone.
  const data = [{ timestamp: iso(0), heartRate: 150 }]
  expect(trackOf([])).toBeNull()
  expect(trackOf([{ timestamp: iso(0), distance: 0 }])).toBeNull()
  expect(trackOf(data, { nativeMetricsJson: { datePrecision: 'DATE_ONLY' } })).toBeNull()
})
