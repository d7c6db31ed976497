/*
 * Builds the question to the coach from two made-up records and compares the resulting text. A
 * ride covers the full list of facts, and a strength session covers the wording for sparse
 * records.
 */
import { expect, test } from 'vitest'
import type { ActivitySummary, TrainResult } from '@/lib/api/records'
import { activity } from '@/training/test-records'
import { buildActivityAnalysisPrompt } from './analysis-question'
import { buildActivityViewModel, isStrengthConditioning } from './model/view-model'

const promptOf = (record: Partial<TrainResult>, summary: ActivitySummary) => {
  const item = activity(1, record, summary)
  return buildActivityAnalysisPrompt(buildActivityViewModel(item), isStrengthConditioning(item.trainResult))
}

test('the question to the coach lists only what is known about the activity', () => {
  const ride = promptOf(
    { activityType: 'RIDE', name: '江边', date: '2026-12-23T06:00:00+08:00' },
    {
      distance: 30,
      avgSpeed: 28.34,
      avgCadence: 88,
      minElevationMeters: 20,
      maxElevationMeters: 31,
      avgElevationMeters: 25,
    },
  )
  expect(ride).toMatch(/^请分析这次训练活动的表现，重点看配速、心率和负荷，/)
  // The request and a blank line come first, so the list starts at index 2. Comparing the whole
  // list also proves that figures missing from the record, such as heart rate, leave no line
  // behind.
  expect(ride.split('\n').slice(2)).toEqual([
    '已知活动信息：',
    '- 活动名称：江边',
    '- 日期：2026/12/23',
    '- 距离：30.00 公里',
    '- 平均速度：28.3 公里/时',
    '- 平均踏频：88 rpm',
    '- 平均海拔：25 m · 20-31 米',
  ])
  const strength = promptOf({ activityType: 'STRENGTH', name: '上肢' }, {})
  expect(strength).toContain('重点看已记录的训练内容，')
  expect(strength).toContain('缺失的指标请说明，不要补造。\n\n已知活动信息：\n- 活动类型：力量训练\n')
})
