import { expect, test } from 'vitest'
import type { GeneratedPlanRecord, PlanProposal, PlanVersion } from '../../src/lib/api/generated-plans.ts'
import { parsePlanSkeleton, type PlanDay, type PlanWeek } from '../../src/lib/api/plan-skeleton.ts'
import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import type { ScheduleData, TrainResultItem, TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { withFewerRepeats } from '../../src/editing/moving/fewer-repeats.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { sessionPace } from '../../src/training/session/display.ts'
import { sessionTotalKm } from '../../src/training/session/texts.ts'
import { isPlannedRace } from '../../src/training/entries/plan-entries.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId, todayOf } from '../people.ts'
import { seededRandom } from '../random.ts'
import { diaryOf } from '../training/diary.ts'
import type { easierDaysOffer } from './adaptive.ts'
import { changeDays, unfinishedTrainSets } from './calendar-days.ts'
import { draftPlan } from './draft.ts'
import { pastedSessions } from './pasted-sessions.ts'

/** The runner follows one plan, and has another version of it. */
async function begin() {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const today = todayOf(service.world, sampleId.runner)
  const versions = async () => (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  const [followed, other] = (await versions()).map(({ id }) => id)
  const weeksOf = async (id = followed!): Promise<PlanWeek[]> => {
    const { data } = await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${id}`)
    return parsePlanSkeleton(data.planResultJson)!.weeks
  }
  const daysOf = async (id?: number): Promise<PlanDay[]> => (await weeksOf(id)).flatMap(({ days }) => days)
  const dayOf = async (date: DateKey) => (await daysOf()).find((day) => day.date === date)!
  const calendar = async (from = today, to = shiftDateKey(today, 200)) =>
    (await call<ScheduleData>('GET', `/schedule/query?dateFrom=${from}&dateTo=${to}`)).data.soloTrainSets
  /** The threshold becomes 5:00 a kilometre. */
  const slowDown = async () => {
    const { data: profile } = await call<AthleteProfile>('GET', '/ai/athlete-profile')
    const lactateThreshold = { ...(profile.lactateThreshold as object), pace: '5:00' }
    await call('PUT', '/ai/athlete-profile', { ...profile, lactateThreshold })
  }
  const hard = (await calendar(shiftDateKey(today, 1))).find(
    ({ details }) => details?.name?.includes(' × ') && details.planKeySession,
  )!
  return {
    world: service.world,
    call,
    today,
    followed: followed!,
    other: other!,
    versions,
    weeksOf,
    daysOf,
    dayOf,
    calendar,
    hard,
    slowDown,
  }
}

/** The runner has run today, and links the run to this session. */
async function finish(call: ReturnType<typeof clientFor>, today: DateKey, { id }: TrainSet) {
  const run = { date: `${today}T07:00`, activityType: 'RUN', distanceKm: 8, durationSeconds: 2400 }
  const { data: entry } = await call<TrainResultItem>('POST', '/statistic/train/manual', run)
  await call('PUT', '/schedule/', { soloTrainSetId: id, trainResultsIds: [entry.trainResult.id] })
}

type AdaptiveState = ReturnType<typeof easierDaysOffer>

const datesOf = (days: readonly { date: DateKey }[]) => [...new Set(days.map(({ date }) => date))].sort()
const trained = ({ isRestDay }: PlanDay) => !isRestDay

test('the plan’s page and the calendar have the same sessions, whichever of them is changed', async () => {
  const { call, followed, dayOf, calendar, hard, daysOf, today } = await begin()
  const coming = (await daysOf()).filter((day) => trained(day) && day.date >= today)
  const planned = (await calendar()).filter(({ details }) => details?.planWeek)
  expect(datesOf(planned)).toEqual(datesOf(coming))

  // An edit of the plan
  const before = await dayOf(hard.date)
  const place = await call<{ index: number }>('GET', `/ai/plan-skeletons/calendar-session/${hard.id}`)
  const change = { date: hard.date, index: place.data.index }
  const segments = before.sessions![change.index]!.segments!.map((one) =>
    one.repeat ? { ...one, repeat: 2 } : one,
  )
  const edit = (more: object) =>
    call('PUT', `/ai/plan-skeletons/${followed}/sessions`, { ...change, ...more })
  expect(await edit({ segments })).toMatchObject({ data: { pendingRefreshed: 1 } })
  const now = async () => (await calendar()).find(({ id }) => id === hard.id)?.details?.name
  expect(await now()).toMatch(/\b2 × /)
  expect((await dayOf(hard.date)).sessions![change.index]).toMatchObject({ userEdited: true })
  expect(await edit({ segments: [{ zone: 'Z2', distanceKm: -1 }] })).toMatchObject({
    msg: 'plan-session-invalid',
  })
  await edit({ restoreCoach: true })
  expect([await now(), await dayOf(hard.date)]).toEqual([hard.details!.name, before])

  // A move in the calendar. Either day can be restored.
  const to = shiftDateKey(hard.date, 1)
  const restore = (date: DateKey) => call('POST', `/ai/plan-skeletons/${followed}/days/${date}/restore`)
  for (const restored of [hard.date, to]) {
    const session = (await calendar()).find(
      ({ date, details }) => date === hard.date && details?.planKeySession,
    )!
    await call('PUT', `/schedule/trainset/${session.id}`, { ...session, date: to })
    expect(await dayOf(to)).toMatchObject({ adjustment: { source: 'CALENDAR' } })
    expect(await restore(restored)).toMatchObject({ code: 200 })
    expect(await restore(restored)).toMatchObject({ msg: 'plan-day-not-adjusted' })
    expect([await dayOf(hard.date), (await dayOf(to)).adjustment]).toEqual([before, undefined])
  }
})

test('a week’s distance is the sum of its runs, in the plan and in the calendar', async () => {
  const { call, today, followed, weeksOf, calendar, hard } = await begin()
  const isRun = ({ activityType }: { activityType?: string | null }) => activityType === 'RUN'
  const checkWeeks = async () => {
    const written = (await calendar()).filter(({ details }) => isRun(details!))
    for (const { days, targetKm } of await weeksOf()) {
      const runs = days.flatMap(({ sessions }) => sessions!).filter(isRun)
      const km = sumOf(runs.map((session) => sessionTotalKm(session)!))
      expect(Math.abs(km - targetKm!)).toBeLessThan(0.06)
      if (days[0]!.date < today) continue
      const own = written.filter(({ date }) => days.some((day) => day.date === date))
      expect(sumOf(own.map(({ details }) => treeDistanceKm(details!.trainTask)))).toBeCloseTo(km)
    }
  }
  await checkWeeks()

  // The runner changes a session in the calendar, and then in the plan.
  const [own] = pastedSessions(`录进课表：\n${hard.date} 6 × 1000 米`, today)
  await call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, details: own!.details })
  await checkWeeks()
  const position = await call<{ index: number; day: PlanDay }>(
    'GET',
    `/ai/plan-skeletons/calendar-session/${hard.id}`,
  )
  const { index, day } = position.data
  const segments = day.sessions![index]!.segments!.map((segment) => ({ ...segment, repeat: 4 }))
  const edit = { date: hard.date, index, segments }
  expect(await call('PUT', `/ai/plan-skeletons/${followed}/sessions`, edit)).toMatchObject({ code: 200 })
  await checkWeeks()
})

test('what the runner wrote about a session stays, and so does 今天不练, if the session changes in the plan or another version is tried', async () => {
  const { call, followed, other, calendar, hard } = await begin()
  const skipped = (await calendar(shiftDateKey(hard.date, 1))).find(
    ({ details }) => details?.name === '有氧跑',
  )!
  const words = { name: '和小李跑江边', description: '带水' }
  const change = (one: TrainSet, details: object) =>
    call('PUT', `/schedule/trainset/${one.id}`, { ...one, details: { ...one.details, ...details } })
  await change(hard, { ...words, source: null })
  await change(skipped, { planSkipped: true })
  const now = async () => {
    const sets = await calendar()
    const on = (day: DateKey) => sets.filter(({ date }) => date === day).map(({ details }) => details)
    return [on(hard.date), on(skipped.date)]
  }
  const expected = [
    expect.arrayContaining([expect.objectContaining(words)]),
    expect.arrayContaining([expect.objectContaining({ planSkipped: true })]),
  ]
  expect(await now()).toEqual(expected)

  for (const { id, date } of [hard, skipped]) {
    const { data } = await call<{ index: number; day: PlanDay }>(
      'GET',
      `/ai/plan-skeletons/calendar-session/${id}`,
    )
    const segments = data.day.sessions![data.index]!.segments!.map((one) => ({ ...one, distanceKm: 1.2 }))
    const edit = { date, index: data.index, segments }
    expect(await call('PUT', `/ai/plan-skeletons/${followed}/sessions`, edit)).toMatchObject({ code: 200 })
  }
  expect(await now()).toEqual(expected)
  for (const id of [other, followed]) await call('POST', `/ai/generated-plans/${id}/apply`)
  expect(await now()).toEqual(expected)
})

test('a name and a note that the runner writes in the calendar don’t change the plan', async () => {
  const { call, followed, dayOf, calendar, hard } = await begin()
  const before = await dayOf(hard.date)
  const details = { ...hard.details, source: null, name: '和小李跑江边', description: '带水' }
  await call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, details })
  expect(await dayOf(hard.date)).toEqual(before)

  // What kind of session it is doesn't change with its name, not even after a change in the plan.
  const [first, ...others] = before.sessions![0]!.segments!
  const segments = [{ ...first!, distanceKm: first!.distanceKm! + 1 }, ...others]
  const edit = { date: hard.date, index: 0, segments }
  expect(await call('PUT', `/ai/plan-skeletons/${followed}/sessions`, edit)).toMatchObject({ code: 200 })
  const { purpose, category } = hard.details!
  expect((await calendar()).find(({ id }) => id === hard.id)?.details).toMatchObject({
    purpose,
    category,
    name: '和小李跑江边',
    description: '带水',
  })
})

test('a proposed session that the runner has renamed keeps its name and note if new paces follow from their threshold', async () => {
  const { call, today, other, slowDown } = await begin()
  await call('POST', `/ai/generated-plans/${other}/propose`)
  const path = '/ai/plan-proposals'
  const to = shiftDateKey(today, 30)
  const first = async () =>
    (await call<PlanProposal[]>('GET', `${path}?dateFrom=${today}&dateTo=${to}&generatedPlanId=${other}`))
      .data[0]!
  const { id, details } = await first()
  const renamed = { ...details, name: '和小李跑江边', description: '带水', source: null }
  await call('PATCH', `${path}/${id}`, renamed)
  await slowDown()
  const { name, description } = renamed
  const now = (await first()).details!
  expect(now).toMatchObject({ name, description })
  expect(now.paceRange).not.toBe(renamed.paceRange)
})

test('6 × 1500 米 turn a recovery run into a session of its own until they are removed, 6 × 100 米 don’t, and the runner’s note stays', async () => {
  const { call, today, followed, dayOf, calendar } = await begin()
  const run = (await calendar(shiftDateKey(today, 1))).find(({ details }) => details?.name === '恢复跑')!
  const { date, id } = run
  const noted = { ...run.details, source: null, description: '带水' }
  await call('PUT', `/schedule/trainset/${id}`, { ...run, details: noted })
  const { data } = await call<{ index: number }>('GET', `/ai/plan-skeletons/calendar-session/${id}`)
  const { index } = data
  const session = async () => (await dayOf(date)).sessions![index]!
  const { segments } = await session()
  const recovery = { mode: 'jog', distanceKm: 0.2 }
  const become = async (...added: number[]) => {
    const reps = added.map((distanceKm) => ({ zone: 'Z4', distanceKm, repeat: 6, recovery }))
    const edit = { date, index, segments: [...segments!, ...reps] }
    await call('PUT', `/ai/plan-skeletons/${followed}/sessions`, edit)
    const { details } = (await calendar()).find((one) => one.id === id)!
    const { zone, purpose } = await session()
    expect(details!.description).toBe('带水')
    return [zone, purpose, details!.name, details!.paceRange === run.details!.paceRange]
  }
  expect(await become(0.1)).toEqual(['Z1', '恢复跑', '恢复跑 + 6 × 100 米', true])
  expect(await become(1.5)).toEqual(['Z4', '临界配速间歇', '6 × 1500 米', false])
  expect(await become()).toEqual(['Z1', '恢复跑', '恢复跑', true])
})

test('one repeat less in the calendar leaves the rest of the session in the plan as it was', async () => {
  const { call, dayOf, hard } = await begin()
  const run = async () => {
    const { sessions } = await dayOf(hard.date)
    const segments = sessions!.find(({ sessionRole }) => sessionRole === 'KEY')!.segments!
    return segments.flatMap(({ distanceKm, repeat }) =>
      distanceKm ? { distanceKm, repeat: repeat ?? 1 } : [],
    )
  }
  const before = await run()
  const { details } = withFewerRepeats(hard.details!)!
  await call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, details })
  const fewer = before.map((one) => ({ ...one, repeat: Math.max(1, one.repeat - 1) }))
  expect(await run()).toEqual(fewer)
})

const runOver = (value: number) => ({
  kind: 'SINGLE',
  targetType: 'DISTANCE',
  targetValue: { targetType: 'DISTANCE', unit: 'KM', value },
})

test.each([
  ['as it was', {}, 1],
  ['with another note', { description: '晚上和小王' }, 2],
  ['over another distance', { trainTask: runOver(5) }, 2],
])(
  'once a plan is deleted, the runner’s own session is back, and isn’t there twice if it was entered again %s',
  async (_, change, count) => {
    const { call, today, other, calendar } = await begin()
    const details = { name: '轻松跑', description: '早上和小李', trainTask: runOver(8) }
    const enter = (more = {}) =>
      call('POST', '/schedule/trainset', { date: shiftDateKey(today, 9), details: { ...details, ...more } })
    const there = async () => (await calendar()).filter((one) => one.details?.name === details.name).length
    await enter()
    await call('POST', `/ai/generated-plans/${other}/apply`)
    expect(await there()).toBe(0)
    await enter(change)
    await call('DELETE', `/ai/generated-plans/${other}`)
    expect(await there()).toBe(count)
  },
)

test('today’s finished session is found in its plan after new paces', async () => {
  const { call, today, hard, slowDown } = await begin()
  await call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, date: today })
  await finish(call, today, hard)
  await slowDown()
  const position = await call('GET', `/ai/plan-skeletons/calendar-session/${hard.id}`)
  expect(position.data).toMatchObject({ date: today })
})

test('the coach’s sentence stays among his reasons if the runner changes the workout, and then writes a note', async () => {
  const { call, calendar, today, hard } = await begin()
  const easy = (await calendar(shiftDateKey(today, 1))).find(({ details }) => details?.name === '有氧跑')!
  for (const run of [easy, hard])
    for (const description of [run.details!.description, '带水']) {
      const details = { ...run.details, source: null, trainTask: runOver(5), description }
      await call('PUT', `/schedule/trainset/${run.id}`, { ...run, details })
      const path = `/ai/plan-skeletons/calendar-session/${run.id}`
      const { index, day } = (await call<{ index: number; day: PlanDay }>('GET', path)).data
      const { coachIntent, task } = day.sessions![index]!
      expect([coachIntent, task?.focus]).toContain(run.details!.description)
      // The sentences on hard sessions are a part of the coach's notes, which describe the workout as he planned it.
      expect(coachIntent === undefined).toBe(run === hard)
    }
})

test('a name that the runner writes for another workout is in the plan, too, and goes with that workout', async () => {
  const { call, calendar, today, followed, dayOf } = await begin()
  const run = (await calendar(shiftDateKey(today, 1))).find(({ details }) => details?.name === '有氧跑')!
  const ride = { activityType: 'RIDE', purpose: null, category: null, planCoach: {}, trainTask: runOver(20) }
  for (const name of ['骑车', '和小李骑车']) {
    await call('PUT', `/schedule/trainset/${run.id}`, { ...run, details: { ...run.details, ...ride, name } })
    expect((await dayOf(run.date)).sessions!.map(({ purpose }) => purpose)).toContain(name)
  }
  await call('POST', `/ai/plan-skeletons/${followed}/days/${run.date}/restore`)
  const names = (await calendar(run.date, run.date)).map(({ details }) => details!.name)
  expect(names).toContain('有氧跑')
  expect(names).not.toContain('和小李骑车')
})

test('the runner’s own session isn’t planned again if it was done while another plan was tried', async () => {
  const { call, today, followed, other, calendar } = await begin()
  const enter = () =>
    call<TrainSet>('POST', '/schedule/trainset', { date: today, details: { name: '晚上和小李跑' } })
  await enter()
  await call('POST', `/ai/generated-plans/${other}/apply`)
  await finish(call, today, (await enter()).data)
  await call('POST', `/ai/generated-plans/${followed}/apply`)
  const names = (await calendar(today, today)).map(({ details }) => details!.name)
  expect(names.filter((name) => name === '晚上和小李跑')).toHaveLength(1)
})

test('a new threshold changes the paces of future sessions, and nothing else', async () => {
  const { calendar, daysOf, weeksOf, today, slowDown } = await begin()
  /** What the coach has written about hard sessions that are over */
  const notesBefore = async () =>
    (await weeksOf()).flatMap(({ days, intensityKeySessions }) => {
      const over = days.flatMap(({ date, sessions }) => (date! < today ? (sessions ?? []) : []))
      return (intensityKeySessions ?? []).filter(({ id }) =>
        over.some(({ designKeyId }) => designKeyId === id),
      )
    })
  const before = { days: await daysOf(), calendar: await calendar(), notes: await notesBefore() }
  await slowDown()
  const now = { days: await daysOf(), calendar: await calendar() }

  const inShort = ({ date, details }: TrainSet) => [date, details?.name, treeDistanceKm(details?.trainTask)]
  expect(now.calendar.map(inShort)).toEqual(before.calendar.map(inShort))
  const easy = now.calendar.filter(({ details }) => details?.name === '有氧跑')
  expect(easy.length).toBeGreaterThan(0)
  for (const { details } of easy) expect(sessionPace(details)?.value).toBe("5'51–6'24")
  const isPast = ({ date }: PlanDay) => date! < today
  expect(now.days.filter(isPast)).toEqual(before.days.filter(isPast))
  expect(await notesBefore()).toEqual(before.notes)
  expect(now.days.filter(({ adjustment }) => adjustment)).toHaveLength(
    before.days.filter(({ adjustment }) => adjustment).length,
  )
})

test('applying another version of the plan replaces all future sessions but the race, and applying the first one again restores them', async () => {
  const { call, today, followed, other, versions, calendar, daysOf, hard } = await begin()
  const free = (await daysOf()).find(({ date, isRestDay }) => isRestDay && date > today)!
  await call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, date: free.date })
  await call('POST', '/schedule/trainset', { date: free.date, details: { name: '陪朋友跑' } })
  const before = await calendar()
  const race = before.find(({ details }) => details?.raceGoalId)!
  const answer = await call<{ createdTrainSets: object[]; skipped: object[] }>(
    'POST',
    `/ai/generated-plans/${other}/apply`,
  )
  const days = (await daysOf(other)).filter(trained)
  expect(answer.data.createdTrainSets).toHaveLength(days.filter(({ date }) => date >= today).length)
  expect(answer.data.skipped).toHaveLength(days.filter(({ date }) => date < today).length)
  const applied = async () => (await versions()).filter(({ applied: isIn }) => isIn).map(({ id }) => id)
  expect(await applied()).toEqual([other, expect.any(Number)])
  expect(await calendar()).toContainEqual(race)

  // Further changes of the calendar don't concern the plan that was replaced.
  await call('POST', '/schedule/trainset', { date: free.date, details: { name: '在手机上写的' } })
  await call('POST', `/ai/generated-plans/${followed}/apply`)
  const namesOf = (sessions: TrainSet[]) =>
    sessions.map(({ date, details }) => `${date} ${details!.name}`).sort()
  expect(namesOf(await calendar())).toEqual(namesOf(before))
  expect(await call('POST', `/ai/generated-plans/${followed}/apply`)).toMatchObject({
    msg: 'generated-plan-not-draft',
  })
  await call('DELETE', `/ai/generated-plans/${other}`)
  expect(namesOf(await calendar())).toEqual(namesOf(before))
})

test.each([
  ['all of today’s sessions are back after an own run in the morning', false, ['晚上和小李跑', '长跑 带水']],
  ['the run that it had replaced isn’t back if its own was done', true, ['晚上和小李跑']],
])('once a plan that was tried is deleted, %s', async (_, isOfTriedPlan, expected) => {
  const { call, today, other, calendar } = await begin()
  const add = async (name: string) =>
    (await call<TrainSet>('POST', '/schedule/trainset', { date: today, details: { name } })).data
  const moveRunToToday = async (words = {}) => {
    const run = (await calendar(shiftDateKey(today, 1))).find(
      (one) => one.details!.planWeek && one.details!.activityType === 'RUN' && !isPlannedRace(one),
    )!
    const moved = { ...run, date: today, details: { ...run.details, ...words } }
    return (await call<TrainSet>('PUT', `/schedule/trainset/${run.id}`, moved)).data
  }
  await add('晚上和小李跑')
  await moveRunToToday({ name: '长跑', description: '带水' })
  if (!isOfTriedPlan) await finish(call, today, await add('晨跑'))
  await call('POST', `/ai/generated-plans/${other}/apply`)
  if (isOfTriedPlan) await finish(call, today, await moveRunToToday())
  await call('DELETE', `/ai/generated-plans/${other}`)
  const words = (await calendar(today, today)).map(({ details }) =>
    [details!.name, details!.description].filter(Boolean).join(' '),
  )
  expect(words.filter((text) => /^(晚上|长跑)/.test(text)).sort()).toEqual(expected)
})

test.each<[string, ('second' | 'third')[]]>([
  ['the last one first', ['third', 'second']],
  ['the one in between first', ['second', 'third']],
])(
  'once two plans that were tried over another are deleted, %s, its sessions and the runner’s own are back, with the paces of today',
  async (_, order) => {
    const { call, today, followed, versions, calendar, daysOf, slowDown } = await begin()
    await call('POST', '/sample/plans', { pace: 0 })
    const own = { date: shiftDateKey(today, 9), details: { name: '陪朋友跑' } }
    await call('POST', '/schedule/trainset', own)
    const inShort = (sessions: readonly TrainSet[]) =>
      sessions.map(({ date, details }) => `${date} ${details!.name}`).sort()
    const before = { calendar: inShort(await calendar()), days: await daysOf() }

    const make = async (startDate: DateKey) => {
      const { length } = await versions()
      const wanted = { startDate, goal: 'BASE', goalWeeks: 4, weeklyTrainableDays: 3 }
      await call('POST', '/ai/plan-skeletons/jobs', wanted)
      await expect.poll(async () => (await versions()).length).toBe(length + 1)
      const { id } = (await versions())[0]!
      const answer = (path: string) => call('POST', `/ai/generated-plans/${id}/${path}`, {})
      // The first week is tried beside the other plan before the new one takes its place.
      await answer('propose')
      await answer(`confirm?dateTo=${shiftDateKey(startDate, 6)}`)
      await answer('apply')
      return id
    }
    const monday = shiftDateKey(mondayOf(today), 7)
    const second = await make(monday)
    const later = shiftDateKey(monday, 14)
    const ids = { second, third: await make(later) }
    const replaced = (await daysOf(second)).filter(({ date }) => date! >= later)
    expect(replaced.filter(trained)).toEqual([])
    await slowDown()

    const [one, other] = order
    await call('DELETE', `/ai/generated-plans/${ids[one!]}`)
    // The other one still has its weeks for itself, with their days of rest.
    const remaining = await daysOf(ids[other!])
    const its = (await calendar(remaining[0]!.date!, remaining.at(-1)!.date!)).filter(
      ({ details }) => !details?.raceGoalId,
    )
    expect(datesOf(its)).toEqual(datesOf(remaining.filter(trained) as { date: DateKey }[]))

    await call('DELETE', `/ai/generated-plans/${ids[other!]}`)
    const now = await calendar()
    expect(inShort(now)).toEqual(before.calendar)
    for (const { details } of now.filter((each) => each.details?.name === '有氧跑'))
      expect(sessionPace(details)?.value).toBe("5'51–6'24")
    const planned = ({ date, isRestDay, adjustment }: PlanDay) => [date, isRestDay, adjustment?.source]
    expect((await daysOf(followed)).map(planned)).toEqual(before.days.map(planned))
  },
)

test('the runner’s own race belongs to one plan at a time, stays in place if its day is restored, and is as before once the plan is deleted', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'veteran')
  const today = todayOf(service.world, sampleId.veteran)
  const calendar = async (from = today) =>
    (await call<ScheduleData>('GET', `/schedule/query?dateFrom=${from}&dateTo=${shiftDateKey(today, 200)}`))
      .data.soloTrainSets
  const raceDate = shiftDateKey(mondayOf(today), 7 * 7 + 6)
  const enter = (targetRaceDate: DateKey) => {
    const race = { planRace: true, targetRaceName: '西湖半马', targetRaceDate, distanceKm: 21.0975 }
    return call('PUT', '/ai/athlete-profile/races/mine', race)
  }
  await enter(raceDate)
  const [race] = await calendar()

  await call('POST', '/sample/plans', { pace: 0 })
  const versions = async () => (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  const request = { startDate: today, raceDate, raceProject: '半程马拉松', weeklyTrainableDays: 7 }
  for (const [count, targetPaceSecPerKm] of [250, 240].entries()) {
    await call('POST', '/ai/plan-skeletons/jobs', { ...request, targetPaceSecPerKm })
    await expect.poll(async () => (await versions()).length).toBe(count + 1)
  }
  const [second, first] = (await versions()).map(({ id }) => id)
  const apply = (id: number) => call('POST', `/ai/generated-plans/${id}/apply`)
  const applied = async () => (await versions()).flatMap(({ id, applied: isIn }) => (isIn ? id : []))
  const raceNow = async () =>
    (await calendar(raceDate)).map(({ id, date, details }) => [id, date, details!.name])

  // Today's session is done before the other plan takes the first one's place.
  await apply(first!)
  const done = (await calendar()).find(({ date }) => date === today)
  await finish(call, today, done!)
  const before = await calendar()
  const paceOfRace = async () => (await calendar(raceDate))[0]!.details!.paceRange
  const firstPace = await paceOfRace()
  await apply(second!)
  expect([await applied(), await paceOfRace()]).toEqual([[second], expect.not.stringContaining(firstPace!)])
  expect(await apply(first!)).toMatchObject({ code: 200 })
  expect([await applied(), await paceOfRace()]).toEqual([[first], firstPace])
  const inShort = ({ date, details }: TrainSet) => `${date} ${details!.name}`
  expect((await calendar()).map(inShort).sort()).toEqual(before.map(inShort).sort())

  // A session is moved to the day of the race, which is then restored.
  const restore = (date: DateKey) => call('POST', `/ai/plan-skeletons/${first}/days/${date}/restore`)
  const dayBefore = shiftDateKey(raceDate, -1)
  const moved = (await calendar()).find(({ date }) => date === dayBefore)!
  await call('PUT', `/schedule/trainset/${moved.id}`, { ...moved, date: raceDate })
  expect(await raceNow()).toHaveLength(2)
  expect(await restore(raceDate)).toMatchObject({ code: 200 })
  // The session that was moved to the race's day is back on its own.
  expect(await restore(dayBefore)).toMatchObject({ msg: 'plan-day-not-adjusted' })
  expect(await raceNow()).toEqual([[race!.id, raceDate, '西湖半马']])

  // Once the race is postponed, its old day can't be restored.
  const later = shiftDateKey(raceDate, 14)
  await enter(later)
  await call('PUT', `/schedule/trainset/${moved.id}`, {}) // Any request for the calendar updates the plan.
  expect(await restore(raceDate)).toMatchObject({ msg: 'plan-day-not-restorable' })
  expect(await raceNow()).toEqual([[race!.id, later, '西湖半马']])

  for (const id of [second, first]) await call('DELETE', `/ai/generated-plans/${id}`)
  expect(await calendar(shiftDateKey(today, 1))).toEqual([{ ...race, date: later }])
})

test('the coach’s new week replaces all that the plan has on its days but the race, until the runner undoes it or restores the plan’s days', async () => {
  const service = await startOwnService()
  const { world } = service
  const call = clientFor(service, 'runner')
  const userId = sampleId.runner
  const monday = shiftDateKey(mondayOf(todayOf(world, userId)), 7)
  const [tuesday, sunday] = [1, 6].map((days) => shiftDateKey(monday, days)) as [DateKey, DateKey]
  const week = async () =>
    (
      await call<ScheduleData>('GET', `/schedule/query?dateFrom=${monday}&dateTo=${sunday}`)
    ).data.soloTrainSets.map(({ date, details }) => `${date} ${details!.name}`)
  const race = { planRace: true, targetRaceName: '城市十公里', targetRaceDate: sunday, distanceKm: 10 }
  await call('PUT', '/ai/athlete-profile/races/mine', race)
  const before = await week()
  expect(datesOf(before.map((text) => ({ date: text.slice(0, 10) })))).toEqual(
    expect.arrayContaining([monday, tuesday, sunday]),
  )

  // The first day and the last one, on which the race is, have no session in the new week.
  const sessions = [1, 3].map((days) => ({ date: shiftDateKey(monday, days), details: { name: '新课' } }))
  const onRaceDay = { date: sunday, details: { name: '长距离' } }
  const dates = datesFrom(monday)
  const id = draftPlan(world, { userId, dates, sessions: [...sessions, onRaceDay], isWritten: false })
  const answer = (method: string, path = '') =>
    call<GeneratedPlanRecord>(method, `/ai/generated-plans/${id}${path}`)
  const fresh = [...sessions.map(({ date }) => `${date} 新课`), `${sunday} 城市十公里`]
  await answer('POST', '/apply')
  expect((await week()).sort()).toEqual(fresh)

  // Nothing changes if another plan is tried and deleted.
  const [, other] = (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  await call('POST', `/ai/generated-plans/${other!.id}/apply`)
  await call('DELETE', `/ai/generated-plans/${other!.id}`)
  expect((await week()).sort()).toEqual(fresh)

  const { data: added } = await call<TrainSet>('POST', '/schedule/trainset', {
    date: monday,
    details: { name: '自己加的' },
  })
  expect((await answer('GET')).data.canUndo).toBe(true)
  await answer('POST', '/undo')
  const own = `${monday} 自己加的`
  expect((await week()).filter((text) => text !== own)).toEqual(before)
  expect(await week()).toContain(own)

  await call('DELETE', `/schedule/trainset/${added.id}`)
  await answer('POST', '/apply')
  const [plan] = (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  for (const date of dates) await call('POST', `/ai/plan-skeletons/${plan!.id}/days/${date}/restore`)
  expect((await week()).sort()).toEqual(before.sort())
  expect((await answer('GET')).data.status).toBe('DRAFT')
})

test('proposed days are only added to the calendar once the runner confirms them, which can be undone', async () => {
  const { call, today, other, calendar } = await begin()
  const races = async () => (await calendar()).filter(isPlannedRace)
  const [race] = await races()
  const before = (await calendar()).length
  const waiting = async () =>
    (
      await call<PlanProposal[]>(
        'GET',
        `/ai/plan-proposals?dateFrom=${today}&dateTo=${shiftDateKey(today, 366)}&generatedPlanId=${other}`,
      )
    ).data
  const { data } = await call<{ written: number }>('POST', `/ai/generated-plans/${other}/propose`)
  const proposals = await waiting()
  expect(datesOf(proposals)).toHaveLength(data.written)
  expect(await calendar()).toHaveLength(before)

  const [first, refused] = proposals
  await call('DELETE', `/ai/plan-proposals/${refused!.id}`)
  expect(await call('POST', `/ai/plan-proposals/${first!.id}/confirm`)).toMatchObject({ code: 200 })
  expect(await call('POST', `/ai/plan-proposals/${first!.id}/confirm`)).toMatchObject({
    msg: 'plan-proposal-not-found',
  })
  const to = shiftDateKey(today, 7)
  const week = (await waiting()).filter(({ date }) => date <= to)
  const range = `dateFrom=${today}&dateTo=${to}`
  const confirm = async (query = '') =>
    (
      await call<{ confirmed: number; trainSetIds: number[] }>(
        'POST',
        `/ai/generated-plans/${other}/confirm?${query}`,
        {},
      )
    ).data
  const { confirmed, trainSetIds } = await confirm(range)
  expect(confirmed).toBe(week.length)
  expect(await calendar()).toHaveLength(before + 1 + week.length)

  // Undoing the last confirmation turns only its sessions back into proposals; what was added to the calendar since
  // stays.
  const rest = await waiting()
  const late = await confirm()
  expect(await waiting()).toEqual([])
  expect(await races()).toEqual([expect.objectContaining({ id: race!.id, date: race!.date })])
  const written = { date: rest[0]!.date, details: { name: '在手机上写的' } }
  await call('POST', '/schedule/trainset', written)
  const undo = (ids?: number[]) =>
    call('POST', `/ai/generated-plans/${other}/undo`, ids && { trainSetIds: ids })
  expect(await undo(late.trainSetIds)).toMatchObject({ code: 200 })
  expect(await waiting()).toEqual(rest)
  expect(await races()).toEqual([race])
  expect(await calendar()).toHaveLength(before + 2 + week.length)

  // A confirmation can't be undone once one of its sessions has changed.
  const changed = (await calendar()).find(({ id }) => id === trainSetIds[0])!
  await call('PUT', `/schedule/trainset/${changed.id}`, { ...changed, details: { name: '慢一点' } })
  for (const refusal of [await undo(trainSetIds), await undo()])
    expect(refusal).toMatchObject({ msg: 'generated-plan-changed-since' })
  expect(await calendar()).toHaveLength(before + 2 + week.length)

  await call('DELETE', `/ai/generated-plans/${other}/proposals`)
  expect(await waiting()).toEqual([])
})

test('while a plan is confirmed bit by bit, a session that was changed or deleted in the calendar neither adds others nor waits again', async () => {
  const { call, other, calendar, daysOf } = await begin()
  const answer = (path: string) =>
    call<{ trainSetIds: number[] }>('POST', `/ai/generated-plans/${other}/${path}`, {})
  const waiting = async () =>
    (await call<PlanProposal[]>('GET', `/ai/plan-proposals?generatedPlanId=${other}`)).data
  await answer('propose')
  const all = await waiting()
  const run = all.find(({ id, date }) => all.some((one) => one.date === date && one.id > id))!
  const { date } = run
  const waitingThen = async () => (await waiting()).filter((one) => one.date === date).length
  const inPlan = async () => (await daysOf(other)).find((day) => day.date === date)!.sessions!.length
  const { data } = await call<{ trainSetIds: number[] }>('POST', `/ai/plan-proposals/${run.id}/confirm`)
  const confirmed = async () => (await calendar(date, date)).find(({ id }) => data.trainSetIds.includes(id))!
  const sessionsThen = (await calendar(date, date)).length

  const session = await confirmed()
  const details = { ...session.details, trainTask: runOver(3) }
  await call('PUT', `/schedule/trainset/${session.id}`, { ...session, details })
  await call('POST', `/ai/plan-skeletons/${other}/days/${date}/restore`)
  expect([await waitingThen(), (await calendar(date, date)).length]).toEqual([1, sessionsThen])

  await call('DELETE', `/ai/generated-plans/${other}/proposals`)
  await answer('propose')
  const [restored] = (await calendar(date, date)).filter(({ id }) => id > session.id)
  await call('DELETE', `/schedule/trainset/${restored!.id}`)
  expect([await waitingThen(), await inPlan()]).toEqual([1, 2])
  await answer('confirm')
  expect([await waitingThen(), await inPlan()]).toEqual([0, 1])
})

type Begun = Awaited<ReturnType<typeof begin>>

async function acceptEasierDays({ call, followed, dayOf, hard }: Begun) {
  await call('POST', '/ai/plan-adaptive/generate')
  await call('POST', `/ai/plan-adaptive/${followed}/accept`)
  expect(await dayOf(hard.date)).toMatchObject({ adjustment: { source: 'ADAPTIVE' } })
}

test.each<[string, (begun: Begun) => Promise<unknown>]>([
  ['was made easier', acceptEasierDays],
  [
    'was moved',
    ({ call, hard }) =>
      call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, date: shiftDateKey(hard.date, 1) }),
  ],
  ['was deleted', ({ call, hard }) => call('DELETE', `/schedule/trainset/${hard.id}`)],
])('a session that %s has the runner’s name again once its day is restored', async (_, change) => {
  const begun = await begin()
  const { call, followed, calendar, dayOf, hard } = begun
  const before = await dayOf(hard.date)
  const own = { ...hard, details: { ...hard.details, name: '和小李跑江边' } }
  await call('PUT', `/schedule/trainset/${hard.id}`, own)
  await change({ ...begun, hard: own })
  const there = async () =>
    (await calendar()).filter(({ date }) => date === hard.date).map(({ details }) => details)
  const restore = () => call('POST', `/ai/plan-skeletons/${followed}/days/${hard.date}/restore`)
  expect(await there()).not.toContainEqual(own.details)
  await restore()
  expect([await there(), await dayOf(hard.date)]).toEqual([expect.arrayContaining([own.details]), before])
})

test('restoring a day brings back what the runner wrote and 今天不练, with today’s paces', async () => {
  const begun = await begin()
  const { call, followed, calendar, dayOf, hard, slowDown } = begun
  const restore = () => call('POST', `/ai/plan-skeletons/${followed}/days/${hard.date}/restore`)
  const now = async () =>
    (await calendar()).find(({ date, details }) => date === hard.date && details?.planKeySession)!
  const own = { name: '和小李跑江边', description: '带水', planSkipped: true }
  const put = (session: TrainSet, details: object) =>
    call('PUT', `/schedule/trainset/${session.id}`, {
      ...session,
      details: { ...session.details, ...details },
    })
  await put(hard, own)
  await restore()
  expect((await now()).details).toEqual({ ...hard.details, ...own })

  await put(await now(), { planSkipped: false })
  await acceptEasierDays(begun)
  await slowDown()
  await restore()
  const { details } = await now()
  expect(details).toMatchObject({ ...own, planSkipped: false })
  // The threshold is 5:00 now, so neither steps nor notes have a faster pace.
  expect(JSON.stringify(details)).not.toMatch(/4'\d\d|"from":2/)
  expect((await dayOf(hard.date)).adjustment).toBeUndefined()
})

test('a plan that is confirmed three days late counts as applied, and its past days stay as planned', async () => {
  const { call, today, other, versions, daysOf } = await begin()
  const before = await daysOf(other)
  await call('POST', `/ai/generated-plans/${other}/propose`)
  await call('POST', '/sample/clock', { days: 3 })
  await call('POST', `/ai/generated-plans/${other}/confirm`, {})
  expect((await versions()).find(({ id }) => id === other)).toMatchObject({ applied: true })
  // Any change of the calendar updates the plan.
  const written = { date: shiftDateKey(today, 4), details: { name: '在手机上写的' } }
  await call('POST', '/schedule/trainset', written)
  expect(await daysOf(other)).toEqual(before)
})

test('a race that is added before anybody has opened the plan doesn’t count as a change of the plan', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const date = shiftDateKey(todayOf(service.world, sampleId.runner), 9)
  await call('PUT', '/ai/athlete-profile/races/mine', {
    planRace: true,
    targetRaceName: '城市半马',
    targetRaceDate: date,
    distanceKm: 21.0975,
  })
  const [plan] = (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  const { data } = await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${plan!.id}`)
  const days = parsePlanSkeleton(data.planResultJson)!.weeks.flatMap((week) => week.days)
  expect(days.find((day) => day.date === date)!.adjustment).toBeUndefined()
})

test('with an injured knee, the runner is offered easier days in place of hard ones, and can accept them', async () => {
  const { call, followed, dayOf, calendar, hard } = await begin()
  const state = async (method: string, path: string) =>
    (await call<AdaptiveState>(method, `/ai/plan-adaptive/${path}`)).data
  expect(await state('GET', 'current')).toMatchObject({
    trigger: {
      eligible: true,
      planId: followed,
      signals: expect.arrayContaining([expect.objectContaining({ code: 'INJURY' })]),
    },
  })
  const { pending } = await state('POST', 'generate')
  expect(pending!.days.map(({ date }) => date)).toContain(hard.date)
  const halvesOf = async () => (await calendar()).map(({ date, details }) => `${date} ${details!.slot}`)
  const halves = await halvesOf()
  const { data } = await call<{ changedDates: DateKey[] }>('POST', `/ai/plan-adaptive/${followed}/accept`)
  expect(data.changedDates).toEqual(pending!.days.map(({ date }) => date))
  expect(await dayOf(hard.date)).toMatchObject({ adjustment: { source: 'ADAPTIVE' } })
  const now = (await calendar()).filter(({ date }) => data.changedDates.includes(date))
  expect(now.filter(({ details }) => details?.planKeySession)).toEqual([])
  // No session has moved from the morning to the evening.
  expect(halves).toEqual(expect.arrayContaining(await halvesOf()))
  expect(await state('GET', 'current')).toMatchObject({ trigger: null, pending: null })
})

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'whatever runner and coach do with several plans, no session is there twice, and the first plan can be restored with all that the runner wrote (seed %d)',
  async (seed) => {
    const { world, call, today, followed, versions, daysOf, calendar } = await begin()
    const { pick, whole, chance } = seededRandom(seed)
    const userId = sampleId.runner
    const dates = datesFrom(shiftDateKey(today, 1), 14)
    const plan = (id: number, path: string, body?: object) =>
      call<{ trainSetIds?: number[] } | null>('POST', `/ai/generated-plans/${id}/${path}`, body)
    /** Without the plan for last year's race */
    const others = async () => (await versions()).filter(({ id }) => id >= followed - 1 && id !== followed)
    await call('POST', '/sample/plans', { pace: 0 })

    /** What the runner has last written about each session, by the session's first name */
    const words = new Map<string, Record<string, unknown>>()
    const firstNameOf = ({ details }: Pick<TrainSet, 'details'>) =>
      [...words.keys()].find((name) => words.get(name)!.name === details?.name)
    const named = async () => (await calendar()).filter(firstNameOf)
    /** Sends the change as the form does, also for a session that waits for confirmation. */
    const write = async (session: TrainSet | PlanProposal, more: object) => {
      const details = { ...session.details, ...more, source: null }
      if ('planSession' in session) await call('PATCH', `/ai/plan-proposals/${session.id}`, details)
      else await call('PUT', `/schedule/trainset/${session.id}`, { ...session, details })
    }
    const inShort = (session: TrainSet) => {
      const { date, details } = session
      return [date, firstNameOf(session), treeDistanceKm(details?.trainTask).toFixed(2)].join(' ')
    }
    for (const [at, session] of (await calendar(dates[0], dates.at(-1))).entries()) {
      const name = `课${String.fromCodePoint(0x4e00 + at)}`
      words.set(name, { name, description: session.details!.description })
      await write(session, { name })
    }
    const before = (await named()).map(inShort).sort()

    let lastWritten = 0x5000
    const writeAbout = async (own: TrainSetDetails, workout = {}) => {
      const { data: waiting } = await call<PlanProposal[]>('GET', '/ai/plan-proposals')
      const all = [...(await named()), ...waiting.filter(firstNameOf)]
      // Only a note that is there can be deleted.
      const session = pick(own.description === null ? all.filter(({ details }) => details!.description) : all)
      if (!session) return
      Object.assign(words.get(firstNameOf(session)!)!, own)
      await write(session, { ...own, ...workout })
    }
    const steps: Record<string, () => Promise<unknown>> = {
      async writeWords() {
        const text = String.fromCodePoint(lastWritten++)
        await writeAbout(pick([{ name: `和${text}` }, { description: `带${text}` }, { planSkipped: true }]))
      },
      async deleteNote() {
        await writeAbout({ description: null })
      },
      async shortenWithNote() {
        const description = `带${String.fromCodePoint(lastWritten++)}`
        await writeAbout({ description }, { trainTask: runOver(whole(1, 9)) })
      },
      async move() {
        const session = pick(await named())
        if (session) await call('PUT', `/schedule/trainset/${session.id}`, { ...session, date: pick(dates) })
      },
      async removeSession() {
        const session = pick(await named())
        if (session) await call('DELETE', `/schedule/trainset/${session.id}`)
      },
      async moveByCoach() {
        const [from, to] = [pick(dates), pick(dates)]
        const on = (day: DateKey) =>
          unfinishedTrainSets(diaryOf(world, userId), day).flatMap(({ details }) => details ?? [])
        const [first, ...rest] = on(from)
        if (!first || from === to) return
        const days = [
          { date: from, after: rest },
          { date: to, after: [...on(to), first] },
        ]
        changeDays(world, userId, days, { source: 'CHAT' })
      },
      async editSegments() {
        const id = pick([followed, ...(await others()).map((one) => one.id)])
        const day = pick((await daysOf(id)).filter((one) => dates.includes(one.date!) && !one.adjustment))
        const index = day?.sessions!.findIndex(({ activityType }) => activityType === 'RUN') ?? -1
        if (index < 0) return
        const segments = day!.sessions![index]!.segments!.map((one) => ({ ...one, distanceKm: whole(1, 9) }))
        const edit = { date: day!.date, index, ...(chance(0.3) ? { restoreCoach: true } : { segments }) }
        await call('PUT', `/ai/plan-skeletons/${id}/sessions`, edit)
      },
      async ease() {
        await call('POST', '/ai/plan-adaptive/generate')
        await call('POST', `/ai/plan-adaptive/${followed}/accept`)
      },
      async restore() {
        await restoreDay(pick(dates))
      },
      async changePaces() {
        const { data: profile } = await call<AthleteProfile>('GET', '/ai/athlete-profile')
        const lactateThreshold = { ...(profile.lactateThreshold as object), pace: `4:${whole(10, 59)}` }
        await call('PUT', '/ai/athlete-profile', { ...profile, lactateThreshold })
      },
      async changeRace() {
        const race = { planRace: chance(0.7), targetRaceName: '城市十公里', distanceKm: 10 }
        await call('PUT', '/ai/athlete-profile/races/mine', { ...race, targetRaceDate: pick(dates) })
      },
      async makePlan() {
        const { length } = await versions()
        const startDate = pick([today, shiftDateKey(mondayOf(today), 7)])
        const wanted = { startDate, goal: 'BASE', goalWeeks: pick([4, 12]), weeklyTrainableDays: 4 }
        expect(await call('POST', '/ai/plan-skeletons/jobs', wanted)).toMatchObject({ code: 200 })
        await expect.poll(async () => (await versions()).length).toBe(length + 1)
        await plan((await versions())[0]!.id, 'apply')
      },
      async apply() {
        await plan(pick(await versions()).id, 'apply')
      },
      async putBeside() {
        const id = pick([followed, ...(await others()).map((one) => one.id)])
        await plan(id, 'propose')
        const date = pick(dates)
        const { data } = await plan(id, `confirm${pick(['', `?dateFrom=${date}&dateTo=${date}`])}`, {})
        if (chance(0.3)) await plan(id, 'undo', { trainSetIds: data?.trainSetIds })
      },
      async remove() {
        const other = pick(await others())
        if (other) await call('DELETE', `/ai/generated-plans/${other.id}`)
      },
    }
    const restoreDay = (date: DateKey) => call('POST', `/ai/plan-skeletons/${followed}/days/${date}/restore`)
    const taken: string[] = []
    const checkNames = async () => {
      const names = (await named()).map(firstNameOf)
      expect({ taken, names }).toEqual({ taken, names: [...new Set(names)] })
    }
    for (let left = 14; left; left--) {
      const step = pick(Object.keys(steps))
      taken.push(step)
      await steps[step]!()
      await checkNames()
    }

    for (const { id } of await others()) await call('DELETE', `/ai/generated-plans/${id}`)
    await plan(followed, 'confirm', {})
    await checkNames()
    await plan(followed, 'apply')
    for (const date of dates) await restoreDay(date)
    const now = await named()
    expect({ taken, sessions: now.map(inShort).sort() }).toEqual({ taken, sessions: before })
    for (const session of now) expect(session.details).toMatchObject(words.get(firstNameOf(session)!)!)
  },
)
