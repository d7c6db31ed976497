/*
 * Checks how the records of runs and plans become one day's sessions, claims, kilometres and
 * summary line. `dayOf` fills in the record lists that a test leaves out, opens a new day book and
 * asks it for one date, so no drawn-up day carries over between calls. The tests then read the
 * keys, totals or flags of that day, or pass the day on to the functions that add proposals, sum
 * up kilometres and put it into words.
 */
import { expect, test } from 'vitest'
import type { ScheduleData } from '@/lib/api/records'
import { activity, plan, runner, today } from '../test-records'
import { kmLeft, openDayBook, withProposals } from './day-book'
import { summaryOf } from './day-text'
import { proposedSession } from './sessions'

const DAY = '2026-03-10'
/**
 * The book files a record under the first ten characters of its date text, so a run belongs to
 * `DAY` whatever time zone the tests run in.
 */
const at = (clock: string) => ({ date: `${DAY}T${clock}:00+08:00` })
/**
 * `joined` is empty and no date sorts before an empty text, so these days don't count as lying
 * before the account.
 */
const dayOf = (training: Partial<ScheduleData>, date = DAY) =>
  openDayBook({ trainResults: [], soloTrainSets: [], teamTrainSets: [], ...training }, today, {
    id: runner,
    joined: '',
  }).day(date)
const keysOf = (training: Partial<ScheduleData>) => dayOf(training).sessions.map(({ key }) => key)

test('a session that was done shows as the run, unless part of it is left', () => {
  const trainResults = [activity(1, { ...at('07:10'), correspondingTrainSetId: 5 }, { distance: 8 })]
  const withPlan = (completionPercentage: number) =>
    keysOf({ trainResults, soloTrainSets: [plan(5, { completionPercentage })] })
  expect(withPlan(100)).toEqual(['activity-1'])
  // 40 lies between 0 and 100, so the plan stays although a run names it. Done sessions are listed
  // first, hence this order.
  expect(withPlan(40)).toEqual(['activity-1', 'personal-plan-5'])

  // For a team's plan the share completed isn't looked at: a run that names its id is enough to
  // take it off the day.
  const forTeam = [activity(1, { ...at('07:10'), correspondingTeamTrainSetId: 6 })]
  expect(keysOf({ trainResults: forTeam, teamTrainSets: [plan(6, { teamId: 2 })] })).toEqual(['activity-1'])
})

test('a team’s session that the runner has declined is not to run', () => {
  const details = { trainTask: { targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } } }
  const totals = (declinedUsers: number[]) => {
    const day = dayOf({ teamTrainSets: [plan(6, { teamId: 2, date: today, declinedUsers, details })] }, today)
    return [day.plannedKm, summaryOf(day)]
  }
  expect(totals([])).toEqual([8, expect.stringContaining('8')])
  // The runner's id on the list takes the 8 km out of the total. The summary doesn't name a
  // declined session, unlike a skipped one.
  expect(totals([runner])).toEqual([0, '未安排'])
})

test('what is left out is not to run, and what is proposed says so', () => {
  const details = {
    name: '有氧跑',
    trainTask: { targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } },
  }
  // A skipped plan remains among the sessions, so the day can still name it, but it adds no
  // kilometres.
  const skipped = dayOf(
    { soloTrainSets: [plan(5, { date: today, details: { ...details, planSkipped: true } })] },
    today,
  )
  expect([skipped.plannedKm, summaryOf(skipped)]).toEqual([0, '不练 · 有氧跑'])
  const proposal = { id: 3, generatedPlanId: 9, date: `${today}T00:00:00`, details }
  // `withProposals` returns a new day with its total summed again. The skipped 8 km stay out, so
  // the 8 come from the proposal alone.
  const both = withProposals(skipped, [proposedSession(proposal, today)])
  expect([both.plannedKm, summaryOf(both)]).toEqual([8, '待确认 · 有氧跑 · 8 公里'])

  // A week still has to bring only what is sure, and not what was missed.
  const missed = dayOf({ soloTrainSets: [plan(6, { details })] })
  const open = dayOf({ soloTrainSets: [plan(7, { date: today, details })] }, today)
  // Three days with 8 km each leave only 8: `missed` is dropped for its date and `both` because
  // its open session is still a proposal.
  expect([missed.plannedKm, kmLeft([missed, both, open])]).toEqual([8, 8])
})

// The slot, the clock time or words in the name can decide. A name with both 早上 and 晚上 doesn't
// count as afternoon.
test.each([
  [{ slot: 'PM' }, true],
  [{ slot: 'am' }, false],
  [{ scheduledTime: '18:30' }, true],
  [{ name: '周二 晚上轻松跑' }, true],
  [{ name: '早上拉伸 晚上跑' }, false],
])('a plan with %o is for its half of the day', (details, isAfternoon) => {
  expect(dayOf({ soloTrainSets: [plan(5, { details })] }).sessions[0]!.isAfternoon).toBe(isAfternoon)
})

test('the longest run stands for its day, a warm-up beside it is minor', () => {
  // The runs start at 6:00, 7:00 and 8:00 and take 100 minutes each, so the 20 km run has a pace
  // of 5'00".
  const runs = [2.5, 20, 8].map((distance, place) =>
    activity(place + 1, at(`0${place + 6}:00`), { distance, exerciseTime: 'PT1H40M' }),
  )
  const day = dayOf({ trainResults: runs })
  // A minor run is below 3 km and below 0.4 of the longest, here 8 km. 2.5 passes both tests; 8
  // passes neither.
  expect(day.sessions.map((session) => session.kind === 'done' && session.isMinor)).toEqual([
    true,
    false,
    false,
  ])
  // Start and pace are those of the 20 km run, while the count includes the minor one.
  expect(summaryOf(day)).toMatch(/^7:00 · 5'00" \/公里 · .*3 趟$/)
})

test('a run without a plan may be the plan without a run, as long as it is clear which', () => {
  const runs = (...ids: number[]) => ids.map((id) => activity(id, at('07:00'), { distance: 8 }))
  const claims = (trainResults = runs(1), soloTrainSets = [plan(5)]) =>
    dayOf({ trainResults, soloTrainSets }).claims.map(({ run, plan: { key } }) => `${run.key} ${key}`)
  expect(claims()).toEqual(['activity-1 personal-plan-5'])
  // Both runs may claim the single plan, so there is one pair for each.
  expect(claims(runs(1, 2))).toHaveLength(2)
  // With two runs and two plans it is open which belongs to which, so none is offered.
  expect(claims(runs(1, 2), [plan(5), plan(6)])).toEqual([])
  expect(claims([activity(1, { ...at('07:00'), markedUnplanned: true })])).toEqual([])
  expect(claims(runs(1), [plan(5, { details: { activityType: 'STRENGTH' } })])).toEqual([])
})
