/*
 * Checks that sprints repeated inside a warm-up leave the effort of a planned session to the part
 * that follows it.
 */
import { expect, test } from 'vitest'
import { plan, today } from '../test-records'
import { planEntryFromSchedule } from '../entries/plan-entries'
import { plannedSession } from './sessions'

test.each(['热身', '热身跑', 'Warm-up'])(
  'sprints in a warm-up called %s don’t make the session a sprint session',
  (name) => {
    const sprint = { name: '冲刺 20 秒', intensityValue: { zone: 'Z7' } }
    const tempo = { name: '节奏跑', intensityValue: { zone: 'Z3' } }
    const trainTask = { children: [{ name, repeatance: 4, children: [sprint] }, tempo] }
    // The Z3 tempo decides the label, though the warm-up holds four Z7 sprints.
    expect(plannedSession(planEntryFromSchedule(plan(5, { details: { trainTask } }), today)).effort).toBe(
      '阈值',
    )
  },
)
