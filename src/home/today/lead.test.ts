/*
 * Builds small workouts as trees of steps, passes them through the same conversion as a scheduled
 * plan, and checks the figure, the facts and the steps around the work as the text a runner would
 * read.
 */
import { expect, test } from 'vitest'
import { plannedSession } from '@/training/days/sessions'
import type { TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { planEntryFromSchedule } from '@/training/entries/plan-entries'
import { sessionLead } from './lead'

/**
 * `value` is in minutes for TIME, and the pace bounds are in seconds per kilometre. Without
 * `from`, the step has no intensity at all, so its pace must come from the plan.
 */
const step = (name: string, value: number, unit: 'KM' | 'M' | 'TIME', from?: number, to?: number) =>
  ({
    kind: 'SINGLE',
    name,
    targetValue:
      unit === 'TIME'
        ? { targetType: 'TIME', duration: `PT${value}M` }
        : { targetType: 'DISTANCE', value, unit },
    ...(from && {
      intensityType: 'RUNNING_PACE',
      intensityValue: { intensityType: 'RUNNING_PACE', mode: 'ABSOLUTE', from, to },
    }),
  }) as TrainTaskNode
const group = (repeatance: number, ...children: TrainTaskNode[]) =>
  ({ kind: 'GROUP', name: '间歇训练', repeatance, children }) as TrainTaskNode

/**
 * The whole run is 2.5 + 6 × (1 + 0.4) + 2 = 12.9 kilometres. The outer group runs once and only
 * holds the parts together.
 */
const reps = group(
  1,
  step('热身', 2.5, 'KM'),
  group(6, step('训练', 1000, 'M', 230, 235), step('恢复', 400, 'M')),
  step('放松', 2, 'KM'),
)
/**
 * 249 and 254 seconds read as 4'09 and 4'14. The 8 kilometres of work lead, and all 12 become a
 * fact.
 */
const tempo = group(1, step('热身', 2, 'KM'), step('阈值强度', 8, 'KM', 249, 254), step('放松', 2, 'KM'))

test.each<[string, TrainSetDetails, string, string[], string[]]>([
  [
    'reps',
    { trainTask: reps },
    '6×1000 米',
    ["每组配速 3'50–3'55", '组间慢跑 400 米', '全程 12.9 公里'],
    ['热身 2.5 公里', '放松 2 公里'],
  ],
  [
    'a tempo run',
    { trainTask: tempo },
    '8 公里',
    ["配速 4'09–4'14", '全程 12 公里'],
    ['热身 2 公里', '放松 2 公里'],
  ],
  [
    'an easy run',
    { trainTask: step('持续跑', 8, 'KM'), paceRange: '慢于 5:45' },
    '8 公里',
    ["配速 慢于 5'45"],
    [],
  ],
  ['a run by time', { trainTask: step('持续跑', 40, 'TIME') }, '40 分', [], []],
])('%s leads with its own figure', (_, details, figure, facts, around) => {
  // `details` is spread last, so a case could replace the activity type.
  const plan = { id: 1, date: '2026-12-23', details: { activityType: 'RUN', ...details } }
  const lead = sessionLead(plannedSession(planEntryFromSchedule(plan, '2026-12-23')))
  const read = ({ value, unit }: { value: string; unit: string }) => [value, unit].filter(Boolean).join(' ')
  expect(read(lead.figure)).toBe(figure)
  // The order counts as well: pace first, the whole distance last.
  expect(lead.facts.map(({ label, value }) => `${label} ${read(value)}`)).toEqual(facts)
  expect(lead.around).toEqual(around)
})
