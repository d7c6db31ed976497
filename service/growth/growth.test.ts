/*
 * Checks growth through the service's own requests, so that records, points and notices are tested
 * together. Every test starts its own service, which keeps the check-ins, runs and targets it
 * writes away from the others. Dates are taken from the service's world rather than from the test
 * machine's clock, because the service decides by that date which week and day a record belongs
 * to.
 */
import { expect, test } from 'vitest'
import type { GrowthProgress, GrowthSnapshot, WeeklyGrowthReport } from '../../src/lib/api/growth.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { normalizeSportType } from '../../src/training/workout/sport.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId, todayOf } from '../people.ts'

test('progress and weekly report count the same activities as the calendar, and the report’s points add up', async () => {
  const service = await startOwnService()
  const runner = clientFor(service, 'runner')
  const today = todayOf(service.world, sampleId.runner)
  const from = mondayOf(today)
  // Monday plus 6 is Sunday, so the query covers the same seven days as the progress and the
  // report.
  const query = `dateFrom=${from}&dateTo=${shiftDateKey(from, 6)}&userId=${sampleId.runner}`
  const { trainResults } = (await runner<ScheduleData>('GET', `/schedule/query?${query}`)).data
  const { data: progress } = await runner<GrowthProgress>('GET', '/growth/tasks')
  const { data: report } = await runner<WeeklyGrowthReport>('GET', '/growth/weekly-report')

  // Only runs add kilometres, but activities of any sport count for the number of activities and
  // the active days below.
  const km = trainResults
    .filter(({ trainResult }) => normalizeSportType(trainResult.activityType) === 'RUN')
    .reduce((sum, { summary }) => sum + (summary?.distance ?? 0), 0)
  expect(progress.weekRunningKm).toBeCloseTo(km)
  expect(report.runningKm).toBeCloseTo(km)
  expect(report.activityCount).toBe(trainResults.length)
  // Two activities on one date make one active day, hence the set of dates without their times.
  expect(progress.weekActiveDays).toBe(
    new Set(trainResults.map(({ trainResult }) => trainResult.date.slice(0, 10))).size,
  )
  expect(report.breakdown?.reduce((sum, { points = 0 }) => sum + points, 0)).toBe(report.points)
})

test('a runner gets points for one check-in a day and for reaching the weekly target, and nobody else gets them', async () => {
  const service = await startOwnService()
  const [newcomer, runner] = [clientFor(service, 'newcomer'), clientFor(service, 'runner')]
  const levels = async (call = newcomer) => (await call<GrowthSnapshot>('GET', '/growth/me')).data
  const others = await levels(runner)
  expect(await levels()).toMatchObject({ level: 1, spiritPower: 0, expToday: 0, comeback: null })

  const checkin = { overall: 'GOOD', note: null, injuries: [] }
  await newcomer('POST', '/status/checkins', checkin)
  // The second check-in must add nothing: the points stay at 3 because a day counts at most one
  // check-in.
  await newcomer('POST', '/status/checkins', checkin)
  expect(await levels()).toMatchObject({ level: 1, spiritPower: 3, expToday: 3 })
  expect(await levels(runner)).toMatchObject({ spiritPower: others.spiritPower })

  // With a target of one day a week, a single run reaches it.
  const today = todayOf(service.world, sampleId.newcomer)
  const run = { date: `${today}T00:00`, activityType: 'RUN', distanceKm: 8 }
  await newcomer('POST', '/statistic/train/manual', run)
  // A rejected target must not be stored. It is tried before the valid one, while the run already
  // exists.
  expect(await newcomer('PUT', '/growth/rhythm-target?targetDays=0')).toMatchObject({ code: 400 })
  // The target is changed after the run, which shows that the award is worked out from the records
  // when they are read and not when a run is saved.
  const { data } = await newcomer<GrowthProgress>('PUT', '/growth/rhythm-target?targetDays=1')
  expect(data).toMatchObject({ weekRhythmAwarded: true, weekActiveDays: 1, weekRunningKm: 8, level: 4 })
})

test('a runner who trains again after a break gets a notice until they have read it', async () => {
  const service = await startOwnService()
  const luoyi = clientFor(service, 'luoyi')
  const comeback = async () => (await luoyi<GrowthSnapshot>('GET', '/growth/me')).data.comeback
  expect(await comeback()).toBeNull()
  const today = todayOf(service.world, sampleId.luoyi)
  const run = { date: `${today}T00:00`, activityType: 'RUN', distanceKm: 5 }
  await luoyi('POST', '/statistic/train/manual', run)
  // This stage needs at least 7 days off. The exact number comes from the sample records, so any
  // number is accepted.
  expect(await comeback()).toMatchObject({ stage: 'breakthrough', daysOff: expect.any(Number) })
  await luoyi('POST', '/growth/comeback-seen')
  expect(await comeback()).toBeNull()
})
