/*
 * Checks the calculations behind a segment's board and the bars of the runner's own attempts,
 * using plain objects with just the fields that are read.
 */
import { expect, test } from 'vitest'
import type { SegmentBoard, SegmentBoardEntry } from '@/lib/api/segments'
import { attemptBars } from './attempts'
import { distanceChoicesOf, finishStraight, isNewRecord } from './board'

test('the finish straight shows where each runner was when the fastest one finished', () => {
  // The last runner is 200 metres behind. With 5% to spare that makes 210, and the next size in
  // the series is 500.
  const entries = [200_000, 210_000, 250_000].map((elapsedMillis) => ({ elapsedMillis }))
  const { scale, shares } = finishStraight(entries, 1000)
  expect(scale).toBe(500)
  // Turns shares back into metres behind: 1000 × (1 - 200 / 210) is about 48.
  expect(shares.map((share) => Math.round((1 - share) * scale))).toEqual([0, 48, 200])
  // A single runner is at the finish line.
  expect(finishStraight(entries.slice(0, 1), 1000).shares).toEqual([1])
})

test('the distance of the shown board can be chosen, even if nobody has run it', () => {
  const distances = [
    { distanceMeters: 800, runnerCount: 2 },
    { distanceMeters: 400, runnerCount: 3 },
  ]
  const board = { distanceMeters: null, distances } as SegmentBoard
  // The board's own distance is added with 0 runners, and null sorts as 0, ahead of 400.
  expect(
    distanceChoicesOf(board).map(({ distanceMeters, runnerCount }) => [distanceMeters, runnerCount]),
  ).toEqual([
    [null, 0],
    [400, 3],
    [800, 2],
  ])
})

test('a first place counts as a new record for a week', () => {
  const now = new Date('2026-12-24T12:00:00Z')
  const first = (achievedAt: string, rank = 1) => isNewRecord({ rank, achievedAt } as SegmentBoardEntry, now)
  // Six days ago still counts, eight days ago doesn't, and second place never does.
  expect(first('2026-12-18T12:00:00Z')).toBe(true)
  expect(first('2026-12-16T12:00:00Z')).toBe(false)
  expect(first('2026-12-24T11:00:00Z', 2)).toBe(false)
})

test('only the best and the newest bar have a time, and only every fourth and the newest have a date', () => {
  const attempts = [230, 220, 240, 225, 235, 228].map((seconds, index) => ({
    trainResultId: index,
    startedAt: `2026-03-0${index + 1}T10:00:00Z`,
    elapsedMillis: seconds * 1000,
  }))
  const bars = attemptBars(attempts)
  expect(bars.map(({ time }) => time)).toEqual([null, '3:40', null, null, null, '3:48'])
  expect(bars.map(({ date }) => date)).toEqual(['3/1', null, null, null, '3/5', '3/6'])
  // The best time, 220 seconds, fills the height, and the worst, 240, keeps 0.35 so that its bar
  // stays visible.
  expect([bars[1]!.height, bars[2]!.height]).toEqual([1, 0.35])
  expect(attemptBars(attempts.slice(0, 1))).toMatchObject([{ height: 1, time: '3:50', date: '3/1' }])
})
