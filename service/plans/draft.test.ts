/*
 * These tests follow plans from their drafting to the calendar. Drafts are written straight into
 * the service's world, while applying, reading and linking go through its routes, so both sides
 * work on the same state. The order of calls matters: applying a draft ends its time as a draft,
 * and each look at the calendar shows what the calls before it left there.
 */
import { expect, test } from 'vitest'
import type { ScheduleData, TrainResultItem, TrainSet } from '../../src/lib/api/records.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { quantityText } from '../../src/training/quantities.ts'
import { sessionFacts } from '../../src/training/session/facts.ts'
import { repsText } from '../../src/training/session/reps.ts'
import { sampleId, todayOf } from '../people.ts'
import { sessionDetails } from '../runs/planned.ts'
import { sessionFor } from '../runs/sessions.ts'
import { withOverride } from './adjustable.ts'
import { draftPlan } from './draft.ts'
import { firstWeek } from './first-weeks.ts'
import { draftFirstPlanWeeks } from './next-weeks.ts'
import { pastedSessions } from './pasted-sessions.ts'

const answer = (questionId: string, ...optionIds: string[]) => ({
  questionId,
  optionIds,
  other: null,
  value: null,
  text: null,
})

test.each([
  [
    ['mon', 'tue', 'wed', 'fri', 'sat'],
    ['2026-03-06', '2026-03-09', '2026-03-11'],
  ],
  [
    ['sat', 'sun'],
    ['2026-03-07', '2026-03-08'],
  ],
])('a runner who has time on %j gets days of rest between the runs if possible', (days, expected) => {
  // 5 March 2026 is a Thursday. With the first list of days, Friday is the first possible run,
  // Saturday is skipped for a day of rest, and Monday and Wednesday follow. With only Saturday and
  // Sunday to choose from, the two runs have to be neighbours.
  const week = firstWeek([answer('days', ...days), answer('now', 'some')], '2026-03-05')
  expect(week.map(({ date }) => date)).toEqual(expected)
})

test('applying sessions that the runner typed keeps those already planned; applying a drafted plan replaces them, and works only once', async () => {
  const service = await startOwnService()
  const runner = clientFor(service, 'runner')
  const userId = sampleId.runner
  const today = todayOf(service.world, userId)
  const startDate = shiftDateKey(mondayOf(today), 7)
  const request = { startDate, goal: 'BASE', goalWeeks: 4, weeklyTrainableDays: 5 }
  const { dates, sessions } = draftFirstPlanWeeks(service.world, userId, request)
  // The sessions are in the order of their days, so the first and the last one bound the calendar
  // query below.
  const [from, to] = [sessions[0]!.date, sessions.at(-1)!.date]
  const planned = async () =>
    (
      await runner<ScheduleData>('GET', `/schedule/query?dateFrom=${from}&dateTo=${to}`)
    ).data.soloTrainSets.map(({ details }) => details!.name)
  const before = await planned()

  const written = pastedSessions('录进课表：\n下周二 6 × 1000 米', today)
  // No dates are given, and isWritten makes applying purely additive. That is why the calendar
  // grows by exactly one session, although its Tuesday already holds another.
  const pasted = draftPlan(service.world, { userId, sessions: written, isWritten: true })
  const { data } = await runner<{ sameDayOthers: object[] }>('POST', `/ai/generated-plans/${pasted}/apply`)
  expect(data.sameDayOthers.length).toBeGreaterThan(0)
  expect(await planned()).toHaveLength(before.length + 1)

  const id = draftPlan(service.world, { userId, dates, sessions, isWritten: false })
  const apply = () => runner('POST', `/ai/generated-plans/${id}/apply`)
  // The draft has no team, so it is found only for its owner. This comes before the owner applies
  // it, while it is still open.
  expect(await clientFor(service, 'captain')('POST', `/ai/generated-plans/${id}/apply`)).toMatchObject({
    msg: 'generated-plan-not-found',
  })
  expect(await apply()).toMatchObject({ code: 200, data: { sameDayOthers: [] } })
  expect(await apply()).toMatchObject({ msg: 'generated-plan-not-draft' })
  const days = new Set(sessions.map(({ date }) => date))
  expect(days.size).toBeGreaterThan(15)
  // The drafted plan may hold sessions of this name itself, so the test sets an upper bound
  // instead of expecting none.
  expect((await planned()).filter((name) => name === '6 × 1000 米').length).toBeLessThan(3)
  expect(await planned()).toEqual(expect.arrayContaining(sessions.map(({ details }) => details.name)))
})

test.each([
  ['慢跑恢复', '400 米', '每组之间慢跑 400 米'],
  ['走', '2 分 30 秒', '每组之间走 2 分 30 秒'],
  ['原地休息', '2 分 30 秒', '每组之间原地休息 2 分 30 秒'],
])(
  'between repetitions, a runner who chose %s recovers for %s, and the description says so',
  (recoveryMode, amount, description) => {
    // All three cases start from the same session of 4 × 1000 metres; only the recovery may differ
    // after the override.
    const reps = sessionFor('intervals', { weekKm: 50, week: 0, threshold: 250 })
    const details = withOverride(sessionDetails(reps, 250, 0), { recoveryMode })
    const { recovery, reps: chosen } = sessionFacts(details)
    expect(quantityText(recovery!)).toBe(amount)
    expect(repsText(chosen!)).toBe('4 × 1000 米')
    expect(details.description).toContain(description)
  },
)

test('a beginner’s week that was applied and run doesn’t become a draft again', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'newcomer')
  const userId = sampleId.newcomer
  const today = todayOf(service.world, userId)
  const sessions = [{ date: today, details: { name: '走跑交替' } }]
  const id = draftPlan(service.world, { userId, dates: [today], sessions, isWritten: false })
  const { data } = await call<{ createdTrainSets: TrainSet[] }>('POST', `/ai/generated-plans/${id}/apply`)
  const run = { date: `${today}T07:00`, activityType: 'RUN', distanceKm: 3, durationSeconds: 1400 }
  const { data: entry } = await call<TrainResultItem>('POST', '/statistic/train/manual', run)
  const link = { soloTrainSetId: data.createdTrainSets[0]!.id, trainResultsIds: [entry.trainResult.id] }
  await call('PUT', '/schedule/', link)
  // planDraftOf calls reopenRestoredDraft on each lookup, so reading a draft can change its
  // status. Once the session is linked to a run, the status has to stay APPLIED.
  expect((await call('GET', `/ai/generated-plans/${id}`)).data).toMatchObject({ status: 'APPLIED' })
})
