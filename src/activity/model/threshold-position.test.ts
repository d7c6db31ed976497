/*
 * Checks both shapes of the position: the plain scale for an exactly known threshold, and the
 * centred scale for one with a band.
 */
import { expect, test } from 'vitest'
import { thresholdPacePosition } from './threshold-position'

const bandOf = (lower: number, upper: number, more = {}) => ({
  capability_state: {
    lt2_pace_sec_per_km: 240,
    lt2_lower_sec_per_km: lower,
    lt2_upper_sec_per_km: upper,
    uncertainty_half_width_s: (upper - lower) / 2,
    uncertainty_status: 'moderate',
    evidence_gap_fact: '缺一次阈值测试',
    ...more,
  },
})

test('the scale reaches equally far beyond the average pace and an exactly known threshold', () => {
  const profile = { threshold_pace_sec_per_km: 240 }
  const { averageLeft, thresholdLeft, ...position } = thresholdPacePosition(230, profile)!
  expect(position).toMatchObject({ hasBand: false, fasterSeconds: 10, note: '比阈值快 10 秒/公里' })
  // The margin is 20 × 0.35 = 7 s, as the gap of 10 s is below the minimum. The scale runs from
  // 223 to 247, so 230 lies at 7 / 24 = 29.17%.
  expect(averageLeft).toBeCloseTo(29.17, 1)
  expect(thresholdLeft).toBeCloseTo(70.83, 1)
  expect(thresholdPacePosition(240.3, profile)?.note).toBe('与阈值相同')
  expect(thresholdPacePosition(240, {})).toBeNull()
})

test('if the threshold is only known to lie within a band, the estimated threshold is the middle of the scale', () => {
  const position = thresholdPacePosition(236, bandOf(234, 246))
  expect(position).toMatchObject({
    hasBand: true,
    thresholdLeft: 50,
    uncertaintyHalfWidthSec: 6,
    uncertaintyStatusLabel: '基本有数',
    evidenceGapFact: '缺一次阈值测试',
  })
  // With a reach of 90 s the scale spans 180 s around 240: 234 lies at 84 / 180 = 46.67% and 236
  // at 86 / 180 = 47.78%.
  expect(position).toMatchObject({
    bandLeft: expect.closeTo(46.67, 1),
    bandWidth: expect.closeTo(6.67, 1),
    averageLeft: expect.closeTo(47.78, 1),
  })
  // A band of 2 s would be 1.11% wide. It is widened to 4% around the centre, so it starts at 48.
  expect(thresholdPacePosition(236, bandOf(239, 241))).toMatchObject({ bandLeft: 48, bandWidth: 4 })
  // A calibrated threshold has no gap to report, even if the profile still carries the text.
  expect(thresholdPacePosition(236, bandOf(234, 246, { uncertainty_status: 'calibrated' }))).toMatchObject({
    evidenceGapFact: null,
  })
})

test.each([
  [240, '位于阈值中心'],
  [236, '落在阈值把握带内 · 快中心 4 秒'],
  [245, '落在阈值把握带内 · 慢中心 5 秒'],
  [230, '比阈值中心快 10 秒/公里'],
  [250, '比阈值中心慢 10 秒/公里'],
])('the note compares an average pace of %d s/km with the threshold’s band', (average, note) => {
  expect(thresholdPacePosition(average, bandOf(234, 246))?.note).toBe(note)
})
