/*
 * Takes a service through several weeks of mornings over its API, to check when easier days are
 * offered after a break from running and which reason is given. Each test starts a service of its
 * own, sets its clock day by day, records runs by hand and reads the current offer. The first test
 * accepts whatever is pending and watches what the calendar still asks for, while the second
 * compares the text of the reason. Days are counted from a fixed start and only go forward, so
 * each result depends on the runs recorded before it.
 */
import { expect, test } from 'vitest'
import type { AdaptivePlanState } from '../../src/lib/api/generated-plans.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { changeInjuryStatus, injuriesOf } from '../body/injuries.ts'
import { sampleId, todayOf } from '../people.ts'

/** A healthy runner with a marathon plan, whose last run before a break is on next Monday, day 0 */
async function begin() {
  const service = await startOwnService()
  const { world } = service
  const userId = sampleId.runner
  // A week after the current week's Monday, so day 0 lies ahead of the service's today, whatever
  // weekday that is.
  const monday = shiftDateKey(mondayOf(todayOf(world, userId)), 7)
  // Not directly from 减量练 to 已恢复, because easier days would follow.
  for (const injury of injuriesOf(world, userId))
    for (const status of ['NORMAL', 'RECOVERED'] as const) changeInjuryStatus(world, injury, status, userId)
  let client = clientFor(service, 'runner')
  // Looks up the client at each call, because wakeOn replaces it. Helpers holding the first client
  // would go on using the old login.
  const call: typeof client = (method, path, body) => client(method, path, body)
  async function wakeOn(day: number): Promise<DateKey> {
    const today = shiftDateKey(monday, day)
    await call('POST', '/sample/clock', { to: `${today}T06:00:00+08:00` })
    // Signed in anew, because the login expires after 30 days.
    client = clientFor(service, 'runner')
    return today
  }
  const run = (day: number, distanceKm: number) =>
    call('POST', '/statistic/train/manual', {
      date: `${shiftDateKey(monday, day)}T07:30`,
      activityType: 'RUN',
      distanceKm,
    })
  const offer = async () => (await call<AdaptivePlanState>('GET', '/ai/plan-adaptive/current')).data
  const accept = (planId: number) => call('POST', `/ai/plan-adaptive/${planId}/accept`)
  const plannedKm = async (day: DateKey) => {
    const { data } = await call<ScheduleData>('GET', `/schedule/query?dateFrom=${day}&dateTo=${day}`)
    // The longest single session of the day, not the sum. The leading 0 covers a day without
    // sessions, for which Math.max alone would give -Infinity.
    return Math.max(0, ...data.soloTrainSets.map(({ details }) => treeDistanceKm(details?.trainTask)))
  }
  await wakeOn(0)
  await run(0, 5)
  return { wakeOn, run, offer, accept, plannedKm }
}

// The second value is the first day with a run again: 17 leads to runs on days 17, 19, 21 and so
// on up to 41, while Infinity is never reached.
test.each([
  ['doesn’t run again', Infinity],
  ['runs 5 km every other day again', 17],
])(
  'after a break, a runner who accepts easier days and %s isn’t offered other ones for them, and is never sent out for more than 8 km',
  async (_, backOn) => {
    const { wakeOn, run, offer, accept, plannedKm } = await begin()
    const accepted = new Set<DateKey>()
    const offeredAgain: DateKey[] = []
    for (let day = 15; day <= 41; day++) {
      const today = await wakeOn(day)
      const { pending } = await offer()
      if (pending) await accept(pending.planId)
      for (const { date } of pending?.days ?? [])
        if (accepted.has(date)) offeredAgain.push(date)
        else accepted.add(date)
      // Read after accepting, so this is the day as the accepted offer leaves it, and before the
      // day's own run is recorded.
      expect(await plannedKm(today)).toBeLessThanOrEqual(8)
      if (day >= backOn && (day - backOn) % 2 === 0) await run(day, 5)
    }
    expect(offeredAgain).toEqual([])
    // Without this, the test would also pass if nothing had ever been offered.
    expect(accepted.size).toBeGreaterThan(5)
  },
)

test('the reason for an easier day is a break, as long as no race is nearer', async () => {
  const service = await startOwnService()
  const { world } = service
  const call = clientFor(service, 'luoyi')
  const first = todayOf(world, sampleId.luoyi)
  /** What home says in the morning if 12 km are planned for the day, without a plan of several weeks */
  async function reasonOn(day: number) {
    const date = shiftDateKey(first, day)
    await call('POST', '/sample/clock', { to: `${date}T06:00:00+08:00` })
    const trainTask = { targetType: 'DISTANCE', targetValue: { value: 12, unit: 'KM' } }
    await call('POST', '/schedule/trainset', {
      date,
      details: { activityType: 'RUN', name: '有氧跑', trainTask },
    })
    const { data } = await call<AdaptivePlanState>('GET', '/ai/plan-adaptive/current')
    return data.trigger?.summaryLine
  }
  const run = (day: number, distanceKm: number) =>
    call('POST', '/statistic/train/manual', {
      date: `${shiftDateKey(first, day)}T07:30`,
      activityType: 'RUN',
      distanceKm,
    })
  expect(await reasonOn(1)).toMatch(/以后 \d+ 天没有跑步记录，先轻松几天$/)
  await run(1, 5)
  expect(await reasonOn(2)).toMatch(/以后歇了 \d+ 天，先轻松几天$/)
  await call('PUT', '/ai/athlete-profile/races/mine', {
    planRace: true,
    targetRaceName: '城市十公里',
    targetRaceDate: shiftDateKey(first, 4),
    scheduledTime: '07:30',
    raceCategory: 'ROAD',
    distanceKm: 10,
  })
  expect(await reasonOn(3)).toBe('快要比赛了，先轻松几天')
  // Called for its effects only: it moves the clock to race day and plans the 12 km before the
  // race is recorded as a run.
  await reasonOn(4)
  await run(4, 10)
  expect(await reasonOn(5)).toBe('刚比完赛，先轻松几天')
  await reasonOn(12)
  await run(12, 5)
  // Eight days after the last run and sixteen after the race, neither of them gives a reason any
  // more.
  expect(await reasonOn(20)).toBeUndefined()
})
