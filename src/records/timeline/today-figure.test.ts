/*
 * Builds plan records, turns them into entries with `planEntryFromSchedule` and compares what
 * `todayFigure` makes of them with the text that a runner would read.
 */
import { expect, test } from 'vitest'
import { planEntryFromSchedule } from '@/training/entries/plan-entries'
import { plan, today } from '@/training/test-records'
import { todayFigure } from './today-figure'

const km = (value: number) => ({ targetType: 'DISTANCE', targetValue: { value, unit: 'KM' } })

/**
 * The repeats multiply the distance: 8.6 km and 6 × 0.1 km make the 9.2 公里 of the first case.
 */
const reps = (count: number, value: number) => ({ repeatance: count, children: [km(value)] })

test.each([
  [
    '有氧跑 + 6 × 100 米',
    { trainTask: { children: [km(8.6), reps(6, 0.1)] } },
    '9.2 公里 有氧跑 + 6 × 100 米 · 还没练',
  ],
  ['6 × 1000 米', { activityType: 'RUN', trainTask: reps(6, 1) }, '6×1000 米 全程 6 公里 · 还没练'],
  ['城市马拉松', { trainTask: km(42.195), raceGoalId: 1 }, '42.2 公里 比赛 · 城市马拉松 · 还没练'],
  ['力量', {}, '力量  还没练'],
])(
  'today’s session %s is shown as its leading figure and a note with everything else',
  (name, details, text) => {
    const entry = planEntryFromSchedule(plan(1, { date: today, details: { name, ...details } }), today)
    const { value, unit, note } = todayFigure(entry)
    // Without a figure the unit is empty, which leaves the two spaces after 力量.
    expect([value, unit, note].join(' ')).toBe(text)
  },
)

test('a session that was begun shows how much of it is done', () => {
  const begun = plan(1, {
    date: today,
    completionPercentage: 47,
    details: { name: '有氧跑', trainTask: km(8) },
  })
  expect(todayFigure(planEntryFromSchedule(begun, today, true)).note).toBe('有氧跑 · 已完成 47%')
})
