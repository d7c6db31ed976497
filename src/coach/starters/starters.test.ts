/*
 * Checks the wording of the suggestions for fixed dates, and that a random pick survives data that
 * arrives later.
 */
import { expect, test } from 'vitest'
import { starterPicker, tasksFor } from './starter-tasks'

const known = { today: '2025-03-05', week: { dateFrom: '2025-03-03', dateTo: '2025-03-09' } }

test('the suggestions mention the last run and this week', () => {
  const latest = { date: '2025-03-05', name: '间歇 8×400' }
  expect(tasksFor({ ...known, latest })).toMatchObject([
    {
      title: '复盘「间歇 8×400」',
      context: '今天的训练',
      send: '分析2025-03-05训练「间歇 8×400」的负荷、完成度，给下次训练建议。',
    },
    { context: '3/3–3/9' },
    {},
    {},
    {},
  ])
  const [unnamed] = tasksFor({ ...known, latest: { date: '2025-03-01', name: '' } })
  expect(unnamed).toMatchObject({ title: '复盘最近训练', context: '3月1日' })
  expect(unnamed!.send).toBe('分析2025-03-01训练的负荷、完成度，给下次训练建议。')
})

test('the suggestions that were picked at random stay when more data is loaded', () => {
  // The first roll, below 0.5, asks for two tasks; the next four rank the tasks in order. Recovery
  // (0.1) and the current week (0.3) win. The latest run, added later, draws 0.7 and so displaces
  // neither.
  const rolls = [0.4, 0.3, 0.9, 0.1, 0.8, 0.7]
  const pick = starterPicker(() => rolls.shift()!)
  const keys = (latest: Parameters<typeof tasksFor>[0]['latest']) =>
    pick(tasksFor({ ...known, latest })).map(({ key }) => key)
  expect(keys(null)).toEqual(['recovery_check', 'current_week'])
  expect(keys({ date: '2025-03-05', name: '' })).toEqual(['recovery_check', 'current_week'])
})
