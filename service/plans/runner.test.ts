/*
 * Checks what `planRunnerFor` concludes from somebody's runs, races and talks with the coach, and
 * in two tests also the first week that `makePlan` builds from it. Each case starts a service of
 * its own and moves the sample clock through the API, where runs are entered, too. The runner is
 * then computed directly from `service.world`, so those requests have to be finished by then.
 */
import { expect, test } from 'vitest'
import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { fitFile } from '../../tests/support/activity-files.ts'
import { importRuns } from '../../tests/support/imported.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { createEarlierConversation } from '../coach/talk/earlier.ts'
import { makePlan } from '../plan-maker/plan.ts'
import { sampleId, todayOf } from '../people.ts'
import type { PlanRunner } from '../plan-maker/records.ts'
import { planRunnerFor } from './runner.ts'

/** The newcomer runs on Tuesday, Thursday and Saturday at most, and requests the plan on Sunday. */
test.each<[string, number[], { weekKm: number; longestKm: number; firstLongKm: number }]>([
  ['nothing', [], { weekKm: 15, longestKm: 3.5, firstLongKm: 5 }],
  ['a short run', [3], { weekKm: 15, longestKm: 3.5, firstLongKm: 5 }],
  ['one long run', [10.4], { weekKm: 15, longestKm: 10.4, firstLongKm: 7 }],
  ['a whole week', [4.5, 5, 10.4], { weekKm: 20, longestKm: 10.4, firstLongKm: 9.5 }],
])(
  'a first plan is based on what the newcomer ran in her first week: %s',
  async (_, runs, { firstLongKm, ...known }) => {
    const service = await startOwnService()
    const call = clientFor(service, 'newcomer')
    const sunday = shiftDateKey(mondayOf(todayOf(service.world, sampleId.newcomer)), 6)
    await call('POST', '/sample/clock', { to: `${sunday}T20:00:00+08:00` })
    // Three runs fall on Tuesday, Thursday and Saturday: index 0 is 5 days before Sunday, index 2
    // is 1 day before. A fourth would come after the request.
    const files = runs.map((km, index) => {
      const start = new Date(`${shiftDateKey(sunday, 2 * index - 5)}T07:00:00+08:00`)
      return [`${index}.fit`, fitFile({ start, km, pace: 430 })]
    })
    if (files.length) await importRuns(call, Object.fromEntries(files))
    const startDate = shiftDateKey(sunday, 1)
    const request = {
      startDate,
      raceProject: '半程马拉松',
      raceDate: shiftDateKey(startDate, 83),
      weeklyTrainableDays: 4,
    }
    // Four trainable days at 5 km each are capped at 15 km. A week of 10.4 km stays below that, so
    // only its longest run counts; 4.5 + 5 + 10.4 = 19.9 km is above and is rounded to 20.
    const runner = planRunnerFor(service.world, sampleId.newcomer, request)
    expect(runner).toMatchObject(known)
    const [week] = makePlan(request, runner).plan.weeks
    // Sessions without a distance count as 0, otherwise `Math.max` would give NaN.
    const lengths = week!.days.flatMap(({ sessions }) => sessions).map(({ distanceKm = 0 }) => distanceKm)
    expect(Math.max(...lengths)).toBe(firstLongKm)
  },
)

test('a plan starts with the usual week, whether it is requested on Sunday evening or after a short run on Monday', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'newcomer')
  const monday = shiftDateKey(mondayOf(todayOf(service.world, sampleId.newcomer)), 14)
  const run = (days: number, distanceKm: number) =>
    call('POST', '/statistic/train/manual', {
      date: `${shiftDateKey(monday, days)}T07:00`,
      activityType: 'RUN',
      distanceKm,
    })
  const weekKmOn = async (days: number) => {
    await call('POST', '/sample/clock', { to: `${shiftDateKey(monday, days)}T20:00:00+08:00` })
    return planRunnerFor(service.world, sampleId.newcomer, { weeklyTrainableDays: 4 }).weekKm
  }
  await weekKmOn(-1)
  // Three runs in each of the two weeks before Monday, so 30 km a week.
  for (const days of [-13, -11, -8, -6, -4, -1]) await run(days, 10)
  expect(await weekKmOn(-1)).toBe(30)
  await weekKmOn(0)
  await run(0, 4)
  // Monday's 4 km would lower the average to (30 + 30 + 4) / 3 = 21.3, so the higher average
  // without them is taken.
  expect(await weekKmOn(0)).toBe(30)
  // A fuller week counts before it is over.
  await run(2, 38)
  // By Wednesday it is 4 + 38 = 42 km, and (42 + 30 + 30) / 3 = 34.
  expect(await weekKmOn(2)).toBe(34)
})

// 22 days is just past the three weeks for which a race matters. The 28 km are longer than
// `LONG_RACE_KM`, but mustn't be taken for a race.
test.each<[string, number, number, PlanRunner['pause']]>([
  ['a marathon on Sunday', 42.2, 1, { weeks: 0, raceKm: 42.2, weeksSince: 0 }],
  ['a marathon three weeks ago', 42.2, 22, undefined],
  ['a usual long run', 28, 1, undefined],
  ['16 days without a run', 5, 16, { weeks: 2, weeksSince: 0 }],
])('a new plan and the next block of a plan know of %s', async (_, distanceKm, days, pause) => {
  const service = await startOwnService()
  const { world } = service
  const call = clientFor(service, 'captain')
  const sunday = shiftDateKey(mondayOf(todayOf(world, sampleId.captain)), 6)
  const wakeOn = (day: DateKey) => call('POST', '/sample/clock', { to: `${day}T20:00:00+08:00` })
  const run = (day: DateKey, km: number) =>
    call('POST', '/statistic/train/manual', { date: `${day}T07:00`, activityType: 'RUN', distanceKm: km })
  await wakeOn(sunday)
  await run(sunday, distanceKm)
  const startDate = shiftDateKey(sunday, days)
  await wakeOn(startDate)
  // Somebody who goes on running has no break.
  if (days > 16) await run(shiftDateKey(sunday, 14), 5)
  // A block without any runs leaves no planned distances, so volume and pause still come from the
  // real runs.
  const previousBlockPlan = [{ date: startDate, isRestDay: true, sessions: [] }]
  for (const request of [{ startDate }, { startDate, previousBlockPlan }]) {
    const runner = planRunnerFor(world, sampleId.captain, { ...request, weeklyTrainableDays: 4 })
    // `toEqual` ignores undefined properties, so this hides `lastDay`, and also `raceKm` after a
    // break.
    expect(runner.pause && { ...runner.pause, lastDay: undefined }).toEqual(pause)
    // With a pause, the volume is measured up to the day before it, so the marathon itself mustn't
    // become the longest run. Without one, 0 passes in any case.
    expect(pause ? runner.longestKm : 0).toBeLessThan(42)
  }
})

test('the first week of a new plan has nothing fast if the coach was told of a fever today, unlike after too much wine', async () => {
  async function hasFastRunsAfter(question: string) {
    const service = await startOwnService()
    const { world } = service
    const startDate = shiftDateKey(mondayOf(todayOf(world, sampleId.captain)), 7)
    await clientFor(service, 'captain')('POST', '/sample/clock', { to: `${startDate}T06:00:00+08:00` })
    // The clock has to be set first, because the question is dated with the world's present time.
    createEarlierConversation(world, sampleId.captain, [{ at: world.now().getTime(), question }])
    const raceDate = shiftDateKey(startDate, 83)
    const request = { startDate, raceProject: '10 公里', raceDate, weeklyTrainableDays: 5 }
    const [week] = makePlan(request, planRunnerFor(world, sampleId.captain, request)).plan.weeks
    const segments = week!.days.flatMap((day) => day.sessions).flatMap((session) => session.segments ?? [])
    // Compares text: 'Z3' comes after 'Z2', and a segment without a zone before both.
    return segments.some(({ zone = '' }) => zone > 'Z2')
  }
  expect(await hasFastRunsAfter('我发烧了')).toBe(false)
  expect(await hasFastRunsAfter('昨晚喝多了')).toBe(true)
})
