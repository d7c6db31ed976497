/*
 * Checks the arithmetic behind plots without rendering anything: paths are compared as strings,
 * axes as lists of ticks or label texts. The lane tests share a helper that spreads 0 to 10 over
 * the width, at a height of 100, so the expected coordinates can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { dayTicks } from './days'
import { lanePlot, type Point } from './lane'
import { linearScale, roundScale, WHOLE_STEPS } from './scale'

const lane = (width: number, low = 0, high = 10) =>
  lanePlot(linearScale(0, 10, 0, width), { low, high, ticks: [] }, width, 100)

test('a missing value leaves a gap, and a single value between two gaps is drawn as a dot', () => {
  // The index is the horizontal value, 10 px each. 12 lies beyond the scale and is drawn at its
  // end, at y 0 like 10.
  const course: Point[] = [0, 5, null, 2, NaN, 10, 12].map((value, at) => [at, value])
  const { line, area } = lane(100)
  expect(line(course)).toBe('M0 100L10 50h0M30 80h0M50 0L60 0h0')
  const upper = course.map(([at]): Point => [at, 8])
  // The lower line runs backwards, so that each stretch closes into one outline.
  expect(area(upper, course)).toBe('M0 20L10 20L10 50L0 100h0zM30 20L30 80h0zM50 20L60 20L60 0L50 0h0z')
})

test('a faster pace is drawn higher', () => {
  expect(
    lane(100, 360, 240).line([
      [0, 360],
      [5, 300],
      [10, 240],
    ]),
  ).toBe('M0 100L50 50L100 0h0')
})

test('a long series is drawn with at most four points a pixel, and still shows its peak', () => {
  const samples = Array.from({ length: 20_000 }, (_, place): Point => [
    place / 2000,
    place === 7777 ? 9 : place % 3,
  ])
  // About 100 samples share a pixel. The peak of 9 is at y 10, the others at 80 to 100.
  const path = lane(200).line(samples)
  expect(path.split('L').length).toBeLessThanOrEqual(4 * 200)
  expect(path).toContain(' 10L')
})

test.each([
  [0, 52, [0, 20, 40, 60]],
  [0, 0, [0, 1]],
  [130, 171, [120, 140, 160, 180]],
  [-14, 12, [-20, -10, 0, 10, 20]],
])('an axis from %d to %d has its ticks at %j', (lowest, highest, ticks) => {
  expect(roundScale(lowest, highest, WHOLE_STEPS).ticks).toEqual(ticks)
  // Compared as text, so that a tick such as 0.30000000000000004 would fail. For 0 to 0, the
  // smallest step is now 0.1 instead of 1.
  expect(roundScale(lowest / 10, highest / 10).ticks.map(String)).toEqual(
    (highest ? ticks.map((tick) => tick / 10) : [0, 0.1]).map(String),
  )
})

test('the same days stay labelled while the chart moves', () => {
  const textsOf = (from: number, to: number, most: number) =>
    dayTicks({ from, to }, '2026-12-23', most).map(({ text }) => text)
  expect(textsOf(-29, 5, 5)).toEqual(['11-30', '12-07', '12-14', '12-21'])
  // 34 days for 3 labels are 11.3 days each, so every second week is labelled. Weeks are numbered
  // from a fixed Monday, so moving by half a day doesn't switch to the other weeks.
  expect(textsOf(-29, 5, 3)).toEqual(textsOf(-29.5, 4.5, 3))
  expect(textsOf(-400, 5, 5)).toEqual(['2026年', '4月', '7月', '10月'])
  // 3655 / 5 is 731 days, more than 24 months of 30.4 days (729.6), so this falls back to the
  // largest step.
  expect(textsOf(-3650, 5, 5)).toEqual(['2018年', '2020年', '2022年', '2024年', '2026年'])
})
