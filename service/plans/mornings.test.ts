import { expect, test } from 'vitest'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { racesOf } from '../../src/training/days/ask.ts'
import { openDayBook } from '../../src/training/days/day-book.ts'
import { leadOf } from '../../src/training/days/lead.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { callsOf } from '../../tests/support/people.ts'
import { changeInjuryStatus, injuriesOf, tellOfInjury } from '../body/injuries.ts'
import { bodyStatusOf } from '../body/status.ts'
import { glanceAt } from '../figures/glance.ts'
import { asksOn } from '../figures/plan.ts'
import { sampleId, todayOf } from '../people.ts'
import { answerEasing, proposeEasing } from './adaptive.ts'

const KNEES = [
  ['RECOVERED', 0, 'BETTER'],
  ['NORMAL', 2, 'SAME'],
  ['REDUCED', 3, 'BETTER'],
  ['REDUCED', 2, 'WORSE'],
  ['NORMAL', 6, 'SAME'],
  ['STOPPED', 2, 'BETTER'],
] as const

/** Two weeks with hard, easy and long days, and a half marathon in the second */
async function begin() {
  const service = await startOwnService()
  const { world } = service
  const userId = sampleId.runner
  const call = callsOf(service, 'runner')
  const monday = shiftDateKey(mondayOf(todayOf(world, userId)), 7)
  const knee = injuriesOf(world, userId)[0]!
  await call('PUT', '/ai/athlete-profile/races/mine', {
    planRace: true,
    targetRaceName: '城市半马',
    targetRaceDate: shiftDateKey(monday, 9),
    scheduledTime: '07:30',
    raceCategory: 'ROAD',
    raceType: '半程马拉松',
    distanceKm: 21.0975,
  })
  async function wakeOn(day: number) {
    const today = shiftDateKey(monday, day)
    await call('POST', '/sample/clock', { to: `${today}T06:00:00+08:00` })
    const range = `dateFrom=${shiftDateKey(today, -7)}&dateTo=${shiftDateKey(today, 14)}`
    return { today, training: (await call<ScheduleData>('GET', `/schedule/query?${range}`)).data }
  }
  const hurt = ([status, painScore, trend]: (typeof KNEES)[number]) => {
    changeInjuryStatus(world, knee, status, userId)
    knee.painScore = painScore
    tellOfInjury(world, knee, { kind: 'CHECKIN', painScore, trend })
  }
  /** The run that the coach has in mind, in kilometres; 0 is none. */
  const coachKm = (today: string) =>
    asksOn(glanceAt(world, userId), today).find(({ isRun }) => isRun)?.km ?? 0
  return { world, userId, wakeOn, hurt, coachKm }
}

test('home, 微调 and the coach ask a body for the same run, or for none', async () => {
  const { world, userId, wakeOn, hurt, coachKm } = await begin()
  const told: { morning: string; planned: number; home: number; coach: number; easing: number }[] = []
  for (let day = 0; day < 14; day++) {
    const { today, training } = await wakeOn(day)
    for (const knee of KNEES) {
      hurt(knee)
      const book = openDayBook(training, today, { id: userId, joined: '' })
      const { status } = bodyStatusOf(world, userId)
      const { session, ask } = leadOf(book.day(today), status, 0, racesOf(book))
      const planned = session?.km ?? 0
      const eased = proposeEasing(world, userId).pending?.days.find(({ date }) => date === today)
      told.push({
        morning: `${today} ${knee.join(' ')}`,
        planned,
        home: ask?.session?.km ?? 0,
        coach: coachKm(today),
        easing: eased ? Number(/([\d.]+) 公里/.exec(eased.afterSummary)?.[1] ?? 0) : planned,
      })
    }
  }
  const isAtOdds = ({ home, coach, easing }: (typeof told)[number]) =>
    new Set([home, coach, easing].map((km) => km.toFixed(1))).size > 1
  expect(told.filter(isAtOdds)).toEqual([])
  const isEased = ({ home, planned }: (typeof told)[number]) => home > 0 && home < planned
  expect([told.some(isEased), told.some(({ home, planned }) => planned && !home)]).toEqual([true, true])
})

test('who keeps to the plan hears no other word from the coach, as long as they may run', async () => {
  const { world, userId, wakeOn, hurt, coachKm } = await begin()
  // Repeats are planned.
  const { today } = await wakeOn(2)
  hurt(KNEES[0])
  answerEasing(world, userId, false)
  const planned = coachKm(today)
  hurt(KNEES[2])
  expect(coachKm(today)).toBeLessThan(planned)
  answerEasing(world, userId, false)
  expect(coachKm(today)).toBe(planned)
  hurt(KNEES[4])
  answerEasing(world, userId, false)
  expect(coachKm(today)).toBe(0)
})
