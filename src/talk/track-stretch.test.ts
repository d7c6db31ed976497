/*
 * Checks the comparison of a part of a run with the whole, and the suggestion to run together
 * again. The comparison uses an invented run of 6 km with two constant paces, so each expected
 * figure can be worked out by hand. The date is fixed before each test and released after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RunTogether } from '@/lib/api/friends'
import { nextWeeklyRunSlot, runAgainInviteNote } from './run-together'
import {
  segmentSparklinePaths,
  summarizeTrackStretch,
  trackStretchText,
  type SampleRow,
} from './track-stretch'

beforeEach(() => void vi.setSystemTime('2026-12-24T12:00+08:00'))
afterEach(() => void vi.useRealTimers())

/** 5 km at 5:00, then one at 4:00 with a higher heart rate */
const rows = Array.from({ length: 601 }, (_, at): SampleRow => {
  // 601 samples, 10 m apart: 1500 s for the first 5 km, 240 s for the last, 1740 s in all.
  const metres = at * 10
  return [metres, metres <= 5000 ? metres * 0.3 : 1500 + (metres - 5000) * 0.24, metres <= 5000 ? 150 : 170]
})

test('a part of a run is compared with the whole run', () => {
  // The end at 9 km is clipped to 6. From 1200 s to 1740 s are 540 s for 2 km, so 270 s per km;
  // each third lies wholly within one pace.
  const stretch = summarizeTrackStretch(rows, 4, 9)!
  expect(stretch).toMatchObject({ fromKm: 4, toKm: 6, durationSeconds: 540, avgPaceSecPerKm: 270 })
  expect([stretch.firstThirdPaceSecPerKm, stretch.lastThirdPaceSecPerKm]).toEqual([300, 240])
  expect(trackStretchText(stretch)).toBe('第 4～6 公里 · 4:30/公里（整趟 4:50/公里） · 心率 150→170')
  expect(stretch.points).toHaveLength(60)

  const { pace, bandX, bandW } = segmentSparklinePaths(stretch, 300, 96)
  // 300 wide for 6 km makes 50 per km: the band starts at 200 and is 100 wide.
  expect([bandX, bandW]).toEqual([200, 100])
  const heights = pace.split(' ').map((point) => Number(point.split(',')[1]))
  // A smaller y is further up, so the faster end must have the smaller one.
  expect(heights.at(-1)).toBeLessThan(heights[0]!)
})

test('a part of a run is only compared if it is longer than 150 m and the run has at least three samples', () => {
  expect(summarizeTrackStretch(rows, 1, 1.15)).toBeNull()
  expect(summarizeTrackStretch(rows, 1, 1.16)).not.toBeNull()
  expect(summarizeTrackStretch(rows.slice(0, 2), 0, 5)).toBeNull()
})

test('the next run together is suggested for the same weekday and time, today if that time is still to come', () => {
  const run = { startedAt: '2026-12-08T07:00:00+08:00', place: '世纪公园', myDistanceKm: 8.2 } as RunTogether
  // 8 and 22 December are both Tuesdays; one minute before the start still gives the same day.
  expect(nextWeeklyRunSlot(run, Date.parse('2026-12-22T06:59:00+08:00'))).toEqual({
    day: '2026-12-22',
    time: '07:00',
    place: '世纪公园',
    distanceKm: 8,
  })
  expect(nextWeeklyRunSlot(run, Date.parse('2026-12-22T07:01:00+08:00')).day).toBe('2026-12-29')
  expect(runAgainInviteNote(run)).toBe('我们12月8日在世纪公园一起跑了 8.2 公里')
})
