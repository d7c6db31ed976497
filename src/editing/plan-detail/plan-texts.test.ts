/*
 * Checks the texts that the dialog of a planned session derives from its details: title, date,
 * facts, notes and main figure. Most cases are tables that pair the expected text with the
 * details. The helpers flatten structured results into one string, so a single comparison covers
 * labels, values and their order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { hasExerciseList, planAmount, planDateLabel, planFacts, planNotes, planTitle } from './plan-texts'

// Dates of the current year are shown without the year, so the clock is set to 2026: a day in 2025
// keeps its year.
beforeEach(() => void vi.setSystemTime('2026-12-24T12:00+08:00'))
afterEach(() => void vi.useRealTimers())

// The sport is left out if the name contains it, even with spaces inside, as in 江边 跑 步. A
// placeholder name is dropped altogether.
test.each<[string, TrainSetDetails]>([
  ['跑步', { activityType: 'RUN', name: 'AI generated session' }],
  ['跑步 · 长距离', { activityType: 'RUN', name: '长距离' }],
  ['江边 跑 步', { activityType: 'RUN', name: '江边 跑 步' }],
  ['下肢力量', { activityType: 'STRENGTH', name: '下肢力量' }],
  ['核心', { activityType: 'OTHER', conditioningKind: 'CORE' }],
  ['其他 · 瑜伽', { activityType: 'OTHER', name: '瑜伽' }],
  ['训练计划', {}],
])('a session is titled %s', (title, details) => {
  expect(planTitle(details)).toBe(title)
})

test.each([
  ['2026-03-07', '3月7日 周六'],
  ['2025-12-13T07:30:00', '2025年12月13日 周六'],
  ['春天', '春天'],
  [null, ''],
])('a session’s date %j is shown as “%s”', (date, label) => {
  expect(planDateLabel(date)).toBe(label)
})

const textOf = (details: TrainSetDetails, isTeam: boolean) =>
  planFacts(details, isTeam)
    .map(({ label, value }) => `${label} ${value}`)
    .join(' | ')

/**
 * This step carries its own pace target, so the session's `paceRange` must not be listed beside
 * it.
 */
const paced: TrainTaskNode = {
  targetType: 'TIME',
  intensityType: 'RUNNING_PACE',
  intensityValue: { mode: 'ZONE', zone: 'Z2' },
}

// A pace range is shown with the faster end first, whichever way it was stored. The place is
// listed only for a team, and the source is matched without regard to case or outer spaces.
test.each<[string, TrainSetDetails, 'own' | 'team']>([
  [
    '类型 有氧 | 配速 5:00–5:30/公里 | 时段 上午',
    { category: '有氧', paceRange: '5:30-5:00', slot: 'AM' },
    'own',
  ],
  [
    '目的 耐力',
    { purpose: ' 耐力 ', paceRange: '5:30', trainTask: { children: [paced] }, location: '湖' },
    'own',
  ],
  ['时段 18:15 | 地点 湖', { scheduledTime: '18:15', slot: 'AM', location: '湖' }, 'team'],
  ['时段 上午', { scheduledTime: '18:20', slot: 'AM' }, 'team'],
  ['来源 Orv教练生成', { source: ' ai ' }, 'own'],
  ['来源 导入', { source: '导入' }, 'own'],
])('the facts “%s” are listed for the details %j of the runner’s %s session', (facts, details, owner) => {
  expect(textOf(details, owner === 'team')).toBe(facts)
})

test('a description of more than two sentences is shown as a list', () => {
  expect(planNotes({ description: '慢跑。放松' })).toEqual(['慢跑。放松'])
  // The separator before a line break and the one at the end must not leave empty items.
  expect(planNotes({ description: '慢跑。放松；\n喝水;' })).toEqual(['慢跑', '放松', '喝水'])
  expect(planNotes({ description: ' ' })).toEqual([])
})

const km = (value: number): TrainTaskNode => ({ targetType: 'DISTANCE', targetValue: { value, unit: 'KM' } })
const minutes = (count: number): TrainTaskNode => ({
  targetType: 'TIME',
  targetValue: { duration: `PT${count}M` },
})
/**
 * One round is 1 km plus 0.4 km of recovery, so four make 5.6 km; with 2 km before them, 7.6 km.
 */
const repeats: TrainTaskNode = { repeatance: 4, children: [km(1), { ...km(0.4), name: '恢复' }] }

const squats: TrainTaskNode = { name: '深蹲', targetType: 'REPS', targetValue: { value: 8 } }
const plank: TrainTaskNode = { ...minutes(1), name: '平板支撑' }
const inSets = (step: TrainTaskNode): TrainTaskNode => ({ name: step.name, repeatance: 3, children: [step] })
const strength: TrainSetDetails = {
  activityType: 'STRENGTH',
  trainTask: { children: [inSets(squats), inSets(plank)] },
}

// The total is left out when a step is measured in time, like the 15 minutes here. Two exercises
// of three sets each count as 6 组, whereas a circuit counts its rounds.
test.each<[string, TrainSetDetails]>([
  ['26 公里', { trainTask: km(26), planCoach: { durationMin: 140 } }],
  ['1 小时 30 分钟', { trainTask: minutes(90) }],
  ['4×1000 米 (7.6 公里 · 组间慢跑 400 米)', { trainTask: { children: [km(2), repeats] } }],
  ['4×1000 米 (组间慢跑 400 米)', { trainTask: { children: [minutes(15), repeats] } }],
  ['4×1000 米 (5.6 公里 · 组间恢复 400 米)', { activityType: 'RIDE', trainTask: repeats }],
  ['6 组 (2 个动作 · 40 分钟)', { ...strength, planCoach: { durationMin: 40 } }],
  ['6 组 (2 个动作)', strength],
  ['3 轮 (2 个动作)', { ...strength, trainTask: { repeatance: 3, children: [squats, plank] } }],
])('the main figure of a session is %s', (text, details) => {
  // `RUN` is only a default, since `details` is spread after it; the ride therefore says 恢复
  // instead of 慢跑.
  const { value, unit, note } = planAmount({ activityType: 'RUN', ...details })!
  expect(`${value} ${unit}${note && ` (${note})`}`).toBe(text)
})

test('a strength workout is shown as steps if no single exercises can be read from it or from its description', () => {
  // The repeated group holds two exercises and sits inside another group, so it can't be read as
  // sets of a single one.
  const supersets: TrainTaskNode = { children: [{ repeatance: 3, children: [squats, plank] }] }
  expect(hasExerciseList(strength)).toBe(true)
  // With neither rows nor a task there are no steps to show either, so it counts as a list.
  expect(hasExerciseList({ activityType: 'STRENGTH' })).toBe(true)
  expect(hasExerciseList({ activityType: 'STRENGTH', trainTask: supersets })).toBe(false)
  expect(hasExerciseList({ activityType: 'STRENGTH', trainTask: supersets, description: '深蹲 3×10' })).toBe(
    true,
  )
  expect(hasExerciseList({ activityType: 'OTHER', description: '核心训练 3×10' })).toBe(true)
  // The sport is checked first, so a run never becomes a list because of its description.
  expect(hasExerciseList({ activityType: 'RUN', description: '台阶 3×10' })).toBe(false)
})
