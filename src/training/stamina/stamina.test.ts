/*
 * Checks the stamina model at two levels. The curves, the average and the age are called directly
 * with plain numbers. The other tests build training records with `run` and `steadyRuns`, and pass
 * them through `daysOf` for the replayed days or `statusOf` for the final verdict. The default day
 * lies after the cutover date, so tests of the older rules pass their own `today`.
 */
import { describe, expect, test } from 'vitest'
import type { TrainResultItem } from '@/lib/api/records'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { activity } from '../test-records'
import { computeStaminaDays, evaluateStamina, type StaminaInput } from './stamina-days'
import { ageOnDate, dayLoadCost, halfLifeAverage, recoveryGain, relativeLoadCost } from './stamina-model'

const TODAY = '2026-12-23'
const NOON = `${TODAY}T12:00:00+08:00`
const daysAgo = (days: number, today = TODAY) => shiftDateKey(today, -days)

/**
 * Shared by all tests, so that no two activities get the same id.
 */
let id = 0
/**
 * Seven in the morning puts the load into the day's first half; a test of both halves needs a
 * later activity as well.
 */
const run = (date: DateKey, avgTrainLoad = 60, more: object = {}): TrainResultItem =>
  activity(++id, { date: `${date}T07:00:00+08:00` }, { avgTrainLoad, ...more })

/** A run every other day, the first one `days` days ago */
const steadyRuns = (days: number, today = TODAY) =>
  Array.from({ length: Math.floor(days / 2) + 1 }, (_, index) => run(daysAgo(days - index * 2, today)))

/**
 * With no profile there is no age to slow down or speed up recovery. Noon lies after the recovery
 * hour, so the past night counts unless a test passes another `now`.
 */
const daysOf = (input: StaminaInput, { today = TODAY, now = NOON, first = null as DateKey | null } = {}) =>
  computeStaminaDays(input, today, first, null, now)
const statusOf = (...args: Parameters<typeof daysOf>) => evaluateStamina(daysOf(...args))

// The expected values follow the tables. A relative load of 1 lies between 0.95 and 2: 11 + 0.05 ×
// 19 / 1.05 = 11.905. A night from 0 spends 0.75 of a day on the first 30 points, and the
// remaining 0.25 at 30 a day adds 7.5. From 60, it passes three rates: 10 + 10 + 1 = 21.
test.each([
  ['a load relative to the usual one, and the stamina that it costs', [0, 0], relativeLoadCost],
  ['a load relative to the usual one, and the stamina that it costs', [1, 11.905], relativeLoadCost],
  ['a load relative to the usual one, and the stamina that it costs', [2.5, 45], relativeLoadCost],
  ['a load relative to the usual one, and the stamina that it costs', [4, 85], relativeLoadCost],
  [
    'a score in the evening, and the stamina that the night restores',
    [0, 37.5],
    (score: number) => recoveryGain(score, 1),
  ],
  [
    'a score in the evening, and the stamina that the night restores',
    [25, 30],
    (score: number) => recoveryGain(score, 1),
  ],
  [
    'a score in the evening, and the stamina that the night restores',
    [60, 21],
    (score: number) => recoveryGain(score, 1),
  ],
  [
    'a score in the evening, and the stamina that the night restores',
    [100, 0],
    (score: number) => recoveryGain(score, 1),
  ],
])('%s: %j', (_, [from, to], ruleOf) => {
  expect(ruleOf(from!)).toBeCloseTo(to!, 3)
})

test('the usual load leaves out the day itself and unknown loads', () => {
  // Each result is the average before that day: the 10 shows up one day later, the null leaves it
  // unchanged, and the final 20 has no later day to show up in.
  expect(halfLifeAverage([null, 10, null, 20], 21)).toEqual([null, null, 10, 10])
})

test('a runner’s age changes on their birthday', () => {
  // The stated age contradicts the birth date on purpose: the birth date must win.
  const runner = { birthDate: '1996-12-23', age: 12 }
  expect([ageOnDate(runner, '2026-12-22'), ageOnDate(runner, '2026-12-23')]).toEqual([29, 30])
  expect(ageOnDate({ age: 41 }, TODAY)).toBe(41)
})

describe('where the score comes from', () => {
  // The steady runs would hardly give exactly 64 as well, so this number shows that the service's
  // score was taken.
  const scored = [{ date: TODAY, score: 64, ledgerSummary: ' ' }]
  test.each<[string, StaminaInput, { score: number } | null]>([
    ['the service alone', { trainResults: [], staminaScores: scored }, { score: 64 }],
    [
      'the service, although the model could calculate one',
      { trainResults: steadyRuns(40), staminaScores: scored },
      { score: 64 },
    ],
    [
      'nowhere: the service keeps scores, but has none for today',
      { trainResults: steadyRuns(40), staminaScores: [] },
      null,
    ],
    ['nowhere: the first run was less than a fortnight ago', { trainResults: steadyRuns(13) }, null],
    [
      'nowhere: there was only one run before the last week',
      { trainResults: [run(daysAgo(20)), run(daysAgo(3))] },
      null,
    ],
  ])('%s', (_, input, score) => {
    // An empty `staminaScores` differs from a missing one: the empty list blocks the model after
    // the cutover, the missing one lets it calculate.
    expect(statusOf(input)).toMatchObject(score ? { insufficient: false, ...score } : { insufficient: true })
  })

  test('the model, once the first run is a fortnight ago; at first, the score counts as calibrating', () => {
    expect(statusOf({ trainResults: steadyRuns(14) })).toMatchObject({
      insufficient: false,
      calibrating: true,
    })
    expect(statusOf({ trainResults: steadyRuns(40) })).toMatchObject({
      insufficient: false,
      calibrating: false,
    })
  })

  test('the model, for days before the service kept scores', () => {
    // The day before the cutover. The same empty list that gives no score later on must not block
    // the model here.
    const today = '2026-08-07'
    const input = { trainResults: steadyRuns(40, today), staminaScores: [] }
    expect(statusOf(input, { today }).insufficient).toBe(false)
  })
})

test('the night’s rest counts from six o’clock in the runner’s own time zone', () => {
  const restOf = (now: string, timezone = 'Asia/Shanghai') =>
    daysOf({ trainResults: steadyRuns(40), timezone }, { now }).days.at(-1)!.recoveryAvailable
  expect(restOf(`${TODAY}T05:59:00+08:00`)).toBe(false)
  expect(restOf(`${TODAY}T06:00:00+08:00`)).toBe(true)
  expect(restOf(`${TODAY}T06:00:00+08:00`, 'Asia/Tokyo')).toBe(true)
  // In Paris it is still 23:00 on the evening before.
  expect(restOf(`${TODAY}T06:00:00+08:00`, 'Europe/Paris')).toBe(false)
})

test('the seventh light day in a row restores all stamina, though each costs a little', () => {
  // Clears the last week, so that nothing but the jogs falls on the seven light days.
  const before = steadyRuns(60).filter(({ trainResult }) => trainResult.date < daysAgo(7))
  const jogs = Array.from({ length: 7 }, (_, days) => run(daysAgo(days), 12))
  const input = { trainResults: [...before, run(daysAgo(7), 400), ...jogs] }
  // The big run empties the reserve. Six light days later the score is still short of 100, because
  // each jog's cost is subtracted. On the seventh, `stepStaminaDay` sets 100 without subtracting
  // it.
  expect([7, 1, 0].map((days) => statusOf(input, { today: daysAgo(days) }).score)).toEqual([0, 97, 100])
})

test('a load costs less if it is spread over both halves of a day, and one calculated from the heart rate counts as unknown', () => {
  // An odd number of days makes the last steady run fall on yesterday, so today holds just what
  // the test adds.
  const before = steadyRuns(41).filter(({ trainResult }) => trainResult.date.slice(0, 10) < TODAY)
  const last = (...today: TrainResultItem[]) => daysOf({ trainResults: [...before, ...today] }).days.at(-1)!
  const evening = activity(++id, { date: `${TODAY}T19:00:00+08:00` }, { avgTrainLoad: 60 })
  // The total is 120 both times. Splitting helps because the cost curve gets steeper: twice a
  // relative load of 2 costs 60, once 4 costs 85.
  expect(dayLoadCost(last(run(TODAY), evening))).toBeLessThan(dayLoadCost(last(run(TODAY, 120)))!)

  const ride = run(TODAY, 80, { trainLoadMethod: 'hr-trimp-v1' })
  expect(last(ride)).toMatchObject({ load: null, loadUnknown: true })
  // The known part is kept as the day's load, but `loadUnknown` stays set, so that
  // `stepStaminaDay` can't take the day for a light one.
  expect(last(ride, evening)).toMatchObject({ load: 60, loadUnknown: true })
})

test('before the service kept loads, the cost of a day is unknown if the load of either half is', () => {
  const today = '2026-08-07'
  const ride = run(today, 80, { trainLoadMethod: 'manual' })
  const { days } = daysOf({ trainResults: [...steadyRuns(40, daysAgo(1, today)), ride] }, { today })
  // After the cutover, an unknown half would count as 0 instead. Null makes `stepStaminaDay` carry
  // the score over and end the row of light days.
  expect(dayLoadCost(days.at(-1)!)).toBeNull()
})

test('the service’s half-daily loads count from the cutover date on, or always with `staminaUsesTeamBlocks`', () => {
  const date = '2026-08-01'
  const halfDailyLoads = [
    { date, morning: 500 },
    { date: '2026-08-10', morning: 40, afternoon: 20 },
  ]
  const loadsOf = (more: object) => {
    const input = { trainResults: [run(date, 30), run('2026-08-10', 90)], halfDailyLoads, ...more }
    const { days } = daysOf(input, { today: '2026-08-10' })
    // Drops days with a load of null or 0, which leaves the two training days.
    return days.flatMap(({ load }) => load || [])
  }
  // On 1 August the run's own 30 stands against the service's 500; on 10 August 40 + 20 replaces
  // the run's 90.
  expect(loadsOf({})).toEqual([30, 60])
  expect(loadsOf({ staminaUsesTeamBlocks: true })).toEqual([500, 60])
})
