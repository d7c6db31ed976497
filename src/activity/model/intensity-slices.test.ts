/*
 * Three equal shares of 33.3 per cent round down to 99 in all, and the missing point goes to the
 * easiest. The blank label merges with 强度未知, 60 + 40 seconds, and the NaN entry is dropped.
 */
import { expect, test } from 'vitest'
import { intensitySlices } from './intensity-slices'

test('the percentages shown add up to 100, and the slices go from easy to hard, with the unknown one last', () => {
  const result = intensitySlices([
    { intensity: 'interval', label: '间歇', seconds: 100 },
    { intensity: 'unknown', label: ' ', seconds: 60 },
    { intensity: 'aerobic', label: '有氧', seconds: 100 },
    { intensity: 'unknown', label: '强度未知', seconds: 40 },
    { intensity: 'sprint', label: '冲刺', seconds: NaN },
  ])
  expect(result?.totalSeconds).toBe(300)
  expect(
    result?.slices.map(({ label, seconds, displayPercent }) => [label, seconds, displayPercent]),
  ).toEqual([
    ['有氧', 100, 34],
    ['间歇', 100, 33],
    ['强度未知', 100, 33],
  ])
  expect(intensitySlices([{ intensity: 'aerobic', label: '有氧', seconds: 0 }])).toBeNull()
})
