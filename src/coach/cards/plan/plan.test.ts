/*
 * Checks how data from the service and the coach becomes what a plan card shows: job events turn
 * into timed steps, raw drafts into weeks and days, and choices into overrides. The small helpers
 * build the input, so that a case spells out little more than the fields it is about. Several
 * expectations use `toMatchObject`, which ignores extra fields but still compares the length of
 * arrays, so a surplus week, day or session fails.
 */
import { expect, test } from 'vitest'
import { readAdjustable, sessionOverrides } from './adjustments'
import { jobSteps, stepTime } from './making/job-steps'
import { readDayChanges } from './day-changes'
import { readSessions } from './draft-session'
import { readPlanDraft } from './plan-draft'

/**
 * Seconds past 59 roll over in `Date.UTC`, so 145 gives 08:02:25.
 */
const at = (seconds: number) => new Date(Date.UTC(2026, 0, 1, 8, 0, seconds)).toISOString()
const event = (eventType: string, seconds: number) => ({ id: seconds, eventType, createdAt: at(seconds) })

test('the steps of drafting a plan are recognised, whichever part of the service reports them', () => {
  const steps = jobSteps([
    event('plan.someone.input_loaded.completed', 0),
    event('plan.someone.training_query_built.completed', 12),
    event('plan.other.plan_review_started.started', 20),
    event('plan.other.planning_completed.completed', 145),
    event('plan.generated_plan_saved', 146),
    event('plan.archive_saved', 147),
  ])
  // The second step lasts 145 − 20 = 125 seconds; the 8 seconds between the events at 12 and 20
  // count for neither step.
  expect(steps.map(({ label, isDone, seconds }) => [label, isDone, seconds])).toEqual([
    ['准备上下文', true, 12],
    ['评估修订', true, 125],
    ['保存草案', true, 1],
  ])
  expect(jobSteps([event('plan.x.final_plan_started.started', 3)])).toEqual([
    { label: '生成计划', isDone: false, seconds: null },
  ])
  expect(jobSteps([])).toMatchObject([{ label: '准备上下文', isDone: false }])
  // 59.96 would round to 60.0 seconds, so it must already take the form with minutes.
  expect([59.94, 59.96, 125].map(stepTime)).toEqual(['59.9s', '1m00s', '2m05s'])
})

const day = (date: string, ...sessions: object[]) => ({ date, sessions })
const read = (planResultJson: object) => readPlanDraft({ id: 1, planResultJson: { ...planResultJson } })

test('a complete rest between repetitions doesn’t make a session a rest day', () => {
  // The first two rest between repetitions and stay; the last two rest all day and drop out.
  const sessions = ['组间完全休息 3 分钟', '间歇完全休息 3 分钟', '今天完全休息', '完全休息'].map(
    (detail) => ({ detail }),
  )
  expect(readSessions(sessions, null)).toHaveLength(2)
})

test('a draft is read whichever field names it uses, and whatever is missing or malformed', () => {
  const easy = { name: '轻松跑', detail: '轻松跑 8 公里' }
  // The last two cases spell the badge's field differently but hold the same text, which `about`
  // must name once.
  const cases = [
    { case_id: 'a', visibilityTier: 'named_public', displayName: '李明', athleteBadge: '全马 2:40' },
    { case_id: 'b', athlete_badge: '半马 75 分' },
    { case_id: 'c', athleteBadge: '半马 75 分' },
  ]
  // Rest is told by the text on the 10th and by the flag on the 16th, where the flag outweighs the
  // session listed.
  const days = [
    day('2026-03-09', easy),
    day('2026-03-10', { detail: '完全休息，不安排训练' }),
    { ...day('2026-03-16', easy), isRestDay: true },
  ]
  // One of the three warnings counts in the summary: the English one is left out, and 3 is no
  // text.
  const draft = read({
    plan_structured: { days },
    warnings: ['先看膝盖', 'Origin plan context lost', 3],
    referenced_cases: cases,
  })
  expect(draft).toMatchObject({
    title: '计划草案',
    summary: '1 天训练，1 条注意。',
    isTranscribed: false,
    about: ['案例参考：@李明（全马 2:40）、半马 75 分'],
    weeks: [
      { span: '3/9–3/10', days: [{ sessions: [{ name: '轻松跑 8 公里' }] }, { sessions: [] }] },
      { span: '3/16', days: [{ sessions: [] }] },
    ],
  })
  // Malformed days keep their places, so that the numbering of the days still holds.
  expect(read({ source: 'coach', planStructured: { days: [null, 'x'] } })).toMatchObject({
    title: '教练课表草案',
    isTranscribed: true,
    weeks: [{ days: [{ label: '第 1 天', sessions: [] }, { label: '第 2 天' }] }],
  })
  const undated = { sessions: [easy] }
  expect(read({ days: [day('2026-03-09', easy), undated] }).weeks).toMatchObject([
    { key: '', days: [{}, { label: '第 2 天' }] },
  ])
  // An undated day stays in the week of the day before it and adds nothing to that week's span.
  expect(read({ days: [day('2026-03-09', easy), undated, day('2026-03-20', easy)] }).weeks).toMatchObject([
    { span: '3/9', days: [{}, { label: '第 2 天' }] },
    { span: '3/20' },
  ])
  expect(read({ transcribed: false, days: [day('2026-03-09', easy, easy)] }).single).toHaveLength(2)
  expect(readPlanDraft({ id: 1 })).toMatchObject({ summary: '训练计划草案。', weeks: [] })
})

test('adjusting the second session of a day changes that one, not the first', () => {
  const second = readAdjustable({ date: '2026-03-10', ordinal: 1, reps: { value: 6, min: 4, max: 8 } })
  // Empty strings mean no choice, so the override carries the repetitions alone.
  const chosen = { reps: 5, paceRange: '', recoveryMode: '' }
  expect(sessionOverrides(second, chosen)).toEqual({
    sessionOverrides: [{ date: '2026-03-10', ordinal: 1, reps: 5 }],
  })
})

test('the days between which a session moves are changed together, others one by one', () => {
  const [reps, easy, long] = ['4 × 2500 米', '轻松跑 8 公里', '长距离 24 公里'].map((detail) => ({ detail }))
  const changed = (date: string, before: object[], sessions: object[]) => ({
    date,
    before: { sessions: before },
    sessions,
  })
  const days = [
    // Wednesday's intervals go to Saturday, Saturday's long run to Sunday.
    changed('2026-03-11', [reps!], []),
    changed('2026-03-12', [easy!], [{ detail: '轻松跑 6 公里' }]),
    changed('2026-03-13', [easy!], []),
    changed('2026-03-14', [long!], [reps!]),
    changed('2026-03-15', [], [long!]),
  ]
  // The order within a group doesn't matter, hence the sorting. The 11th and the 15th share no
  // session, but both are linked to the 14th.
  const together = readDayChanges({ days })!.days.map((day) =>
    day.together.map((date) => date.slice(-2)).sort(),
  )
  const moved = ['11', '14', '15']
  expect(together).toEqual([moved, ['12'], ['13'], moved, moved])
})
