/*
 * Checks that the run the coach asks for agrees with the one that home offers while a runner is
 * hurt, resting or past a race. Each test starts its own service through `begin`, whose helpers
 * share one world and one injury in it. `hurt` and `tellOfBody` change what is known of the body,
 * and `coachKm` and `offeredKm` then read the outcome from the same world. `wakeOn` has to come
 * before such a reading, because neither `glanceAt` nor `easingNow` is given a date.
 */
import { expect, test } from 'vitest'
import type { InjuryStatus } from '../../src/lib/api/injuries.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import type { CheckinOverall, PainTrend } from '../../src/lib/api/status.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { openDayBook } from '../../src/training/days/day-book.ts'
import { leadOf } from '../../src/training/days/lead.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { callsOf } from '../../tests/support/people.ts'
import { changeInjuryStatus, injuriesOf, tellOfInjury } from '../body/injuries.ts'
import { bodyStatusOf, tellOfBody } from '../body/status.ts'
import { glanceAt } from '../figures/glance.ts'
import { asksOn } from '../figures/plan.ts'
import { sampleId, todayOf } from '../people.ts'
import { answerEasing, easingNow } from './adaptive.ts'
import { restoreDay } from './calendar.ts'
import { planOn } from './library.ts'

/**
 * Status, pain score and trend, in the order in which `hurt` takes them apart. Later tests pick
 * rows by index: 0 leaves the plan alone, 2 shortens the run and 4 rules it out, so new rows
 * belong at the end.
 */
const KNEES = [
  ['RECOVERED', 0, 'BETTER'],
  ['NORMAL', 2, 'SAME'],
  ['REDUCED', 3, 'BETTER'],
  ['REDUCED', 2, 'WORSE'],
  ['NORMAL', 6, 'SAME'],
  ['STOPPED', 2, 'BETTER'],
] as const

/** Weeks with hard, easy and long days */
async function begin() {
  const service = await startOwnService()
  const { world } = service
  const userId = sampleId.runner
  const call = callsOf(service, 'runner')
  // Day 0 is the Monday of next week, so every day number in these tests lies ahead of the clock
  // at the start.
  const monday = shiftDateKey(mondayOf(todayOf(world, userId)), 7)
  const knee = injuriesOf(world, userId)[0]!
  const addRace = (day: number, distanceKm: number) =>
    call('PUT', '/ai/athlete-profile/races/mine', {
      planRace: true,
      targetRaceName: '城市马拉松',
      targetRaceDate: shiftDateKey(monday, day),
      scheduledTime: '07:30',
      raceCategory: 'ROAD',
      distanceKm,
    })
  async function wakeOn(day: number) {
    const today = shiftDateKey(monday, day)
    await call('POST', '/sample/clock', { to: `${today}T06:00:00+08:00` })
    const range = `dateFrom=${shiftDateKey(today, -7)}&dateTo=${shiftDateKey(today, 14)}`
    return { today, training: (await call<ScheduleData>('GET', `/schedule/query?${range}`)).data }
  }
  // The knee is the world's own record, changed in place. The score is set before the check-in is
  // told, so that both carry the same number.
  const hurt = ([status, painScore, trend]: readonly [InjuryStatus, number, PainTrend]) => {
    changeInjuryStatus(world, knee, status, userId)
    knee.painScore = painScore
    tellOfInjury(world, knee, { kind: 'CHECKIN', painScore, trend })
  }
  /** The run that the coach has in mind, in kilometres; 0 is none. */
  const coachKm = (today: string) =>
    asksOn(glanceAt(world, userId), today).find(({ isRun }) => isRun)?.km ?? 0
  /** The one that home offers in place of the plan, where it offers any */
  function offeredKm(today: string) {
    const day = easingNow(world, userId).pending?.days.find(({ date }) => date === today)
    // Undefined means that nothing is offered for today, while 0 means that the offer names no
    // kilometres. Callers tell them apart with `??`: only undefined falls back to the planned run.
    return day && Number(/([\d.]+) 公里/.exec(day.afterSummary)?.[1] ?? 0)
  }
  return { call, world, userId, addRace, wakeOn, hurt, coachKm, offeredKm }
}

test('home sends nobody running who mustn’t, and the coach asks for the run that 微调 offers', async () => {
  const { world, userId, addRace, wakeOn, hurt, coachKm, offeredKm } = await begin()
  await addRace(9, 21.0975)
  // Rows are gathered first and compared afterwards, so that a failure lists each morning and knee
  // that disagrees: 14 days with 6 knees make 84 rows.
  const told: { morning: string; planned: number; isHeld: boolean; coach: string; offered: string }[] = []
  for (let day = 0; day < 14; day++) {
    const { today, training } = await wakeOn(day)
    for (const knee of KNEES) {
      hurt(knee)
      const book = openDayBook(training, today, { id: userId, joined: '' })
      const { session, isHeld } = leadOf(book.day(today), bodyStatusOf(world, userId).status, 0)
      const planned = session?.km ?? 0
      told.push({
        morning: `${today} ${knee.join(' ')}`,
        planned,
        isHeld,
        coach: coachKm(today).toFixed(1),
        offered: (offeredKm(today) ?? planned).toFixed(1),
      })
    }
  }
  // The distances were rounded to text such as 0.0, which is a truthy string, so they are turned
  // back into numbers here.
  const isNone = (km: string) => Number(km) === 0
  expect(
    told.filter(({ coach, offered, isHeld }) => coach !== offered || (isHeld && !isNone(coach))),
  ).toEqual([])
  // Guards against an empty success: the comparison above would also hold if no run had ever been
  // shortened or held back.
  const isEased = ({ coach, planned }: (typeof told)[number]) => !isNone(coach) && Number(coach) < planned
  expect([told.some(isEased), told.some(({ isHeld }) => isHeld)]).toEqual([true, true])
})

test('who keeps to the plan hears no other word from the coach, as long as they may run', async () => {
  const { world, userId, wakeOn, hurt, coachKm } = await begin()
  // Repeats are planned.
  const { today } = await wakeOn(2)
  hurt(KNEES[0])
  // Any offer is turned down before `planned` is read, so that it is the distance without easing.
  answerEasing(world, userId, false)
  const planned = coachKm(today)
  hurt(KNEES[2])
  expect(coachKm(today)).toBeLessThan(planned)
  answerEasing(world, userId, false)
  expect(coachKm(today)).toBe(planned)
  // Turning the offer down brought the run back for the milder knee, but with this one the coach
  // still asks for nothing.
  hurt(KNEES[4])
  answerEasing(world, userId, false)
  expect(coachKm(today)).toBe(0)
})

test('who takes back what was eased is offered it again, and the coach knows nothing else', async () => {
  const { world, userId, wakeOn, hurt, coachKm, offeredKm } = await begin()
  const { today } = await wakeOn(2)
  hurt(KNEES[2])
  const eased = offeredKm(today)
  // Once accepted, the day is no longer pending, hence the undefined below. Restoring it must
  // bring back the same offer, not one eased a second time.
  expect(answerEasing(world, userId, true)).toContain(today)
  expect(offeredKm(today)).toBeUndefined()
  restoreDay(world, planOn(world, userId, today)!, today)
  expect([offeredKm(today), coachKm(today)]).toEqual([eased, eased])
})

test('a marathon, 有伤在身 without a place and a rest are heeded for as long as they count', async () => {
  const { call, world, userId, addRace, wakeOn, hurt, coachKm, offeredKm } = await begin()
  /** The longest run that the coach asks for on these mornings; home offers the same wherever it offers any. */
  async function longest(from: number, until = from) {
    // The clock stays on the last morning visited. After `longest(0, WEDNESDAY)` it is Wednesday,
    // so what is said next is said on that day.
    const runs: number[] = []
    for (let day = from; day <= until; day++) {
      const { today } = await wakeOn(day)
      runs.push(coachKm(today))
      expect(offeredKm(today) ?? runs.at(-1)).toBe(runs.at(-1))
    }
    return Math.max(...runs)
  }
  const say = (overall: CheckinOverall) => tellOfBody(world, userId, { overall, note: null, injuries: [] })
  const [planned, WEDNESDAY, FRIDAY] = [11, 2, 4]

  // The knee is recovered first, so that only the general HURT, which names no injury, can keep
  // the runner at home.
  hurt(KNEES[0])
  await wakeOn(0)
  say('HURT')
  expect(await longest(0, WEDNESDAY)).toBe(0)
  say('GOOD')
  expect(await longest(WEDNESDAY)).toBeGreaterThan(planned)

  await wakeOn(FRIDAY)
  hurt(['STOPPED', 5, 'SAME'])
  await wakeOn(7)
  hurt(KNEES[0])
  // Recovery is told on day 7, yet days 7 to 9 stay within the limit. Only days 10 to 13 have to
  // contain a longer run again.
  expect(await longest(7, 7 + WEDNESDAY)).toBeLessThanOrEqual(planned)
  expect(await longest(10, 13)).toBeGreaterThan(planned)

  await addRace(14, 42.195)
  const { today } = await wakeOn(14)
  // The race is also recorded as run, at its planned time. The 14 mornings from day 15 to day 28
  // then stay at 5 km or less.
  await call('POST', '/statistic/train/manual', {
    date: `${today}T07:30`,
    activityType: 'RUN',
    distanceKm: 42.2,
  })
  expect(await longest(15, 28)).toBeLessThanOrEqual(5)
  await wakeOn(29)
  // Whoever rested meanwhile has missed nothing.
  expect(easingNow(world, userId).trigger).toBeNull()
  expect(await longest(29, 35)).toBeGreaterThan(planned)
})
