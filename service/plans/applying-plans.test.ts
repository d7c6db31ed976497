/*
 * Tests what happens to the calendar and the plan's page when plans are applied, edited, swapped,
 * undone and deleted. Each test sets up its own runner, through `followPlan` or a service of its
 * own, and then acts through API requests as a client would. Most of them take a snapshot first,
 * make their changes, and compare the state afterwards with that snapshot. Sessions are often
 * compared by date and name only, because ids and paces may differ once a plan has been put back.
 * The order of the requests is part of each case, as later steps build on what earlier ones left
 * in the calendar.
 */
import { expect, test } from 'vitest'
import type { GeneratedPlanRecord, PlanVersion } from '../../src/lib/api/generated-plans.ts'
import { parsePlanSkeleton, type PlanDay } from '../../src/lib/api/plan-skeleton.ts'
import type { ScheduleData, TrainSet } from '../../src/lib/api/records.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { withFewerRepeats } from '../../src/editing/moving/fewer-repeats.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { sessionPace } from '../../src/training/session/display.ts'
import { sessionTotalKm } from '../../src/training/session/texts.ts'
import { isPlannedRace } from '../../src/training/entries/plan-entries.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { datesOf, finishSession, followPlan, runOver, trained } from '../../tests/support/followed-plan.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId, todayOf } from '../people.ts'
import type { easierDaysOffer } from './adaptive.ts'
import { draftPlan } from './draft.ts'
import { pastedSessions } from './pasted-sessions.ts'

type AdaptiveState = ReturnType<typeof easierDaysOffer>

test('the plan’s page and the calendar have the same sessions, whichever of them is changed', async () => {
  const { call, followed, dayOf, calendar, hard, daysOf, today } = await followPlan()
  // The calendar side is narrowed to sessions with a `planWeek`, so the runner's own entries don't
  // disturb the comparison of dates.
  const coming = (await daysOf()).filter((day) => trained(day) && day.date >= today)
  const planned = (await calendar()).filter(({ details }) => details?.planWeek)
  expect(datesOf(planned)).toEqual(datesOf(coming))

  // An edit of the plan
  const before = await dayOf(hard.date)
  // The plan addresses a session by date and index, not by its calendar id, so the id is
  // translated first. The index stays valid for all edits below because the session keeps its
  // place within the day.
  const place = await call<{ index: number }>('GET', `/ai/plan-skeletons/calendar-session/${hard.id}`)
  const change = { date: hard.date, index: place.data.index }
  // Only segments that already repeat are changed; the others are sent along as they are, since
  // the request carries the whole list of segments.
  const segments = before.sessions![change.index]!.segments!.map((one) =>
    one.repeat ? { ...one, repeat: 2 } : one,
  )
  const edit = (more: object) =>
    call('PUT', `/ai/plan-skeletons/${followed}/sessions`, { ...change, ...more })
  expect(await edit({ segments })).toMatchObject({ data: { pendingRefreshed: 1 } })
  const now = async () => (await calendar()).find(({ id }) => id === hard.id)?.details?.name
  // The name in the calendar has to follow the new segments, although the request sent no name.
  expect(await now()).toMatch(/\b2 × /)
  expect((await dayOf(hard.date)).sessions![change.index]).toMatchObject({ userEdited: true })
  expect(await edit({ segments: [{ zone: 'Z2', distanceKm: -1 }] })).toMatchObject({
    msg: 'plan-session-invalid',
  })
  await edit({ restoreCoach: true })
  // The whole day is compared, so the restored day must also have lost its `userEdited` mark, not
  // just the changed repeats.
  expect([await now(), await dayOf(hard.date)]).toEqual([hard.details!.name, before])

  // A move in the calendar. Either day can be restored.
  const to = shiftDateKey(hard.date, 1)
  const restore = (date: DateKey) => call('POST', `/ai/plan-skeletons/${followed}/days/${date}/restore`)
  // Each round makes the same move and restores one of the two days. The second round can only
  // start from the same state if the first restore has put both days back.
  for (const restored of [hard.date, to]) {
    const session = (await calendar()).find(
      ({ date, details }) => date === hard.date && details?.planKeySession,
    )!
    await call('PUT', `/schedule/trainset/${session.id}`, { ...session, date: to })
    expect(await dayOf(to)).toMatchObject({ adjustment: { source: 'CALENDAR' } })
    expect(await restore(restored)).toMatchObject({ code: 200 })
    // A second restore of the same day must be refused, which shows that the first one removed the
    // adjustment instead of adding another.
    expect(await restore(restored)).toMatchObject({ msg: 'plan-day-not-adjusted' })
    expect([await dayOf(hard.date), (await dayOf(to)).adjustment]).toEqual([before, undefined])
  }
})

test('a week’s distance is the sum of its runs, in the plan and in the calendar', async () => {
  const { call, today, followed, weeksOf, calendar, hard } = await followPlan()
  const isRun = ({ activityType }: { activityType?: string | null }) => activityType === 'RUN'
  // Reads plan and calendar anew on each call, so it can be repeated after every change and also
  // checks that `targetKm` has followed.
  const checkWeeks = async () => {
    const written = (await calendar()).filter(({ details }) => isRun(details!))
    for (const { days, targetKm } of await weeksOf()) {
      const runs = days.flatMap(({ sessions }) => sessions!).filter(isRun)
      const km = sumOf(runs.map((session) => sessionTotalKm(session)!))
      // Allows for a small difference between the target and the exact sum: with a target of 40, a
      // sum of 40.05 passes and 40.1 fails.
      expect(Math.abs(km - targetKm!)).toBeLessThan(0.06)
      // Weeks that began before today are checked against their target only, not against the
      // calendar.
      if (days[0]!.date < today) continue
      const own = written.filter(({ date }) => days.some((day) => day.date === date))
      // The calendar's distance is worked out from the workout tree, the plan's from its sessions,
      // so this compares two separate calculations. `toBeCloseTo` accepts a difference below 0.005
      // by default.
      expect(sumOf(own.map(({ details }) => treeDistanceKm(details!.trainTask)))).toBeCloseTo(km)
    }
  }
  await checkWeeks()

  // The runner changes a session in the calendar, and then in the plan.
  const [own] = pastedSessions(`录进课表：\n${hard.date} 6 × 1000 米`, today)
  await call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, details: own!.details })
  await checkWeeks()
  // Looked up after the calendar change, because the edit below must start from the segments that
  // the plan has now.
  const position = await call<{ index: number; day: PlanDay }>(
    'GET',
    `/ai/plan-skeletons/calendar-session/${hard.id}`,
  )
  const { index, day } = position.data
  // Unlike the edit in the first test, this gives every segment four repeats, also those that had
  // none, so the week's distance is put to a harder test.
  const segments = day.sessions![index]!.segments!.map((segment) => ({ ...segment, repeat: 4 }))
  const edit = { date: hard.date, index, segments }
  expect(await call('PUT', `/ai/plan-skeletons/${followed}/sessions`, edit)).toMatchObject({ code: 200 })
  await checkWeeks()
})

test('one repeat less in the calendar leaves the rest of the session in the plan as it was', async () => {
  const { call, dayOf, hard } = await followPlan()
  // Looks the session up by its role, so it must still be the key session after the change.
  // Segments without a distance are dropped, and a missing `repeat` counts as 1.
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
  // Repeats of 6 and 1 should become 5 and 1: a segment that is run once can't lose its only
  // repeat.
  const fewer = before.map((one) => ({ ...one, repeat: Math.max(1, one.repeat - 1) }))
  expect(await run()).toEqual(fewer)
})

// The last value is the number of sessions expected after the deletion: 1 if the new entry equals
// the replaced one, 2 if its note or distance makes it a different session.
test.each([
  ['as it was', {}, 1],
  ['with another note', { description: '晚上和小王' }, 2],
  ['over another distance', { trainTask: runOver(5) }, 2],
])(
  'once a plan is deleted, the runner’s own session is back, and isn’t there twice if it was entered again %s',
  async (_, change, count) => {
    const { call, today, other, calendar } = await followPlan()
    const details = { name: '轻松跑', description: '早上和小李', trainTask: runOver(8) }
    // Both entries fall on the same day, nine days ahead, so only the details in `more` can tell
    // them apart.
    const enter = (more = {}) =>
      call('POST', '/schedule/trainset', { date: shiftDateKey(today, 9), details: { ...details, ...more } })
    // Counts by name alone, which all variants share, so a changed note or distance can't hide a
    // duplicate.
    const there = async () => (await calendar()).filter((one) => one.details?.name === details.name).length
    await enter()
    await call('POST', `/ai/generated-plans/${other}/apply`)
    // Makes sure that the other plan really took the session out; otherwise the count at the end
    // would prove nothing about its return.
    expect(await there()).toBe(0)
    // Entered while the other plan is in place, so the deletion meets both this session and the
    // one it has to bring back.
    await enter(change)
    await call('DELETE', `/ai/generated-plans/${other}`)
    expect(await there()).toBe(count)
  },
)

test('today’s finished session is found in its plan after new paces', async () => {
  const { call, today, hard, slowDown } = await followPlan()
  // Moved to today so that it can be finished now. The new paces come after that, and the calendar
  // id must still lead to its place in the plan.
  await call('PUT', `/schedule/trainset/${hard.id}`, { ...hard, date: today })
  await finishSession(call, today, hard)
  await slowDown()
  const position = await call('GET', `/ai/plan-skeletons/calendar-session/${hard.id}`)
  expect(position.data).toMatchObject({ date: today })
})

test('the runner’s own session isn’t planned again if it was done while another plan was tried', async () => {
  const { call, today, followed, other, calendar } = await followPlan()
  const enter = () =>
    call<TrainSet>('POST', '/schedule/trainset', { date: today, details: { name: '晚上和小李跑' } })
  // This first entry is there when the other plan is applied; the second one, entered afterwards,
  // is the one that gets done.
  await enter()
  await call('POST', `/ai/generated-plans/${other}/apply`)
  await finishSession(call, today, (await enter()).data)
  await call('POST', `/ai/generated-plans/${followed}/apply`)
  // Both entries have the same name, so a length of 1 means that the finished one is there and the
  // earlier one wasn't added again.
  const names = (await calendar(today, today)).map(({ details }) => details!.name)
  expect(names.filter((name) => name === '晚上和小李跑')).toHaveLength(1)
})

test('a new threshold changes the paces of future sessions, and nothing else', async () => {
  const { calendar, daysOf, weeksOf, today, slowDown } = await followPlan()
  /** What the coach has written about hard sessions that are over */
  const notesBefore = async () =>
    (await weeksOf()).flatMap(({ days, intensityKeySessions }) => {
      // The current week can have days on both sides of today, so notes are picked by the past
      // sessions they belong to and not by week.
      const over = days.flatMap(({ date, sessions }) => (date! < today ? (sessions ?? []) : []))
      return (intensityKeySessions ?? []).filter(({ id }) =>
        over.some(({ designKeyId }) => designKeyId === id),
      )
    })
  // All three are read before the threshold changes, as they can't be recovered from the service
  // afterwards.
  const before = { days: await daysOf(), calendar: await calendar(), notes: await notesBefore() }
  await slowDown()
  const now = { days: await daysOf(), calendar: await calendar() }

  // Leaves out the pace, the one thing that may change in a future session.
  const inShort = ({ date, details }: TrainSet) => [date, details?.name, treeDistanceKm(details?.trainTask)]
  expect(now.calendar.map(inShort)).toEqual(before.calendar.map(inShort))
  const easy = now.calendar.filter(({ details }) => details?.name === '有氧跑')
  // Without this, the loop below would also pass if there were no easy runs at all.
  expect(easy.length).toBeGreaterThan(0)
  for (const { details } of easy) expect(sessionPace(details)?.value).toBe("5'51–6'24")
  const isPast = ({ date }: PlanDay) => date! < today
  expect(now.days.filter(isPast)).toEqual(before.days.filter(isPast))
  expect(await notesBefore()).toEqual(before.notes)
  // New paces mustn't mark days as adjusted, or the runner would be offered to restore days that
  // nobody changed.
  expect(now.days.filter(({ adjustment }) => adjustment)).toHaveLength(
    before.days.filter(({ adjustment }) => adjustment).length,
  )
})

test('applying another version of the plan replaces all future sessions but the race, and applying the first one again restores them', async () => {
  const { call, today, followed, other, versions, calendar, daysOf, hard } = await followPlan()
  // The plan has nothing on this day. Moving the hard session here and adding an own run makes the
  // calendar differ from the written plan, so going back must restore the runner's changes and not
  // just the plan.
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
  // Every day with training is accounted for: those from today on are created, and earlier ones
  // are reported as skipped.
  expect(answer.data.createdTrainSets).toHaveLength(days.filter(({ date }) => date >= today).length)
  expect(answer.data.skipped).toHaveLength(days.filter(({ date }) => date < today).length)
  const applied = async () => (await versions()).filter(({ applied: isIn }) => isIn).map(({ id }) => id)
  expect(await applied()).toEqual([other, expect.any(Number)])
  // Compares the whole race, id included, so replacing it with an equal copy under a new id would
  // fail.
  expect(await calendar()).toContainEqual(race)

  // Further changes of the calendar don't concern the plan that was replaced.
  await call('POST', '/schedule/trainset', { date: free.date, details: { name: '在手机上写的' } })
  await call('POST', `/ai/generated-plans/${followed}/apply`)
  // Sessions that come back may have other ids, and their order may differ, so they are reduced to
  // sorted texts of date and name.
  const namesOf = (sessions: TrainSet[]) =>
    sessions.map(({ date, details }) => `${date} ${details!.name}`).sort()
  // The session added a moment ago is missing from `before`, so it must be gone as well.
  expect(namesOf(await calendar())).toEqual(namesOf(before))
  expect(await call('POST', `/ai/generated-plans/${followed}/apply`)).toMatchObject({
    msg: 'generated-plan-not-draft',
  })
  // The plan deleted here is no longer the one in use, so its deletion must leave the calendar
  // alone.
  await call('DELETE', `/ai/generated-plans/${other}`)
  expect(namesOf(await calendar())).toEqual(namesOf(before))
})

test.each([
  ['all of today’s sessions are back after an own run in the morning', false, ['晚上和小李跑', '长跑 带水']],
  ['the run that it had replaced isn’t back if its own was done', true, ['晚上和小李跑']],
])('once a plan that was tried is deleted, %s', async (_, isOfTriedPlan, expected) => {
  const { call, today, other, calendar } = await followPlan()
  const add = async (name: string) =>
    (await call<TrainSet>('POST', '/schedule/trainset', { date: today, details: { name } })).data
  // Used on whichever plan is in place at the time: before the other plan is applied it moves a
  // run of the followed one, afterwards a run of the tried one. Races are skipped because they
  // belong to their day.
  const moveRunToToday = async (words = {}) => {
    const run = (await calendar(shiftDateKey(today, 1))).find(
      (one) => one.details!.planWeek && one.details!.activityType === 'RUN' && !isPlannedRace(one),
    )!
    const moved = { ...run, date: today, details: { ...run.details, ...words } }
    return (await call<TrainSet>('PUT', `/schedule/trainset/${run.id}`, moved)).data
  }
  await add('晚上和小李跑')
  await moveRunToToday({ name: '长跑', description: '带水' })
  // The morning run belongs to no plan, so having done it mustn't keep the replaced sessions from
  // coming back.
  if (!isOfTriedPlan) await finishSession(call, today, await add('晨跑'))
  await call('POST', `/ai/generated-plans/${other}/apply`)
  // Here the tried plan's own run is done today, which takes the place of the long run. The
  // runner's evening session is independent of it and still returns.
  if (isOfTriedPlan) await finishSession(call, today, await moveRunToToday())
  await call('DELETE', `/ai/generated-plans/${other}`)
  const words = (await calendar(today, today)).map(({ details }) =>
    [details!.name, details!.description].filter(Boolean).join(' '),
  )
  // The pattern drops the morning run and whatever else is on the day. Sorting goes by character
  // code, which puts 晚 before 长, as in the expected lists.
  expect(words.filter((text) => /^(晚上|长跑)/.test(text)).sort()).toEqual(expected)
})

test.each<[string, ('second' | 'third')[]]>([
  ['the last one first', ['third', 'second']],
  ['the one in between first', ['second', 'third']],
])(
  'once two plans that were tried over another are deleted, %s, its sessions and the runner’s own are back, with the paces of today',
  async (_, order) => {
    const { call, today, followed, versions, calendar, daysOf, slowDown } = await followPlan()
    await call('POST', '/sample/plans', { pace: 0 })
    const own = { date: shiftDateKey(today, 9), details: { name: '陪朋友跑' } }
    await call('POST', '/schedule/trainset', own)
    const inShort = (sessions: readonly TrainSet[]) =>
      sessions.map(({ date, details }) => `${date} ${details!.name}`).sort()
    const before = { calendar: inShort(await calendar()), days: await daysOf() }

    // Takes a plan through all its steps, from the job to the calendar, and returns its id.
    const make = async (startDate: DateKey) => {
      const { length } = await versions()
      const wanted = { startDate, goal: 'BASE', goalWeeks: 4, weeklyTrainableDays: 3 }
      await call('POST', '/ai/plan-skeletons/jobs', wanted)
      // The job goes on after its request has been answered, so the test waits until the list has
      // one more version. The new one is then read from the front of the list.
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
    // The third plan starts two weeks into the second, which was asked to last four. They overlap,
    // so the third takes over the second's later weeks.
    const later = shiftDateKey(monday, 14)
    const ids = { second, third: await make(later) }
    const replaced = (await daysOf(second)).filter(({ date }) => date! >= later)
    expect(replaced.filter(trained)).toEqual([])
    // Comes while both tried plans are in place. Sessions restored later must therefore get the
    // new paces, not those they had when they were replaced.
    await slowDown()

    const [one, other] = order
    await call('DELETE', `/ai/generated-plans/${ids[one!]}`)
    // The other one still has its weeks for itself, with their days of rest.
    const remaining = await daysOf(ids[other!])
    // Races are left out since they stay in the calendar whichever plan is there.
    const its = (await calendar(remaining[0]!.date!, remaining.at(-1)!.date!)).filter(
      ({ details }) => !details?.raceGoalId,
    )
    expect(datesOf(its)).toEqual(datesOf(remaining.filter(trained) as { date: DateKey }[]))

    await call('DELETE', `/ai/generated-plans/${ids[other!]}`)
    const now = await calendar()
    expect(inShort(now)).toEqual(before.calendar)
    for (const { details } of now.filter((each) => each.details?.name === '有氧跑'))
      expect(sessionPace(details)?.value).toBe("5'51–6'24")
    // Sessions aren't compared here because their paces have changed on purpose; date, rest and
    // the source of an adjustment must be the same.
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
  // Adds 7 × 7 + 6 = 55 days to this week's Monday, which gives the Sunday seven weeks ahead.
  const raceDate = shiftDateKey(mondayOf(today), 7 * 7 + 6)
  const enter = (targetRaceDate: DateKey) => {
    const race = { planRace: true, targetRaceName: '西湖半马', targetRaceDate, distanceKm: 21.0975 }
    return call('PUT', '/ai/athlete-profile/races/mine', race)
  }
  await enter(raceDate)
  // No plan exists yet, so this is the race as the runner entered it. Its id and details are the
  // reference for the rest of the test.
  const [race] = await calendar()

  await call('POST', '/sample/plans', { pace: 0 })
  const versions = async () => (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  // All seven days are trainable, as the test needs a session both today and on the day before the
  // race.
  const request = { startDate: today, raceDate, raceProject: '半程马拉松', weeklyTrainableDays: 7 }
  // The plans differ only in target pace, 4'10" and 4'00" per kilometre, so the race's pace tells
  // which one it belongs to. `entries` counts from 0, hence one version is expected after the
  // first round and two after the second.
  for (const [count, targetPaceSecPerKm] of [250, 240].entries()) {
    await call('POST', '/ai/plan-skeletons/jobs', { ...request, targetPaceSecPerKm })
    await expect.poll(async () => (await versions()).length).toBe(count + 1)
  }
  // The list starts with the newest version, so the plan made last comes first.
  const [second, first] = (await versions()).map(({ id }) => id)
  const apply = (id: number) => call('POST', `/ai/generated-plans/${id}/apply`)
  const applied = async () => (await versions()).flatMap(({ id, applied: isIn }) => (isIn ? id : []))
  const raceNow = async () =>
    (await calendar(raceDate)).map(({ id, date, details }) => [id, date, details!.name])

  // Today's session is done before the other plan takes the first one's place.
  await apply(first!)
  const done = (await calendar()).find(({ date }) => date === today)
  await finishSession(call, today, done!)
  const before = await calendar()
  const paceOfRace = async () => (await calendar(raceDate))[0]!.details!.paceRange
  const firstPace = await paceOfRace()
  await apply(second!)
  // Only one plan is applied at a time, and the race takes its pace from that one.
  expect([await applied(), await paceOfRace()]).toEqual([[second], expect.not.stringContaining(firstPace!)])
  expect(await apply(first!)).toMatchObject({ code: 200 })
  expect([await applied(), await paceOfRace()]).toEqual([[first], firstPace])
  const inShort = ({ date, details }: TrainSet) => `${date} ${details!.name}`
  // Includes today's finished session, which must be there exactly as often as before the plans
  // were swapped.
  expect((await calendar()).map(inShort).sort()).toEqual(before.map(inShort).sort())

  // A session is moved to the day of the race, which is then restored.
  const restore = (date: DateKey) => call('POST', `/ai/plan-skeletons/${first}/days/${date}/restore`)
  const dayBefore = shiftDateKey(raceDate, -1)
  const moved = (await calendar()).find(({ date }) => date === dayBefore)!
  await call('PUT', `/schedule/trainset/${moved.id}`, { ...moved, date: raceDate })
  // Confirms that the move has put a second session beside the race, so the restore has something
  // to take away.
  expect(await raceNow()).toHaveLength(2)
  expect(await restore(raceDate)).toMatchObject({ code: 200 })
  // The session that was moved to the race's day is back on its own.
  expect(await restore(dayBefore)).toMatchObject({ msg: 'plan-day-not-adjusted' })
  // The race still has its first id, so it stayed in place while the other session left its day.
  expect(await raceNow()).toEqual([[race!.id, raceDate, '西湖半马']])

  // Once the race is postponed, its old day can't be restored.
  const later = shiftDateKey(raceDate, 14)
  await enter(later)
  await call('PUT', `/schedule/trainset/${moved.id}`, {}) // Any request for the calendar updates the plan.
  expect(await restore(raceDate)).toMatchObject({ msg: 'plan-day-not-restorable' })
  expect(await raceNow()).toEqual([[race!.id, later, '西湖半马']])

  for (const id of [second, first]) await call('DELETE', `/ai/generated-plans/${id}`)
  // Starts from tomorrow to leave out the session that was done today. The race must have its
  // original details again, without anything the plans had added, but on the postponed date.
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
  // A precondition: if Monday or Sunday were empty from the start, the test couldn't show that the
  // new week clears the one and spares the race on the other.
  expect(datesOf(before.map((text) => ({ date: text.slice(0, 10) })))).toEqual(
    expect.arrayContaining([monday, tuesday, sunday]),
  )

  // The first day and the last one, on which the race is, have no session in the new week.
  const sessions = [1, 3].map((days) => ({ date: shiftDateKey(monday, days), details: { name: '新课' } }))
  // Drafted for the day of the race on purpose: it must give way, so its name never appears in
  // `fresh`.
  const onRaceDay = { date: sunday, details: { name: '长距离' } }
  const dates = datesFrom(monday)
  // `isWritten: false` makes the draft replace its days instead of adding to them.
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

  // Added to a day that the draft has cleared. It must neither prevent the undo nor be removed by
  // it.
  const { data: added } = await call<TrainSet>('POST', '/schedule/trainset', {
    date: monday,
    details: { name: '自己加的' },
  })
  expect((await answer('GET')).data.canUndo).toBe(true)
  await answer('POST', '/undo')
  const own = `${monday} 自己加的`
  expect((await week()).filter((text) => text !== own)).toEqual(before)
  expect(await week()).toContain(own)

  // Removed so that the second application starts from the same week as the first.
  await call('DELETE', `/schedule/trainset/${added.id}`)
  await answer('POST', '/apply')
  const [plan] = (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  // Goes day by day instead of using undo. Once the last day is as before, the draft must notice
  // by itself and have the status DRAFT again.
  for (const date of dates) await call('POST', `/ai/plan-skeletons/${plan!.id}/days/${date}/restore`)
  expect((await week()).sort()).toEqual(before.sort())
  expect((await answer('GET')).data.status).toBe('DRAFT')
})

test('a race that is added before anybody has opened the plan doesn’t count as a change of the plan', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const date = shiftDateKey(todayOf(service.world, sampleId.runner), 9)
  // Nothing has requested the plan up to here, so the race is already there when the plan is first
  // read.
  await call('PUT', '/ai/athlete-profile/races/mine', {
    planRace: true,
    targetRaceName: '城市半马',
    targetRaceDate: date,
    distanceKm: 21.0975,
  })
  const [plan] = (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  const { data } = await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${plan!.id}`)
  const days = parsePlanSkeleton(data.planResultJson)!.weeks.flatMap((week) => week.days)
  // The race's day must exist in the plan but carry no adjustment, as there was no earlier state
  // that anybody could have changed.
  expect(days.find((day) => day.date === date)!.adjustment).toBeUndefined()
})

test('with an injured knee, the runner is offered easier days in place of hard ones, and can accept them', async () => {
  const { call, followed, dayOf, calendar, hard } = await followPlan()
  const state = async (method: string, path: string) =>
    (await call<AdaptiveState>(method, `/ai/plan-adaptive/${path}`)).data
  expect(await state('GET', 'current')).toMatchObject({
    trigger: {
      eligible: true,
      planId: followed,
      signals: expect.arrayContaining([expect.objectContaining({ code: 'INJURY' })]),
    },
  })
  // Only makes a proposal; the calendar stays the same until it is accepted, which is why `halves`
  // can still be read after this.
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
