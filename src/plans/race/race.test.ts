/*
 * Pins down the rules for a plan's race: which target counts, whether the race was moved, how its
 * parts add up, and when a saved strategy is dated or offered anew. Most cases are rows of a table
 * whose first text completes the test's name. The current day or time is passed in as an argument,
 * so the results don't change with the day on which the tests run.
 */
import { expect, test } from 'vitest'
import type { PlanWeek, RaceModelRecord } from '@/lib/api/plan-skeleton'
import { movedRaceOf } from './moved-race'
import { raceAim } from './race-aim'
import { raceSplits } from './splits'
import { staleReason, strategyAgeText, type SavedStrategy } from './strategy'

const marathon = { raceDate: '2027-03-21', raceProject: '全程马拉松' }
/**
 * 3:05:00 is 11,100 seconds, or about 263.06 per kilometre over 42.195 km. That is within a second
 * of the 263 in the plans below, so the two agree, but not of 270.
 */
const goal = { targetRaceDate: '2027-03-21', raceType: '全程马拉松', targetResult: '3:05:00' }

// 263 × 42.195 is about 11,097, which is expected as 11,100. The goal of 42 km is about 0.5% short
// of the full distance and so still within the tolerance of 0.6%.
test.each([
  ['a time calculated from a pace in whole seconds is rounded', { targetPaceSecPerKm: 263 }, [], 263, 11_100],
  [
    'if plan and goal agree, the goal’s exact time is used',
    { targetPaceSecPerKm: 263 },
    [goal],
    11_100 / 42.195,
    11_100,
  ],
  ['without a target in the plan, the runner’s goal is used', {}, [goal], 11_100 / 42.195, 11_100],
  ['a goal with a rounded distance counts', {}, [{ ...goal, raceType: '42公里' }], 11_100 / 42.195, 11_100],
  ['if plan and goal differ, the plan’s target is used', { targetPaceSecPerKm: 270 }, [goal], 270, 11_400],
  ['a goal for another day is ignored', {}, [{ ...goal, targetRaceDate: '2027-03-14' }], null, null],
  ['a goal for another distance is ignored', {}, [{ ...goal, raceType: '半程马拉松' }], null, null],
])('the target of a race: %s', (_, plan, raceGoals, pace, time) => {
  expect(raceAim({ ...marathon, ...plan }, { raceGoals }, '2026-12-24')).toEqual({ pace, time })
})

test.each<[string, object[], PlanWeek['days'], string | undefined]>([
  ['was postponed', [{ targetRaceDate: '2027-04-04' }], [], '2027-04-04'],
  [
    'is the first of two',
    [{ targetRaceDate: '2027-10-17' }, { targetRaceDate: '2027-04-04' }],
    [],
    '2027-04-04',
  ],
  ['is on its day, with another one later', [goal, { targetRaceDate: '2027-04-04' }], [], undefined],
  [
    'isn’t in the profile, but still in the plan',
    [{ targetRaceDate: '2027-04-04' }],
    [{ date: '2027-03-21', sessions: [{}] }],
    undefined,
  ],
  [
    'has no other date, because the next one is a trail race',
    [{ targetRaceDate: '2027-04-04', raceCategory: 'TRAIL' }],
    [],
    undefined,
  ],
  [
    'has no other date, because the next one is shorter',
    [{ targetRaceDate: '2027-04-04', raceType: '半程马拉松' }],
    [],
    undefined,
  ],
  ['was cancelled', [], [], undefined],
])('the race of a plan %s', (_, goals, days, expected) => {
  // The row is spread last, so its own `raceType` replaces the marathon, as in the case of the
  // shorter race.
  const raceGoals = goals.map((one) => ({ raceType: '全程马拉松', ...one }))
  // An empty session object in a row is enough, because a day counts as planned by the number of
  // its sessions.
  const plan = { ...marathon, weeks: [{ week: 1, days }] }
  expect(movedRaceOf(plan, { raceGoals }, '2026-12-24')?.raceDate).toBe(expected)
})

const model = (...segments: object[]): RaceModelRecord => ({ segments, decisiveSegment: 'hold' })
const start = { id: 'start', fromM: 0, toM: 5000, paceOffsetSecPerKm: 5 }
/**
 * Uses the other spelling of the field names, and a number written as text, both of which must be
 * understood. It has no pace offset.
 */
const hold = { id: 'hold', from_m: '5000', to_m: 10_000, demand: '步频不掉' }

test('the parts of a race are listed from start to finish, with the elapsed time if there is a target pace; if a part has no length, none are listed', () => {
  // Passed in the wrong order on purpose. The first part takes 5 km × 245 = 1225 seconds; the
  // second has no pace of its own, so the target of 240 adds 1200 and makes 2425.
  const splits = raceSplits(model(hold, start), 240)
  expect(splits.map(({ label, pace, elapsed }) => [label, pace, elapsed])).toEqual([
    ['start', 245, 1225],
    ['hold', null, 2425],
  ])
  expect(splits.map(({ isDecisive }) => isDecisive)).toEqual([false, true])
  expect(raceSplits(model(start), null)).toMatchObject([{ pace: null, elapsed: null, offset: 5 }])
  // The second part now runs from 5000 to 5000, and its lack of length empties the whole list.
  expect(raceSplits(model(start, { ...hold, to_m: 5000 }), 240)).toEqual([])
})

const kept = { generatedAt: '2027-03-01T01:00:00Z', completedRunsCount: 30 } as SavedStrategy

// 100 minutes are given as 2 hours. The last row is 47 hours later and still 2 天前, so dates are
// counted there, not full periods of 24 hours.
test.each([
  ['2027-03-01T02:40:00Z', '2 小时前'],
  ['2027-03-02T02:00:00Z', '昨天'],
  ['2027-03-03T00:00:00Z', '2 天前'],
])('at %s, a strategy from Monday morning is dated %s', (now, age) => {
  expect(strategyAgeText(kept.generatedAt, Date.parse(now))).toBe(age)
})

// The saved strategy knows 30 runs, so 31 means one new run, which counts from 14 days before the
// race. Age alone is a reason from the seventh day, even when the number of runs has fallen to 12.
// Once the race is over, neither matters.
test.each([
  ['a new run, 14 days before the race', '2027-03-07', 31, '2027-03-21', '距比赛 14 天，新增 1 次训练'],
  ['a new run, 15 days before the race', '2027-03-06', 31, '2027-03-21', ''],
  ['a week without a run', '2027-03-08', 30, '2027-04-21', '已过 7 天，可按最新状态重算'],
  ['a week in which runs were deleted', '2027-03-08', 12, '2027-03-21', '已过 7 天，可按最新状态重算'],
  ['the race', '2027-03-22', 40, '2027-03-21', ''],
])('whether a new strategy is offered after %s', (_, day, runs, raceDate, reason) => {
  expect(staleReason(kept, { runs, raceDate, now: Date.parse(`${day}T02:00:00Z`) })).toBe(reason)
})
