/*
 * Checks the texts of the pace ranges for complete, sparse and contradictory anchors, and then the
 * geometry of their bars. Each case builds the threshold summary from the same profile that it
 * passes on to the rows.
 */
import { expect, test } from 'vitest'
import { buildPaceZoneRows, thresholdSummary } from './pace-ranges'

/**
 * From slow to fast, so the seconds fall from line to line; this order is what makes the anchors
 * consistent.
 */
const full = {
  lt1_pace_sec_per_km: 270,
  lt2_pace_sec_per_km: 240,
  critical_speed_pace_sec_per_km: 232,
  mas_pace_sec_per_km: 216,
  speed_endurance_pace_sec_per_km: 190,
  short_speed_pace_sec_per_km: 165,
}
const rangesOf = (profile: Record<string, unknown>) =>
  buildPaceZoneRows(profile, thresholdSummary(profile)).map(({ name, range }) => `${name} ${range}`)

// In the last case LT1 is faster than LT2, which spoils the ranges between two known paces. A
// range that lacks an anchor still says so, and the open one from MAS keeps its text.
test.each([
  [
    'have paces if all anchors are known',
    full,
    [
      "恢复强度 7'16–5'10/公里",
      "有氧基础 5'10–4'30/公里",
      "有氧阈值 4'30–4'16/公里",
      "无氧阈值 4'15–4'00/公里",
      "临界配速附近 4'00–3'52/公里",
      "最大摄氧量强度 3'52–3'36/公里",
      "重复跑 3'36–3'10/公里",
      "冲刺或激活 3'10–2'45/公里",
    ],
  ],
  [
    'say what is missing if only the threshold is known',
    { lt2_pace_sec_per_km: 240 },
    [
      "恢复强度 7'16–5'10/公里",
      '有氧基础 锚点未完整建立',
      '阈值强度 LT1–LT2 未完整建立',
      '临界配速附近 需要临界速度锚点',
      '最大摄氧量强度 需要临界速度与 MAS 锚点',
      '重复跑 需要 MAS 或短距离成绩',
      '冲刺或激活 接近对应距离 PB',
    ],
  ],
  [
    'report anchors that contradict each other',
    { lt1_pace_sec_per_km: 230, lt2_pace_sec_per_km: 240, mas_pace_sec_per_km: 216 },
    [
      '恢复强度 锚点异常',
      '有氧基础 锚点异常',
      '阈值强度 锚点异常',
      '临界配速附近 需要临界速度锚点',
      '最大摄氧量强度 需要临界速度与 MAS 锚点',
      "重复跑 快于 3'36/公里",
      '冲刺或激活 接近对应距离 PB',
    ],
  ],
])('the pace ranges %s', (_, profile, ranges) => {
  expect(rangesOf(profile)).toEqual(ranges)
})

test('the ranges are in order on one scale, with wings that show how uncertain they are', () => {
  const profile = {
    ...full,
    capability_state: {
      lt2_pace_sec_per_km: 240,
      lt2_lower_sec_per_km: 236,
      lt2_upper_sec_per_km: 244,
      lt1_ratio_inferred: 0.885,
      uncertainty_status: 'moderate',
    },
    state_mirror: { evidence_gap_fact: '近 6 周没有全力跑过' },
  }
  const summary = thresholdSummary(profile)!
  // The ratio of 0.885 is rounded to 89%. No LT1 pace is shown, although the profile itself has
  // one, because the capability state gives only the ratio.
  expect(summary).toEqual({
    halfWidthSec: 4,
    lt2RangeText: '阈值 3:56–4:04/公里 · ±4 秒',
    lt1RefText: 'LT1 阈值速 89%',
    statusLabel: '基本有数',
    isSettled: false,
    evidenceGapFact: '近 6 周没有全力跑过',
  })
  const bars = buildPaceZoneRows(profile, summary).map(({ bar }) => bar!)
  const starts = bars.map(({ coreLeft }) => coreLeft)
  // Compared with a sorted copy, as sorting in place would make the check pass in any case.
  expect(starts).toEqual([...starts].sort((a, b) => a - b))
  expect(bars.every(({ coreLeft, coreWidth }) => coreLeft + coreWidth <= 100)).toBe(true)
  // The ranges that are faster than the critical speed don't depend on the threshold.
  const wings = bars.map(({ coreLeft, wingLeft }) => wingLeft !== null && coreLeft - wingLeft > 0)
  expect(wings).toEqual([true, true, true, true, true, false, false, false])
  // An LT1 of 200 is faster than the LT2 of 240, so no range gets a bar, even with a summary.
  expect(buildPaceZoneRows({ ...full, lt1_pace_sec_per_km: 200 }, summary).every(({ bar }) => !bar)).toBe(
    true,
  )
})
