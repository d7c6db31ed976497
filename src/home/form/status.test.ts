import { expect, test } from 'vitest'
import { activity, plan, today } from '@/training/test-records'
import { parseLedgerSummary, runOfLedgerItem, staminaSpan } from './status-texts'
import { buildWeekHeatmap, heatCellTitle, heatWeekTitle } from './week-heatmap'

const status = {
  score: 96,
  tier: 'ramp',
  insufficient: false,
  isDue: false,
  calibrating: false,
  bandHalfWidth: 6.4,
  confidenceLevel: 'HIGH',
  ledgerSummary: null,
  isWearableMissing: false,
} as const

test('a stamina ledger is split into its entries, and missing data from the watch makes the score rough', () => {
  const ledgerSummary = '64±8：夜间恢复 +3，昨日间歇 12.2 公里 -18,缺穿戴观测'
  const items = parseLedgerSummary(ledgerSummary)
  expect(items).toEqual([
    { label: '夜间恢复', delta: 3, deltaText: '+3' },
    { label: '昨日间歇 12.2 公里', delta: -18, deltaText: '−18' },
    { label: '缺穿戴观测', delta: null, deltaText: '' },
  ])
  expect(staminaSpan({ ...status, isWearableMissing: true }).isRough).toBe(true)
  expect(staminaSpan(status)).toMatchObject({ low: 89.6, high: 100, text: '±6', isRough: false })
  expect(staminaSpan({ ...status, bandHalfWidth: 0.5 }).text).toBe('±0.5')

  const runs = [activity(1, {}, { avgTrainLoad: 20 }), activity(2, {}, { avgTrainLoad: 90 })]
  expect(items.map((item) => runOfLedgerItem(item, runs, today)?.trainResult.id)).toEqual([
    undefined,
    2,
    undefined,
  ])
})

test('each day in the overview of twelve weeks says what was done or is planned', () => {
  const weeks = buildWeekHeatmap(
    {
      soloTrainSets: [
        plan(7, { details: { purpose: '节奏跑' } }),
        plan(8, { date: '2026-03-13', details: { name: '间歇' } }),
      ],
      teamTrainSets: [],
      trainResults: [
        activity(1, { correspondingTrainSetId: 7 }, { distance: 8.04 }),
        activity(2, {}, { distance: 3, dominantPurpose: 'AEROBIC_BASE+ACTIVATION' }),
        activity(3, { date: '2026-03-08T23:00', activityType: 'SEDENTARY' }),
        activity(4, { date: '2026-03-09T18:00', activityType: 'RIDE' }, { distance: 30 }),
      ],
    },
    today,
  )
  expect([weeks.length, weeks[0]!.monday, weeks.at(-1)!.km]).toEqual([12, '2025-12-22', 11.04])
  expect(weeks.at(-1)!.cells.map(heatCellTitle)).toEqual([
    '3 月 9 日 周一，练了',
    '3 月 10 日 周二，跑了 11 公里，阈值强度',
    '3 月 11 日 周三（今天），没练',
    '3 月 12 日 周四，还没到',
    '3 月 13 日 周五，排了课，最大摄氧量强度',
    '3 月 14 日 周六，还没到',
    '3 月 15 日 周日，还没到',
  ])
})

test('the distances of a week are added up before they are rounded', () => {
  const trainResults = [6.68, 9.1, 15.46].map((distance, index) =>
    activity(index + 1, { date: ['2026-03-09', '2026-03-10', today][index]! }, { distance }),
  )
  const weeks = buildWeekHeatmap({ soloTrainSets: [], teamTrainSets: [], trainResults }, today)
  expect(heatWeekTitle(weeks.at(-1)!, today)).toBe('本周，跑了 31.2 公里')
})
