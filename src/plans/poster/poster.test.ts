/*
 * Checks how a plan week and the runner's calendar are joined into the columns of a poster. Small
 * builders make a week that begins on MONDAY, while runnerCalendar supplies what was run, linked,
 * skipped or raced. posterDays gets both, the calendar as a function that looks up a day. Several
 * tests read today from the third column, so they hold as long as the shared today is the
 * Wednesday of that week, 2026-03-11.
 */
import { expect, test } from 'vitest'
import type { AiPlanSession, PlanSegment } from '@/lib/api/plan-sessions'
import { shiftDateKey } from '@/lib/time'
import { runnerCalendar, withAllowance } from '@/training/days/runner-calendar'
import { activity, plan, runner, today } from '@/training/test-records'
import { posterDays, posterScale } from './poster-week'

const MONDAY = '2026-03-09'
const run = (km: number, more: AiPlanSession = {}): AiPlanSession => ({
  activityType: 'RUN',
  purpose: '有氧跑',
  zone: 'Z2',
  distanceKm: km,
  ...more,
})
const distanceTask = (value: number) => ({
  targetType: 'DISTANCE',
  targetValue: { targetType: 'DISTANCE', value, unit: 'KM' },
})
/**
 * The repeat multiplies its own segment, so repeats(5, 1) is 2 km of warm-up and 5 km of work. It
 * is spread into run(0, …), where the session's own distance is 0 and the length has to come from
 * the segments.
 */
const repeats = (count: number, km: number): { segments: PlanSegment[] } => ({
  segments: [
    { zone: 'Z2', distanceKm: 2, segmentRole: 'warmup' },
    { zone: 'Z3', distanceKm: km, repeat: count, segmentRole: 'work' },
  ],
})
/**
 * The position of an argument is the weekday: weekOf([], [], [run(20)]) puts the run on
 * 2026-03-11. An empty array is a day without sessions.
 */
const weekOf = (...days: AiPlanSession[][]) => ({
  week: 1,
  planId: 7,
  days: days.map((sessions, index) => ({ date: shiftDateKey(MONDAY, index), sessions })),
})

/**
 * Two runs and no planned sets: 7.9 km on Monday, 6 km on Tuesday. Tests that need a link, a skip
 * or a race build a calendar of their own.
 */
const calendarDayOf = runnerCalendar(
  {
    soloTrainSets: [],
    teamTrainSets: [],
    trainResults: [
      activity(1, { date: `${MONDAY}T06:30:00+08:00` }, { distance: 7.9 }),
      activity(2, { date: '2026-03-10T06:30:00+08:00' }, { distance: 6 }),
    ],
  },
  today,
  { id: runner, joined: '' },
).day
/**
 * Rounded to 0.1 km, as sums of decimal fractions can carry tiny binary remainders that toEqual
 * would reject.
 */
const lengthOf = (blocks: readonly { km: number }[]) =>
  Math.round(blocks.reduce((sum, { km }) => sum + km, 0) * 10) / 10

test('a column is filled as far as the session was run, and hatched where something remains', () => {
  const strength = { activityType: 'STRENGTH', purpose: '下肢力量', durationMin: 40 }
  const days = posterDays(weekOf([run(8)], [run(10)], [run(12)], [strength], []), {}, calendarDayOf)
  expect(days.map(({ ink, pencil, figure }) => [lengthOf(ink), lengthOf(pencil), figure])).toEqual([
    // A run that is 0.1 km too short counts as complete.
    [7.9, 0, '7.9'],
    [6, 4, '6.0'],
    [0, 12, '12'],
    [0, 0, '力'],
    [0, 0, '休'],
  ])
  expect(posterScale(days)).toBeGreaterThan(12)
})

test('a column shows hard running above easy running', () => {
  const [, , day] = posterDays(weekOf([], [], [run(0, repeats(5, 1))]), {}, calendarDayOf)
  // Blocks are listed from the bottom up: the easy 2 km come first, then 5 × 1 km at threshold.
  expect(day!.pencil.map(({ color, km }) => [color, km])).toEqual([
    ['var(--intensity-aerobic)', 2],
    ['var(--intensity-threshold)', 5],
  ])
})

test.each([
  ['those that the plan names', [run(8, { sessionRole: 'KEY' }), run(0, repeats(5, 1))], ['关键课', '']],
  [
    'if the plan names none, the first intervals',
    [run(8), run(0, repeats(5, 1)), run(0, repeats(6, 1))],
    ['', '间歇', ''],
  ],
  [
    'strides don’t count',
    [
      run(0, {
        segments: [
          { zone: 'Z2', distanceKm: 9 },
          { distanceKm: 0.1, repeat: 6 },
        ],
      }),
    ],
    [''],
  ],
])('the key sessions of a week: %s', (_, sessions, keys) => {
  // With one session to a day, the flattened keys line up with the sessions of the case. In the
  // second case, the earlier of two interval sessions gets 间歇 and the later one nothing.
  const days = posterDays(weekOf(...sessions.map((session) => [session])), {}, calendarDayOf)
  expect(days.flatMap((day) => day.sessions.map(({ key }) => key))).toEqual(keys)
})

test('a run that was done for one session, or for none, doesn’t count for another', () => {
  const [tuesday, wednesday] = ['2026-03-10', today]
  const planned = (id: number, date: string, km: number, more = {}) =>
    plan(id, { date, details: { activityType: 'RUN', trainTask: distanceTask(km) }, ...more })
  // Plan 1 and result 11 point at each other, so the 9 km belong to that session and 6.5 km of
  // Tuesday stay open. Result 12 has no such link and ends up in otherKm.
  const { day } = runnerCalendar(
    {
      soloTrainSets: [
        planned(1, tuesday, 9, { completionPercentage: 100, correspondingTrainResultId: 11 }),
        planned(2, tuesday, 6.5),
        planned(3, wednesday, 11),
      ],
      teamTrainSets: [],
      trainResults: [
        activity(11, { date: `${tuesday}T06:30:00+08:00`, correspondingTrainSetId: 1 }, { distance: 9 }),
        activity(12, { date: `${wednesday}T07:10:00+08:00` }, { distance: 3 }),
      ],
    },
    today,
    { id: runner, joined: '' },
  )
  const days = posterDays(weekOf([], [run(9), run(6.5)], [run(11)]), {}, day).slice(1)
  expect(days.map(({ sessions }) => sessions.map(({ isDone, doneKm }) => [isDone, doneKm]))).toEqual([
    [
      [true, 9],
      [false, 0],
    ],
    // 3 km in the morning don't count towards the planned 11 km.
    [[false, 0]],
  ])
  expect(days.map(({ pencil, otherKm }) => [lengthOf(pencil), otherKm])).toEqual([
    [6.5, 0],
    [11, 3],
  ])
})

test('a session that an injury rules out is struck out on the poster, even if it isn’t in the calendar', () => {
  // The 17 km run stands only in the plan week, since calendarDayOf was built without sets. The
  // allowance is put on a day when posterDays asks for it.
  const [, , day] = posterDays(weekOf([], [], [run(17)]), {}, (date) => withAllowance(calendarDayOf(date)))
  expect([day!.sessions[0]!.isSkipped, day!.pencil.map(({ isFaint }) => isFaint)]).toEqual([true, [true]])
})

test('a day with a race outside the plan is called 比赛, and the race isn’t taken for a planned long run', () => {
  const race = { name: '元旦半马', raceGoalId: 'a', trainTask: distanceTask(21.1) }
  const { day: raceDayOf } = runnerCalendar(
    { soloTrainSets: [plan(1, { date: today, details: race })], teamTrainSets: [], trainResults: [] },
    today,
    { id: runner, joined: '' },
  )
  const [, , rest] = posterDays(weekOf([], [], []), {}, raceDayOf)
  expect([rest!.name, rest!.race?.name, rest!.figure]).toEqual(['比赛', '元旦半马', '21.1'])
  // The long run keeps its own name, and the race is added to the column: 20 + 21.1 = 41.1 km.
  const [, , long] = posterDays(weekOf([], [], [run(20)]), {}, raceDayOf)
  expect([long!.name, long!.sessions[0]!.name, lengthOf(long!.pencil)]).toEqual(['比赛', '有氧跑', 41.1])
})

test('if the runner skips one session, only that is struck out, not the others of the day', () => {
  const skipped = { activityType: 'STRENGTH', planSkipped: true }
  const { day } = runnerCalendar(
    { soloTrainSets: [plan(1, { date: MONDAY, details: skipped })], teamTrainSets: [], trainResults: [] },
    MONDAY,
    { id: runner, joined: '' },
  )
  const strength = { activityType: 'STRENGTH', purpose: '下肢力量', durationMin: 40 }
  const [monday] = posterDays(weekOf([run(8), strength]), {}, day)
  expect(monday!.sessions.map(({ isSkipped }) => isSkipped)).toEqual([false, true])
  // The strength session adds no block, so the single block is the run's. A block may leave
  // isFaint out, which the default reads as false.
  expect(monday!.pencil.map(({ isFaint = false }) => isFaint)).toEqual([false])
})
