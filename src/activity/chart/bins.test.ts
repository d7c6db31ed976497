/*
 * Checks how long recordings are reduced to a few points without losing what matters: single
 * peaks, the edges of the visible range, short surges and pauses. The made-up recordings use
 * regular times, so the expected points can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { LINE_GAP, outlineOf, peakLine } from './bins'

const seconds = Float64Array.from({ length: 36_000 }, (_, second) => second)
const whole = { min: 0, max: 36_000 }

test('ten hours are drawn with fewer than a thousand points, but a single peak or dip still shows', () => {
  const values = seconds.map((second) => 140 + (second % 7))
  values[12_345] = 201
  values[30_000] = 61
  values[30_001] = NaN
  // With 300 bins each one covers 120 seconds and adds at most its lowest and highest sample, so
  // about 600 points are expected.
  const points = peakLine(seconds, values, whole)
  expect(points.length).toBeLessThan(1000)
  expect(points).toContainEqual([12_345, 201])
  expect(points).toContainEqual([30_000, 61])
  expect(points.every(([x], index) => !index || x > points[index - 1]![0])).toBe(true)
  expect(peakLine(seconds, values, whole, true)).toContain(LINE_GAP)
})

test('half a minute is drawn with every sample, and the line reaches both edges of the chart', () => {
  // The range starts between samples 99 and 100 and ends between 130 and 131. One extra sample on
  // either side gives 99 to 131, which is 33 points.
  const points = peakLine(seconds, seconds, { min: 99.5, max: 130.5 })
  expect(points.map(([x]) => x)).toEqual(Array.from({ length: 33 }, (_, index) => 99 + index))
})

test('the outline shows a surge above the usual speed, and a gap where no speed was recorded', () => {
  const speeds = seconds.map((second) => (second > 20_000 && second < 21_000 ? NaN : 3))
  // Half a minute, much shorter than what one part of the outline covers
  speeds.fill(5, 10_000, 10_030)
  // A single wrong speed, as after a lost signal
  speeds[5000] = 40
  // Each of the 240 parts covers about 150 seconds, so neither the surge of 30 seconds nor the
  // single 40 moves a median.
  const { usual, best } = outlineOf(speeds, seconds, seconds, { from: 0, to: 35_999 }, whole)
  const heights = (points: typeof usual) => new Set(points.map(([, height]) => height))
  expect(heights(usual)).toEqual(new Set([3, NaN]))
  expect(heights(best)).toContain(5)
  expect(usual.find(([x]) => x > 20_200)?.[1]).toBeNaN()
  expect([usual[0]![0], usual.at(-1)![0]]).toEqual([0, 35_999])
})

// Six intervals over 302 seconds put the limit for a pause at 3 × 302 / 6 = 151 seconds, and the
// jump from 3 to 300 exceeds it.
test('the outline has a gap where the watch was paused', () => {
  const times = Float64Array.from([0, 1, 2, 3, 300, 301, 302])
  const { usual } = outlineOf(
    times.map(() => 3),
    times,
    times,
    { from: 0, to: 6 },
    { min: 0, max: 302 },
  )
  const gap = usual.findIndex(([x]) => Number.isNaN(x))
  expect([usual[gap - 1], usual[gap + 1]]).toEqual([
    [3, 3],
    [300, 3],
  ])
})

test('samples that are 35 seconds apart are drawn as a line, with a gap where the watch was paused', () => {
  // The limit is 3 × 2665 / 59, about 135 seconds: steps of 35 stay connected, while the one of
  // 635 breaks the line.
  const times = Float64Array.from({ length: 60 }, (_, index) => index * 35 + (index < 30 ? 0 : 600))
  const { usual } = outlineOf(
    times.map(() => 3),
    times,
    times,
    { from: 0, to: 59 },
    { min: 0, max: times[59]! },
  )
  const gaps = usual.flatMap(([x], index) =>
    Number.isNaN(x) ? [usual[index - 1]![0], usual[index + 1]![0]] : [],
  )
  expect(gaps).toEqual([times[29], times[30]])
  // All 60 samples plus one gap marker make 61 points.
  expect(usual.length).toBeGreaterThan(60)
})
