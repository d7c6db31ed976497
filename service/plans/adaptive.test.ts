/*
 * Plays through whole days of a runner against a service of its own and checks when easier days
 * are offered and what accepting or declining them does to the calendar. A test sets up a Sunday
 * morning with begin(), then changes the knee's status, adds a race or records runs, and moves the
 * clock. The helpers share one world, so the order of calls matters: an offer has to be generated
 * before it can be accepted, and what the plan looked like has to be read before the answer
 * changes it. Results are read back from the schedule, not just from the offer.
 */
import { expect, test } from 'vitest'
import type { PlanVersion } from '../../src/lib/api/generated-plans.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { dayKmText } from '../../src/training/days/day-text.ts'
import { easedDay } from '../../src/training/days/eased-day.ts'
import { runnerCalendar } from '../../src/training/days/runner-calendar.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { addInjuryEvent, changeInjuryStatus, injuriesOf, type Injury } from '../body/injuries.ts'
import { sampleId, todayOf } from '../people.ts'
import type { easierDaysOffer } from './adaptive.ts'

/** A Sunday morning before a long run. The plan takes no account of the injured knee, or of races that tests add. */
async function begin() {
  const service = await startOwnService()
  const { world } = service
  const userId = sampleId.runner
  const call = clientFor(service, 'runner')
  // Six days after the Monday of the current week, so the sample's own date decides which Sunday
  // it is.
  const sunday = shiftDateKey(mondayOf(todayOf(world, userId)), 6)
  // Six in the morning is before 07:30, the time used below for races and recorded runs, so a
  // day's running still lies ahead.
  const clockTo = (day: DateKey) => call('POST', '/sample/clock', { to: `${day}T06:00:00+08:00` })
  await clockTo(sunday)
  const state = async (method = 'GET', path = 'current') =>
    (await call<ReturnType<typeof easierDaysOffer>>(method, `/ai/plan-adaptive/${path}`)).data
  // With one argument, it reads a single day. Sessions of a team are left out.
  const on = async (from: DateKey, to = from) =>
    (await call<ScheduleData>('GET', `/schedule/query?dateFrom=${from}&dateTo=${to}`)).data.soloTrainSets
  const knee = injuriesOf(world, userId)[0]!
  const become = (status: Injury['status']) => changeInjuryStatus(world, knee, status, userId)
  const worsen = () => addInjuryEvent(world, knee, { kind: 'CHECKIN', painScore: 6, trend: 'WORSE' })
  // There is one entry under this path, so a second call with another date moves the race instead
  // of adding one.
  const addRace = (targetRaceDate: DateKey) =>
    call('PUT', '/ai/athlete-profile/races/mine', {
      planRace: true,
      targetRaceName: '城市半马',
      targetRaceDate,
      scheduledTime: '07:30',
      raceCategory: 'ROAD',
      raceType: '半程马拉松',
      distanceKm: 21.0975,
    })
  // The distance is that of the half marathon. The run names no session, so nothing links it to
  // the plan.
  const finish = (day: DateKey) =>
    call('POST', '/statistic/train/manual', { date: `${day}T07:30`, activityType: 'RUN', distanceKm: 21.1 })
  const answer = async (how: 'accept' | 'dismiss') => {
    // Fails if there is no trigger, so a test can only answer when the runner is being told
    // something.
    const { planId } = (await state()).trigger!
    return call<{ changedDates: DateKey[] }>('POST', `/ai/plan-adaptive/${planId}/${how}`)
  }
  // Looks for the code because the same trigger can also carry signals about the knee. No trigger
  // at all counts as false.
  const isAboutRace = async () =>
    (await state()).trigger?.signals.some(({ code }) => code === 'RACE') ?? false
  return { call, isAboutRace, finish, sunday, clockTo, state, on, become, worsen, addRace, answer }
}

type Sample = Awaited<ReturnType<typeof begin>>

/**
 * Easier versions of a session no longer carry this mark, so an empty result after accepting means
 * that no hard or long run is left.
 */
const KEY_RUN = ({ details }: ScheduleData['soloTrainSets'][number]) => details?.planKeySession

test.each(['REDUCED', 'NORMAL'] as const)(
  'if a knee with the status %s gets worse, 微调 cancels the runs of today and tomorrow and makes the next hard and long ones easier',
  async (status) => {
    const { sunday, clockTo, state, on, become, worsen, answer } = await begin()
    become(status)
    worsen()
    const { pending } = await state('POST', 'generate')
    const dates = pending!.days.map(({ date }) => date)
    // Read before the answer, because accepting replaces these sessions. Sunday to Friday is
    // covered here, and the next line looks for a change from Saturday on.
    const hard = (await on(sunday, shiftDateKey(sunday, 5))).filter(KEY_RUN).map(({ date }) => date)
    expect(dates).toEqual(expect.arrayContaining([sunday, ...hard]))
    expect(dates.some((date) => date >= shiftDateKey(sunday, 6))).toBe(true)
    expect(pending!.days[0]).toMatchObject({ date: sunday, restDay: true })
    expect(pending!.coachRationale).toMatch(/^今天、明天休息；/)
    await answer('accept')
    const monday = shiftDateKey(sunday, 1)
    expect(await on(sunday, monday)).toEqual([])
    for (const date of dates.filter((date) => date > monday)) {
      const sessions = await on(date)
      expect(sessions.filter(KEY_RUN)).toEqual([])
      expect(sessions.some(({ details }) => details?.description?.includes('一疼就停'))).toBe(true)
    }
    expect((await state()).trigger).toBeNull()
    worsen()
    // The reason is still told, but there is nothing to accept.
    expect((await state()).trigger).toMatchObject({ eligible: false })
    // The knee still hurts, so there is a new offer the next day, for one more day of rest.
    await clockTo(monday)
    // Monday is already empty, and only days with a session to ease are listed, so the offer
    // starts on Tuesday. A summary without 公里 has no distance left in it.
    expect((await state('POST', 'generate')).pending!.days[0]).toMatchObject({
      date: shiftDateKey(monday, 1),
      afterSummary: expect.not.stringContaining('公里'),
    })
  },
)

test.each([
  ['a session that the runner has written keeps its name and description', { description: '带上钥匙' }],
  ['a session that the runner has only renamed no longer says how to run the harder one', {}],
])('%s when it is made easier', async (_, written) => {
  const { call, sunday, clockTo, state, on, become, answer } = await begin()
  await clockTo(sunday)
  become('REDUCED')
  const [long] = (await on(sunday)).filter(KEY_RUN)
  // The changed name and the missing source make it the runner's own session. In the second case
  // the description is still the plan's, which wouldn't fit the easier run.
  const details = { ...long!.details, source: null, name: '沿河去看外婆', ...written }
  await call('PUT', `/schedule/trainset/${long!.id}`, { ...long, details })
  await state('POST', 'generate')
  expect((await answer('accept')).data.changedDates).toContain(sunday)
  const [eased] = await on(sunday)
  // The written description comes last and so overrides the standard one. Without it, the standard
  // text is expected.
  expect(eased!.details).toMatchObject({
    name: '沿河去看外婆',
    description: '全程能聊天，一疼就停',
    ...written,
  })
  expect(treeDistanceKm(eased!.details!.trainTask)).toBeLessThan(treeDistanceKm(long!.details!.trainTask))
})

// Each case gets the sample as an argument because begin() runs only inside the test.
test.each([
  ['a knee hurts', ({ become }: Sample) => become('REDUCED')],
  ['a knee gets worse', ({ worsen }: Sample) => worsen()],
  ['a race comes up', ({ addRace, sunday }: Sample) => addRace(shiftDateKey(sunday, 8))],
])('if %s, the calendar strikes exactly those sessions that 微调 will replace', async (_, happen) => {
  const sample = await begin()
  const { call, sunday, clockTo, state, on, become, answer } = sample
  become('RECOVERED')
  await happen(sample)
  // Monday to the Sunday after next. The race, eight days after the first Sunday, falls on the
  // eighth of these days.
  const days = datesFrom(shiftDateKey(sunday, 1), 14)
  await clockTo(days[0]!)
  // The coach leaves alone what the runner does beside the plan.
  const trainTask = { targetType: 'DISTANCE', targetValue: { value: 3.5, unit: 'KM' } }
  for (const date of days)
    await call('POST', '/schedule/trainset', { date, details: { name: '陪孩子跑', trainTask } })
  // Builds the calendar from the sessions in the service, so that the preview can be compared with
  // what is really stored before and after accepting.
  const calendar = async () => {
    const source = { trainResults: [], soloTrainSets: await on(days[0]!, days.at(-1)), teamTrainSets: [] }
    return runnerCalendar(source, days[0]!, { id: sampleId.runner, joined: '' })
  }
  const planned = await calendar()
  const offered = (await state('POST', 'generate')).pending!.days
  const eased = offered.map((preview) => easedDay(planned.day(preview.date), preview))
  await answer('accept')

  const changed = await calendar()
  // A replaced session is one whose key was there before and is gone afterwards. Sessions that
  // stay, such as the runs with the child, keep their keys.
  const left = new Set(days.flatMap((date) => changed.day(date).plans).map(({ key }) => key))
  const replaced = days.flatMap((date) => planned.day(date).plans).filter(({ key }) => !left.has(key))
  expect(new Set(eased.flatMap((day) => day.changed))).toEqual(new Set(replaced))
  // The distances promised in the preview must also match the stored days, not only the sessions
  // struck out.
  expect(eased.map(({ after }) => after.km)).toEqual(offered.map(({ date }) => dayKmText(changed.day(date))))
})

test('with 停练, 微调 cancels all sessions of today and tomorrow, and short easy runs follow', async () => {
  const { sunday, state, on, become, answer } = await begin()
  become('STOPPED')
  const { pending } = await state('POST', 'generate')
  expect(pending!.days[0]).toMatchObject({ date: sunday, restDay: true })
  expect(pending!.coachRationale).toMatch(/^今天、明天休息；/)
  await answer('accept')
  expect(await on(sunday, shiftDateKey(sunday, 1))).toEqual([])
  const later = await on(shiftDateKey(sunday, 2), shiftDateKey(sunday, 5))
  const lengths = later.map(({ details }) => treeDistanceKm(details?.trainTask))
  // Also makes sure that there are sessions at all: the maximum of an empty list is -Infinity and
  // would pass the next check.
  expect(lengths[0]).toBeGreaterThan(0)
  expect(Math.max(...lengths)).toBeLessThanOrEqual(12)
})

test('a race that the plan doesn’t know gets easy days before it, and no other session on its day', async () => {
  const { isAboutRace, sunday, clockTo, state, on, become, addRace, answer } = await begin()
  become('RECOVERED')
  const raceDay = shiftDateKey(sunday, 14)
  await addRace(raceDay)
  // The plan has its own session on the day of the race. Otherwise the later check that only the
  // race remains would prove nothing.
  expect((await on(raceDay)).length).toBeGreaterThan(1)
  // Fifteen days ahead is too early, twelve is not: the race counts once its easy days begin
  // within the days that can be predicted.
  await clockTo(shiftDateKey(raceDay, -15))
  expect(await isAboutRace()).toBe(false)

  await clockTo(shiftDateKey(raceDay, -12))
  expect(await isAboutRace()).toBe(true)
  await state('POST', 'generate')
  // An offer that was shown becomes stale if the race is moved.
  await addRace(shiftDateKey(raceDay, -1))
  // Moving the race changes which days would be eased, so they differ from those that were shown,
  // and accepting must change nothing until a new offer is generated.
  expect(await answer('accept')).toMatchObject({ msg: 'plan-day-changes-stale' })
  await addRace(raceDay)
  await state('POST', 'generate')
  expect((await answer('accept')).data.changedDates).toContain(raceDay)
  expect((await on(raceDay)).map(({ details }) => details?.name)).toEqual(['城市半马'])
  expect((await on(shiftDateKey(raceDay, -7), raceDay)).filter(KEY_RUN)).toEqual([])
  const lastRuns = await on(shiftDateKey(raceDay, -2), shiftDateKey(raceDay, -1))
  expect(lastRuns.filter(({ details }) => treeDistanceKm(details?.trainTask) > 5)).toEqual([])
})

test('微调 shortens runs on the day before a race and the days after it, and is still offered if the runner opens the app only after the race', async () => {
  const { isAboutRace, finish, sunday, clockTo, state, on, become, addRace, answer } = await begin()
  become('RECOVERED')
  // A Wednesday, with hard sessions around it
  const raceDay = shiftDateKey(sunday, 3)
  await addRace(raceDay)
  // The 0 stands in for days without sessions, where the maximum would otherwise be -Infinity.
  const longest = async (from: DateKey, to = from) =>
    Math.max(0, ...(await on(from, to)).map(({ details }) => treeDistanceKm(details?.trainTask)))
  await clockTo(shiftDateKey(raceDay, 1))
  // There must be a run of more than 5 km to shorten, or the last check would pass without any
  // change.
  expect(await longest(shiftDateKey(raceDay, 1), shiftDateKey(raceDay, 3))).toBeGreaterThan(5)
  // A race that wasn't run needs no recovery.
  expect(await isAboutRace()).toBe(false)
  await finish(raceDay)
  expect((await state()).trigger).toMatchObject({
    eligible: true,
    summaryLine: '刚比完赛',
  })
  // Back to the day before the race. The offer reaches to the last easy day after it, so accepting
  // once covers both sides.
  await clockTo(shiftDateKey(raceDay, -1))
  await state('POST', 'generate')
  await answer('accept')
  expect(await longest(shiftDateKey(raceDay, -1))).toBeLessThanOrEqual(5)
  expect(await longest(shiftDateKey(raceDay, 1), shiftDateKey(raceDay, 3))).toBeLessThanOrEqual(5)
})

test('a recovery run on the day after a race gets shorter and keeps its pace', async () => {
  const { finish, sunday, clockTo, state, on, become, addRace, answer } = await begin()
  become('RECOVERED')
  // Only a run longer than 5 km can show that it gets shorter. The race is then put on the day
  // before it.
  const [recovery] = (await on(shiftDateKey(sunday, 1), shiftDateKey(sunday, 14))).filter(
    ({ details }) => details?.name === '恢复跑' && treeDistanceKm(details.trainTask) > 5,
  )
  const { date, details } = recovery!
  await addRace(shiftDateKey(date, -1))
  await clockTo(shiftDateKey(date, -1))
  await finish(shiftDateKey(date, -1))
  await clockTo(date)
  await state('POST', 'generate')
  await answer('accept')
  const [eased] = await on(date)
  expect(treeDistanceKm(eased!.details?.trainTask)).toBe(5)
  expect(eased!.details).toMatchObject({ name: '恢复跑', paceRange: details!.paceRange })
})

test.each(['STOPPED', 'NORMAL'] as const)(
  'with the injury status %s, sessions on days when the runner mustn’t run don’t count as missed',
  async (status) => {
    const { sunday, clockTo, state, become, worsen } = await begin()
    become(status)
    worsen()
    // Nothing was run or accepted since Sunday. Two unfinished sessions would be enough for
    // MISSED, but days on which not everything is allowed are skipped.
    await clockTo(shiftDateKey(sunday, 5))
    const { trigger } = await state()
    expect(trigger!.signals.map(({ code }) => code)).toEqual(['INJURY'])
  },
)

test('a long run that was mostly done doesn’t count as missed, even if no run is linked to it', async () => {
  const { sunday, clockTo, state, become, finish } = await begin()
  // Not directly from 减量练 to 已恢复, because easier days would follow.
  become('NORMAL')
  become('RECOVERED')
  await clockTo(shiftDateKey(sunday, 2))
  // The title starts with the number, so 3 节课没练成 gives 3. The signal needs at least two missed
  // sessions, so there have to be three before the run is recorded for it to be found again.
  const missed = async () =>
    parseInt((await state()).trigger!.signals.find(({ code }) => code === 'MISSED')!.title)
  const before = await missed()
  await finish(sunday)
  expect(await missed()).toBe(before - 1)
})

test('a runner who declines easier days before a race isn’t offered them again before it', async () => {
  const { isAboutRace, sunday, clockTo, on, become, addRace, answer } = await begin()
  become('RECOVERED')
  const raceDay = shiftDateKey(sunday, 7)
  await addRace(raceDay)
  const before = await on(sunday, raceDay)
  // Declining needs no generated offer. It holds until the day after the race.
  await answer('dismiss')
  // Five days after the answer, so the usual three quiet days are over and only the answer about
  // this race can keep the offer away.
  await clockTo(shiftDateKey(raceDay, -2))
  expect(await isAboutRace()).toBe(false)
  expect(await on(sunday, raceDay)).toEqual(before)
})

test('somebody who has run what another plan asked for isn’t told that it was more than planned once that plan is deleted', async () => {
  const { call, sunday, clockTo, state, on, become } = await begin()
  become('RECOVERED')
  const [, other] = (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  await call('POST', `/ai/generated-plans/${other!.id}/apply`)
  const codes = async () => (await state()).trigger?.signals.map(({ code }) => code) ?? []
  const isDeletedOn = 5
  // From day 5 on, the week looked back on still contains runs made for the deleted plan. They
  // mustn't be measured against the plan that remains.
  for (let day = 0; day < 10; day++) {
    const date = shiftDateKey(sunday, day)
    await clockTo(date)
    if (day === isDeletedOn) await call('DELETE', `/ai/generated-plans/${other!.id}`)
    expect(await codes()).not.toContain('MORE_THAN_PLANNED')
    // The day's sessions are recorded as one run of exactly their total distance, so the runner
    // never does more than the calendar asks. Days without a distance get no run.
    const distanceKm = sumOf((await on(date)).map(({ details }) => treeDistanceKm(details?.trainTask)))
    if (distanceKm)
      await call('POST', '/statistic/train/manual', {
        date: `${date}T07:30`,
        activityType: 'RUN',
        distanceKm,
      })
  }
})
