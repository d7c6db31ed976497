/*
 * Runs the training endpoints over HTTP, with a service started for each test and sample runners
 * signed in through `clientFor`. Most tests change something with one request and read it back
 * with another, often through `schedule`. Where it suits the test, the service's `world` is used
 * directly, to prepare a diary, to add a photo or to look at notes. Merging is checked as a round
 * trip: the state before it is kept and must come back unchanged after the split.
 */
import { once } from 'node:events'
import { request } from 'node:http'
import { expect, test, vi } from 'vitest'
import { feedbackFormOf, feedbackFromForm } from '../../src/activity/feeling/answers.ts'
import type { AppNotification } from '../../src/lib/api/notifications.ts'
import type { ScheduleData, TrainResultItem, TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { sampleId } from '../people.ts'
import { startSignInSession } from '../sign-in-sessions.ts'
import { changeActivity, diaryOf } from './diary.ts'
import { notesOn } from './notes.ts'
import { addProof, proofsOf } from './proofs.ts'

/**
 * Counts from today, so `day(-1)` is yesterday and `day(3)` is three days ahead, and no test
 * depends on the date on which it runs.
 */
const day = (shift: number) => shiftDateKey(todayKey(), shift)

type Call = ReturnType<typeof clientFor>

/**
 * Both ends belong to the range: the next test asks from day 5 to day 5 and finds the session
 * planned for that day.
 */
const schedule = async (call: Call, from: number, to: number) =>
  (await call<ScheduleData>('GET', `/schedule/query?dateFrom=${day(from)}&dateTo=${day(to)}`)).data

test('the requests for a runner’s own training neither show nor delete anybody else’s', async () => {
  const service = await startOwnService()
  const [runner, friend] = [clientFor(service, 'runner'), clientFor(service, 'friend')]
  // The range goes back for runs and ahead for planned sessions, because the paths below need at
  // least one of each.
  const { trainResults, soloTrainSets } = await schedule(runner, -14, 7)
  const activity = `/statistic/train/${trainResults[0]!.trainResult.id}`
  const session = `/schedule/trainset/${soloTrainSets.at(-1)!.id}`

  expect((await runner('GET', activity)).code).toBe(200)
  // Another runner's activity is answered as not found, so the reply doesn't reveal that the id
  // exists.
  expect(await friend('GET', activity)).toMatchObject({ status: 404, msg: 'train-result-not-found' })
  expect((await friend('DELETE', activity)).status).toBe(404)
  expect((await friend('DELETE', session)).status).toBe(404)
  // Naming the runner in `userId` doesn't help the friend. The plain `fetch` after that sends no
  // sign-in at all, and so gets 401 instead of 402.
  const range = `/schedule/query?dateFrom=${todayKey()}&dateTo=${todayKey()}&userId=${sampleId.runner}`
  expect((await friend('GET', range)).status).toBe(402)
  expect((await fetch(`${service.url}/api${range}`)).status).toBe(401)
  // The range runs from today back to yesterday. It must be refused, not answered with empty
  // lists.
  expect(await runner('GET', `/schedule/query?dateFrom=${todayKey()}&dateTo=${day(-1)}`)).toMatchObject({
    status: 400,
    msg: 'range-invalid',
  })
  expect(await schedule(clientFor(service, 'newcomer'), -3000, 100)).toEqual({
    soloTrainSets: [],
    teamTrainSets: [],
    trainResults: [],
  })
})

test('a session can be planned, moved, linked to runs, unlinked and deleted', async () => {
  const call = clientFor(await startOwnService(), 'runner')
  // The target of 40 km is the divisor for the completion below. Two runs of between 8 and 20 km
  // add up to less than that, so the share stays between 40 and 100 percent.
  const details = {
    activityType: 'RUN',
    name: '有氧跑',
    trainTask: {
      kind: 'SINGLE',
      targetType: 'DISTANCE',
      targetValue: { targetType: 'DISTANCE', value: 40, unit: 'KM' },
    },
  }
  const { data: planned } = await call<TrainSet>('POST', '/schedule/trainset', {
    date: day(3),
    details,
    completionPercentage: 100,
  })
  // The request claimed 100 percent, but `trainSetFrom` puts the stored values over the body, and
  // a new session has no completion yet.
  expect(planned).toMatchObject({ ownerId: sampleId.runner, completionPercentage: null })
  const path = `/schedule/trainset/${planned.id}`
  expect((await call<TrainSet>('PUT', path, { ...planned, date: day(5) })).data.date).toBe(day(5))
  // The new date decides here, not the stored one: the session lies on day 5 and is still refused,
  // because it would move to yesterday. It stays on day 5, where `stored` looks for it.
  expect((await call('PUT', path, { ...planned, date: day(-1) })).msg).toBe(
    'cannot-update-historical-trainset',
  )

  const stored = async () => (await schedule(call, 5, 5)).soloTrainSets.find(({ id }) => id === planned.id)
  const { trainResults } = await schedule(call, -30, 0)
  const [first, second] = trainResults.filter(
    ({ summary }) => summary!.distance! > 8 && summary!.distance! < 20,
  )
  const ids = [first!.trainResult.id, second!.trainResult.id]
  // The first run already belongs to another session, and linking it to the new one has to release
  // that session.
  const earlierPlan = first!.trainResult.correspondingTrainSetId
  await call('PUT', '/schedule/', { soloTrainSetId: planned.id, trainResultsIds: ids })
  // Runs of 10 and 14 km, for example, would give 24 / 40, so 60 percent.
  const share = Math.round(((first!.summary!.distance! + second!.summary!.distance!) / 40) * 100)
  expect((await stored())!.completionPercentage).toBe(share)
  const unlinked = (await schedule(call, -30, 0)).soloTrainSets.find(({ id }) => id === earlierPlan)
  expect(unlinked!.correspondingTrainResultId).toBeNull()
  // `planned` still carries day 3, which isn't in the past, so `changeSession` gets beyond its
  // date check and refuses because of the linked run.
  expect((await call('PUT', path, planned)).msg).toBe('cannot-update-today-having-result')

  // The session was linked to both runs, so deleting the first must pass the link on to the second
  // instead of leaving an id that no longer exists.
  await call('DELETE', `/statistic/train/${ids[0]}`)
  expect((await stored())!.correspondingTrainResultId).toBe(ids[1])
  // With its last run unlinked, the session has no completion again, which is null and not 0.
  await call('DELETE', '/schedule/match', { soloTrainSetId: planned.id, trainResultsIds: [ids[1]] })
  expect((await stored())!.completionPercentage).toBeNull()
  // Two ids are sent but only one session is deleted, and the answer counts deletions, not ids.
  expect((await call('POST', '/schedule/trainset/batch-delete', { ids: [planned.id, 7] })).data).toBe(1)
  expect(await stored()).toBeUndefined()
})

test('a request whose body arrives slowly doesn’t undo what was changed meanwhile', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const before = (await schedule(call, -30, 0)).trainResults
  const path = `/statistic/train/${before[0]!.trainResult.id}`
  // The request is written by hand in pieces, so it needs a token of its own for the header.
  const { token } = startSignInSession(service.world, sampleId.runner)
  const rename = request(`${service.url}/api${path}/name`, {
    method: 'PATCH',
    headers: { Authorization: `Bearer ${token}` },
  })
  // Listens before anything is awaited, so that an early answer can't be missed.
  const answered = once(rename, 'response')
  // The JSON stops after the colon, and the rest follows once the visibility has changed. A
  // handler that read the run before it had the whole body, and then stored its copy, would bring
  // back the old visibility.
  rename.write('{"name":')
  await call('PATCH', `${path}/visibility`, { visibility: 'PRIVATE' })
  rename.end('"晨跑"}')
  await answered

  const [first, ...others] = (await schedule(call, -30, 0)).trainResults
  expect(first!.trainResult).toMatchObject({ name: '晨跑', visibility: 'PRIVATE' })
  expect(others).toEqual(before.slice(1))
})

test('a warm-up can be merged with its race, and splitting them restores both', async () => {
  const service = await startOwnService()
  const call = clientFor(service, 'runner')
  const isWarmup = ({ trainResult }: TrainResultItem) => trainResult.name === '赛前热身'
  // Only the race gets these details, so finding them on the merged run shows that they were taken
  // over from it.
  const details = { description: '起跑压住了', correspondingTeamTrainSetId: 7 }
  const diary = diaryOf(service.world, sampleId.runner)
  const { activities } = diary
  // Takes the last warm-up in the diary, while the query below takes the first within 35 days.
  // Both must be the same one, with the race directly after it.
  const index = activities.map(({ item }) => isWarmup(item)).lastIndexOf(true)
  changeActivity(diary, activities[index + 1]!, details)
  changeActivity(diary, activities[index]!, { visibility: 'PRIVATE' })
  const { trainResults } = await schedule(call, -35, 0)
  const [warmup, race, ...later] = trainResults.slice(trainResults.findIndex(isWarmup))
  const ids = [warmup!.trainResult.id, race!.trainResult.id]

  const refusal = async (...others: number[]) =>
    (await call('POST', '/statistic/train/merge', { ids: others })).msg
  // The first activity of a sport after the race. For a run this tests the gap in time, for a ride
  // the mismatch of sports.
  const next = (sport: string) =>
    later.find(({ trainResult }) => trainResult.activityType === sport)!.trainResult.id
  expect(await refusal(ids[0]!)).toBe('merge-activities-need-two')
  expect(await refusal(ids[0]!, next('RUN'))).toBe('merge-activities-gap-too-long')
  expect(await refusal(ids[0]!, next('RIDE'))).toBe('merge-activities-sport-mismatch')

  const { data: merged } = await call<TrainResultItem>('POST', '/statistic/train/merge', { ids })
  const { name } = race!.trainResult
  // The merged run is named after the race but starts when the warm-up did, and the hidden warm-up
  // makes the whole of it private.
  expect(merged.trainResult).toMatchObject({
    name,
    date: warmup!.trainResult.date,
    visibility: 'PRIVATE',
    ...details,
  })
  const km = warmup!.summary!.distance! + race!.summary!.distance!
  expect(merged.summary!.distance).toBeCloseTo(km, 6)
  const path = `/statistic/train/${merged.trainResult.id}`
  const { data: detail } = await call<TrainResultItem>('GET', path)
  // Summaries count kilometres and track points count metres. With 2 and 10 km, the last point
  // would have to be at about 12,000 metres.
  expect(detail.trainResult.data!.at(-1)!.distance).toBeCloseTo(km * 1000, 1)
  const distances = detail.trainResult.data!.map(({ distance }) => distance!)
  // Distances may never fall along the track, as they would if the race's points started from zero
  // again.
  expect(distances).toEqual([...distances].sort((a, b) => a - b))
  expect((await call('GET', `/statistic/train/${ids[1]}`)).status).toBe(404)

  await call('POST', `${path}/unmerge`)
  // Compares the complete list, so order, details and the warm-up's visibility must all be as they
  // were before the merge.
  expect((await schedule(call, -35, 0)).trainResults).toEqual(trainResults)
})

/** The runner's last race, after its warm-up */
async function warmupAndRace(call: Call) {
  const { trainResults } = await schedule(call, -35, 0)
  // Relies on the race coming directly after its warm-up in the answer.
  const index = trainResults.findIndex(({ trainResult }) => trainResult.name === '赛前热身')
  return trainResults.slice(index, index + 2).map(({ trainResult }) => trainResult)
}

test('what a runner told about a race and its warm-up belongs to the merged run, and to each of them after a split', async () => {
  const service = await startOwnService()
  const { world } = service
  const call = clientFor(service, 'runner')
  const [warmup, race] = await warmupAndRace(call)
  const ids = [warmup!.id, race!.id]
  // The answers go on top of those of an untouched form, so each call sends complete feedback.
  const tell = (id: number, answers: object) =>
    call('PUT', `/statistic/activity-feedback/${id}`, { ...feedbackFromForm(feedbackFormOf()), ...answers })
  // The warm-up gets the worse pain, 3 against 1 for the race, so the merged answer shows which
  // severity and kind win.
  const stabbing = { painPresent: true, painSeverity: 3, painKind: 'STABBING' }
  await tell(warmup!.id, { ...stabbing, painLocations: ['右膝'], note: '右膝刺痛' })
  const slight = { painPresent: true, painSeverity: 1, painLocations: ['左踝'] }
  await tell(race!.id, { ...slight, completionFeeling: 'HARD' })
  await call('POST', `/statistic/train/${race!.id}/notes`, { offsetSeconds: 60, note: '起跑' })
  const photo = { ownerId: sampleId.runner, activityId: race!.id, description: '号码布' }
  await addProof(world, new Blob(['x']), photo)
  const told = async (id: number) => ({
    feedback: (await call('GET', `/statistic/activity-feedback/${id}`)).data,
    notes: notesOn(world, id).map(({ note, offsetSeconds }) => [note, offsetSeconds]),
    photos: proofsOf(world, id).map(({ proofObject }) => proofObject),
  })
  // Taken before the merge, because the split must bring back exactly this for each part.
  const before = await Promise.all(ids.map(told))

  const { data } = await call<TrainResultItem>('POST', '/statistic/train/merge', { ids })
  // Notes count seconds from the start of their run, so merging has to shift those of the race. If
  // it began 1800 seconds after the warm-up, the note at 60 would move to 1860.
  const later = (Date.parse(race!.date) - Date.parse(warmup!.date)) / 1000
  // The worse pain keeps its severity and kind, the places of both are joined in the order of the
  // runs, and the feeling and the note come from whichever part has them.
  const feedback = {
    completionFeeling: 'HARD',
    ...stabbing,
    painLocations: ['右膝', '左踝'],
    note: '右膝刺痛',
  }
  expect(await told(data.trainResult.id)).toMatchObject({
    feedback,
    notes: [['起跑', 60 + later]],
    photos: before[1]!.photos,
  })
  await call('POST', `/statistic/train/${data.trainResult.id}/unmerge`)
  expect(await Promise.all(ids.map(told))).toEqual(before)
})

test('a merged run that is hidden disappears from a follower’s notices, and its parts stay hidden after a split', async () => {
  const service = await startOwnService()
  const [runner, hemiao] = [clientFor(service, 'runner'), clientFor(service, 'hemiao')]
  await hemiao('POST', `/subscription/${sampleId.runner}`)
  const ids = (await warmupAndRace(runner)).map(({ id }) => id)
  // Whether the follower can open each of the two parts on the team's page.
  const seen = () =>
    Promise.all(ids.map(async (id) => (await hemiao('GET', `/team/501/activities/${id}`)).code === 200))
  expect(await seen()).toEqual([true, true])

  const { data } = await runner<TrainResultItem>('POST', '/statistic/train/merge', { ids })
  const notices = async () => {
    await hemiao('GET', '/notification/unread-count')
    const { records } = (await hemiao<{ records: AppNotification[] }>('GET', '/notification/list?size=99'))
      .data
    // Counts mentions of the merged run in the JSON text: splitting at a text that occurs once
    // gives two pieces, hence the minus one.
    return JSON.stringify(records).split(`"trainResultId":${data.trainResult.id}`).length - 1
  }
  expect(await notices()).toBe(1)
  const path = `/statistic/train/${data.trainResult.id}`
  await runner('PATCH', `${path}/visibility`, { visibility: 'PRIVATE' })
  // The notice was there a moment ago, so hiding the run must also withdraw what was already
  // delivered.
  expect(await notices()).toBe(0)
  await runner('POST', `${path}/unmerge`)
  // Both parts were visible before the merge. They take over the privacy of the merged run, as
  // splitting must not publish what the runner has hidden.
  expect(await seen()).toEqual([false, false])
})

test('a name that is typed while the coach looks for one stays', async () => {
  const call = clientFor(await startOwnService(), 'runner')
  const [run] = (await schedule(call, -30, 0)).trainResults
  const path = `/statistic/train/${run!.trainResult.id}`
  // `change` runs after the new name was requested and before the clock jumps ahead, so while the
  // coach is still looking.
  const nameAfter = async (change?: () => Promise<unknown>) => {
    // Only `setTimeout` is faked, and it keeps moving with real time, so that requests which
    // depend on it don't hang.
    vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true })
    await call('POST', `${path}/name/regenerate`)
    await change?.()
    vi.advanceTimersByTime(60_000)
    vi.useRealTimers()
    return (await call<TrainResultItem>('GET', path)).data.trainResult.name
  }
  // Without a change in between, the coach's name arrives. This shows that the second case really
  // has something to resist.
  expect(await nameAfter()).toMatch(/公里/)
  expect(await nameAfter(() => call('PATCH', `${path}/name`, { name: '和老高跑江边' }))).toBe('和老高跑江边')
})

test('a manual entry counts as training with an unknown load', async () => {
  const call = clientFor(await startOwnService(), 'newcomer')
  // 10 km in 3000 seconds are 50 minutes at 12 km/h, the figures expected below. The time has no
  // offset, so the service must add the runner's.
  const entry = { date: `${day(-1)}T18:30:00`, activityType: 'RUN', distanceKm: 10, durationSeconds: 3000 }
  expect((await call('POST', '/statistic/train/manual', { ...entry, distanceKm: 'far' })).msg).toBe(
    'invalid-request',
  )
  const { data } = await call<TrainResultItem>('POST', '/statistic/train/manual', entry)
  expect(data).toMatchObject({
    trainResult: { userId: sampleId.newcomer, entrySource: 'MANUAL', date: `${day(-1)}T18:30:00+08:00` },
    summary: { distance: 10, exerciseTime: 'PT50M', avgSpeed: 12 },
  })
  expect((await call('GET', `/statistic/train/${data.trainResult.id}`)).code).toBe(200)
  expect((await call('GET', '/statistic/train/coverage')).data).toEqual({
    firstActivityDate: day(-1),
    lastActivityDate: day(-1),
  })
  const days = `dateFrom=${day(-1)}&dateTo=${day(-1)}`
  // 18:30 falls into the afternoon. Its load is 0 but marked as unknown, which tells it apart from
  // a half day of rest.
  expect((await call('GET', `/schedule/half-daily-loads?${days}`)).data).toEqual([
    { date: day(-1), morning: 0, afternoon: 0, morningUnknown: false, afternoonUnknown: true },
  ])
  expect((await call('GET', `/statistic/train/load-trend?${days}`)).data).toMatchObject({
    days: [{ coverageStatus: 'partial_observed', volumeKm: 10, loadRatio: null }],
  })

  // The same local time now gets the offset of the new time zone, +09:00 instead of +08:00.
  await call('PUT', `/user/${sampleId.newcomer}`, { timezone: 'Asia/Tokyo' })
  expect((await call('POST', '/statistic/train/manual', entry)).data).toMatchObject({
    trainResult: { date: `${day(-1)}T18:30:00+09:00` },
  })
})

test('a request that needs a body is refused without one', async () => {
  const call = clientFor(await startOwnService(), 'runner')
  // Both forms of a missing body must end in a 400, not in an error of the service.
  for (const body of [undefined, null]) {
    expect(await call('POST', '/statistic/train/merge', body)).toMatchObject({ status: 400 })
  }
})
