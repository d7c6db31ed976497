/*
 * Checks the wording of slope comparisons and the limits of the climbing plot. Both tests read one
 * fixture with deliberate gaps: a non-numeric grade, a missing pace cost and a slope given as
 * text.
 */
import { expect, test } from 'vitest'
import {
  bucketReading,
  climbingPlot,
  costChangeAt,
  isGradeInBucket,
  middleGradeOf,
  readSlopeCosts,
} from './climbing'

const data = {
  up: {
    now: {
      dots: [
        [4, 9],
        [13, 30],
        ['x', 3],
      ],
      slope: 2,
      intercept: 1,
      buckets: [
        { label: '1–3%', paceCost: 9, count: 6 },
        { label: '3–6%', count: 1 },
      ],
    },
    before: { slope: '3', buckets: [{ label: '1–3%', paceCost: 11, count: 4 }] },
  },
}

test('a range of grades is compared with three months ago as far as its values are known', () => {
  const up = readSlopeCosts(data, 'up')
  expect(bucketReading(up, 'up', 0)).toEqual({
    title: '1–3% 上坡（6 段）',
    text: '平均掉速 9 秒/公里（3 个月前 11）；拟合心率多涨约 5 次/分（3 个月前 6）。',
  })
  // The middle of 3–6% is 4.5, so the lines give 1 + 2 × 4.5 = 10 and 3 × 4.5 = 13.5, rounded to
  // 14.
  expect(bucketReading(up, 'up', 1).text).toBe('拟合心率多涨约 10 次/分（3 个月前 14）。')
  expect(costChangeAt(up, middleGradeOf(null))).toEqual({ grade: 6, now: 13, before: 18 })
  expect(costChangeAt(readSlopeCosts(data, 'down'), 6)).toBeNull()
})

test('a stretch that is too steep for the axis is drawn at the end of the axis, and belongs to the steepest range', () => {
  const { dots, scale } = climbingPlot(readSlopeCosts(data, 'up'))
  expect(dots.map(({ grade, own }) => [grade, isGradeInBucket(own, 3)])).toEqual([
    [4, false],
    [12, true],
  ])
  // The earlier line reaches 3 × 12 = 36, above every dot, and is rounded up to the next ten.
  expect(scale.high).toBe(40)
  expect(climbingPlot(readSlopeCosts({}, 'up')).scale.high).toBe(20)
})
