/*
 * Exercises the segment endpoints from outside: clients for sample people send requests to a
 * service started for the test, and the answers show what a change did to boards, feeds and
 * reviews. Since each test starts its own service, it may delete runs or reject times without
 * restoring them. Most expectations compare a board before and after a step, so the order of the
 * requests within a test matters. The segment ids, team 501 and the roles of the people come from
 * the sample data, and a change there can break tests whose subject still works.
 */
import { expect, test } from 'vitest'
import type { CommonRoute, RouteDetail } from '../../src/lib/api/routes.ts'
import type {
  PrivacyZoneSuggestion,
  AttemptTrack,
  SegmentAttempt,
  SegmentBoard,
  SegmentFeedEntry,
  SegmentReviewItem,
  TrainingSegment,
} from '../../src/lib/api/segments.ts'
import type { ScheduleData, TrainResultItem } from '../../src/lib/api/records.ts'
import { importRuns } from '../../tests/support/imported.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { people, sampleId } from '../people.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import { teammatesOf } from '../teams/teams.ts'

type Call = ReturnType<typeof clientFor>

const ROUND_THE_LAKE = 2
/**
 * The default asks for the board of team 501. An empty query names no team and gives the board on
 * which strangers appear too.
 */
const boardFor = async (call: Call, segmentId = ROUND_THE_LAKE, query = 'teamId=501') =>
  (await call<SegmentBoard>('GET', `/segments/${segmentId}/leaderboard?${query}`)).data
/**
 * The run and time that stand for the caller on the team's board, or undefined if the caller isn't
 * on it. Tests compare this pair to see whether the board has moved to another effort.
 */
const standing = async (call: Call, segmentId?: number) => {
  const own = (await boardFor(call, segmentId)).entries.find(({ currentUser }) => currentUser)
  return own && { run: own.trainResultId!, millis: own.elapsedMillis }
}

test('an effort disappears from the board when its run is hidden, deleted or trimmed within the segment', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const best = (await standing(runner))!
  const run = `/statistic/train/${best.run}`

  await runner('PATCH', `${run}/visibility`, { visibility: 'PRIVATE' })
  // With the best run hidden, the runner's next effort takes its place. It is kept because the
  // trim below must lead to exactly the same one.
  const second = (await standing(runner))!
  expect(second.millis).toBeGreaterThan(best.millis)
  await runner('PATCH', `${run}/visibility`, { visibility: 'TEAM' })
  expect(await standing(runner)).toEqual(best)

  // Only the first half as many seconds as the effort took are kept. If it took 600 s, 300 s of
  // the run remain, too short to contain the whole effort wherever the segment lies in the run.
  const whole = { keepFromSeconds: 0, keepToSeconds: Math.round(best.millis / 1000 / 2) }
  expect(await runner('POST', `${run}/trim`, whole)).toMatchObject({ code: 200 })
  expect(await standing(runner)).toEqual(second)
  // The best run is already trimmed, so deleting the second one has to bring up a third, slower
  // effort. The sample runner therefore needs efforts from at least three runs here.
  await runner('DELETE', `/statistic/train/${second.run}`)
  const third = (await standing(runner))!
  expect(third.millis).toBeGreaterThan(second.millis)
})

test('an effort still counts if its run is trimmed outside the segment, and a corrected heart rate doesn’t change its time', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const best = (await standing(runner))!
  const run = `/statistic/train/${best.run}`
  const correction = { windows: [{ fromSecond: 60, toSecond: 200 }] }
  const { data: corrected } = await runner<{ id: number }>(
    'POST',
    `${run}/heart-rate-corrections`,
    correction,
  )
  // Proves that the correction was accepted; otherwise an unchanged standing would say nothing.
  expect(corrected.id).toBeGreaterThan(0)
  expect(await standing(runner)).toEqual(best)
  await runner('POST', `/statistic/train/heart-rate-corrections/${corrected.id}/revert`)

  const { data } = await runner<TrainResultItem>('GET', run)
  // The number of samples serves as the length in seconds. Two seconds go at the start and about
  // ten at the end, which leaves the segment itself untouched.
  const keepToSeconds = data.trainResult.data!.length - 10
  expect(await runner('POST', `${run}/trim`, { keepFromSeconds: 2, keepToSeconds })).toMatchObject({
    code: 200,
  })
  const after = (await standing(runner))!
  expect(after.run).toBe(best.run)
  // The trimmed run is measured anew, so the time may shift a little; 15 s is the tolerance, while
  // the run must be the same.
  expect(Math.abs(after.millis - best.millis)).toBeLessThan(15_000)
})

test('an effort during which the watch was stopped counts once the two activities are merged', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const first = (await boardFor(runner)).entries.find(({ currentUser }) => currentUser)!
  const best = (await standing(runner))!
  const { data } = await runner<TrainResultItem>('GET', `/statistic/train/${best.run}`)
  // The board gives the moment of finishing. The start follows by subtracting the time, and the
  // middle of the effort, where the watch is to have stopped, by subtracting half of it.
  const end = Date.parse(first.achievedAt!)
  const halfway = end - best.millis / 2
  const MINUTE = 60_000
  /** The samples between two moments, as a CSV file */
  const recorded = (from: number, to: number) => {
    // The start is included and the end isn't, so a sample exactly at the halfway point lands in
    // the second file only. Samples without a distance are dropped, because the rows calculate
    // with it.
    const samples = data.trainResult.data!.filter(({ timestamp, distance }) => {
      const at = Date.parse(String(timestamp))
      return typeof distance === 'number' && at >= from && at < to
    })
    const rows = samples.map(({ timestamp, distance, positionLatitude, positionLongitude }) => {
      // The file holds local time without a zone. Adding 480 minutes moves UTC eight hours ahead,
      // and the first 19 characters leave out the milliseconds and the Z, which would no longer be
      // true: 00:30:00.000Z becomes 08:30:00.
      const inShanghai = new Date(Date.parse(String(timestamp)) + 480 * MINUTE).toISOString().slice(0, 19)
      // Distances start from zero in each file, as they would if the watch had begun a new
      // activity.
      return [inShanghai, distance! - samples[0]!.distance!, positionLatitude, positionLongitude]
    })
    return ['timestamp,distance,latitude,longitude', ...rows].join('\n')
  }
  // The original has to go first, or it would still supply the standing and hide what the two
  // parts do.
  await runner('DELETE', `/statistic/train/${best.run}`)
  // A minute more on either side makes sure that both ends of the segment are in the recordings.
  const parts = await importRuns(runner, {
    'before.csv': recorded(end - best.millis - MINUTE, halfway),
    'after.csv': recorded(halfway, end + MINUTE),
  })
  const ids = parts.map(({ trainData }) => trainData!.trainResult.id)
  // Neither half covers the way from start to end, so the standing must come from another run
  // until the two are merged.
  expect(ids).not.toContain((await standing(runner))!.run)

  const { data: merged } = await runner<TrainResultItem>('POST', '/statistic/train/merge', { ids })
  const after = (await standing(runner))!
  expect(after.run).toBe(merged.trainResult.id)
  expect(Math.abs(after.millis - best.millis)).toBeLessThan(15_000)
})

test('only runners who have joined a segment are on its board, and the names of strangers are masked', async () => {
  const service = await startOwnService()
  const [runner, captain] = [clientFor(service, 'runner'), clientFor(service, 'captain')]
  const names = async (call: Call, query?: string) =>
    (await boardFor(call, ROUND_THE_LAKE, query)).entries.map(({ displayName }) => displayName)
  // The captain's view is used because it shows what others see of the runner. Joining again
  // brings the old efforts back without a new run.
  expect(await names(captain)).toContain('林越')
  await runner('DELETE', `/segments/${ROUND_THE_LAKE}/join`)
  expect(await names(captain)).not.toContain('林越')
  await runner('POST', `/segments/${ROUND_THE_LAKE}/join`, { representedTeamId: 501 })
  expect(await names(captain)).toContain('林越')

  const everybody = (await boardFor(runner, ROUND_THE_LAKE, '')).entries
  const stranger = everybody.find(({ masked }) => masked)!
  // A masked name is one character and two asterisks. The run's id has to be missing as well,
  // since it would lead to its owner.
  expect(stranger).toMatchObject({ displayName: expect.stringMatching(/^.\*\*$/), trainResultId: null })
  // Asking for this team must be refused, not answered with a masked board.
  expect(await runner('GET', `/segments/${ROUND_THE_LAKE}/leaderboard?teamId=503`)).toMatchObject({
    code: 400,
  })
})

test.each(['runner', 'stranger'] as const)(
  'nothing about segments that the %s reads contains the id of a stranger or of their run',
  async (person) => {
    const service = await startOwnService()
    const { world } = service
    const [call, me] = [clientFor(service, person), sampleId[person]]
    const teammates = teammatesOf(world, me)
    // The check for known people keeps other numbers, such as the ids of segments, from counting
    // as strangers.
    const isStranger = (id: number) => people(world).has(id) && id !== me && !teammates.has(id)
    const { data: all } = await call<TrainingSegment[]>('GET', '/segments')
    const { data: own } = await call<ScheduleData>(
      'GET',
      '/schedule/query?dateFrom=2000-01-01&dateTo=2100-01-01',
    )
    // Every segment's board is read without a team, where strangers are to be expected, and
    // moments are asked for the last 20 runs only, which limits the requests.
    const paths = [
      '/feed?days=365',
      '/feed/mine',
      '/highlights',
      ...all.map(({ id }) => `/${id}/leaderboard`),
      ...own.trainResults.slice(-20).map(({ trainResult }) => `/moments?trainResultId=${trainResult.id}`),
    ]
    const answers = await Promise.all(paths.map((path) => call('GET', `/segments${path}`)))
    const text = JSON.stringify(answers.map(({ data }) => data))
    // Makes sure that strangers do occur in the answers. Without any, the search for their ids
    // would pass without testing anything.
    expect(text).toContain('**')
    // Finds numbers under every key that ends in "id" or "Id", at any depth, so new fields with
    // such names are covered too. Null, texts and negative numbers don't match.
    const ids = [...text.matchAll(/"\w*[iI]d":(\d+)/g)].map(([, id]) => Number(id))
    // An id can give a stranger away directly or as the id of an activity that belongs to one, so
    // both readings are tested.
    expect(ids.filter((id) => isStranger(id) || isStranger(runnerOfActivity(id)))).toEqual([])

    // The app identifies rows by these ids.
    const { entries, participants } = await boardFor(call, ROUND_THE_LAKE, '')
    // Replaced ids must still differ from row to row; two masked strangers with the same id would
    // make the set smaller than the list.
    for (const rows of [entries, participants!])
      expect(new Set(rows.map(({ userId }) => userId)).size).toBe(rows.length)
  },
)

test('teammates’ news leaves out the results of a runner who hides them', async () => {
  const service = await startOwnService()
  const [runner, captain] = [clientFor(service, 'runner'), clientFor(service, 'captain')]
  const names = async (call: Call) =>
    (await call<SegmentFeedEntry[]>('GET', '/segments/feed?days=60')).data.map(
      ({ displayName }) => displayName,
    )
  expect(await names(captain)).toContain('林越')
  await runner('PATCH', '/user/display-preferences', { segmentFeedHidden: true })
  expect(await names(captain)).not.toContain('林越')
  // Hiding applies to others only: runners still find their own results in their feed.
  expect(await names(runner)).toContain('林越')
})

test('a new segment ranks the teammates who have run there already, and no segment can start in a privacy zone', async () => {
  const service = await startOwnService()
  const [runner, captain] = [clientFor(service, 'runner'), clientFor(service, 'captain')]
  const { data } = await runner<ScheduleData>('GET', '/schedule/query?dateFrom=2000-01-01&dateTo=2100-01-01')
  // The run has to be visible to the team and long enough for the cut from 500 to 2500 m. The
  // latest such run is taken.
  const run = data.trainResults
    .filter(
      ({ trainResult, summary }) =>
        trainResult.visibility === 'TEAM' && /滨江绿道/.test(trainResult.name!) && summary!.distance! > 6,
    )
    .at(-1)!.trainResult.id
  const cut = { name: '灯杆两公里', sourceTrainResultId: run, representedTeamId: 501 }
  const { data: made } = await runner<TrainingSegment>('POST', '/segments', {
    ...cut,
    startDistanceMeters: 500,
    endDistanceMeters: 2500,
  })
  const board = await boardFor(captain, made.id)
  expect(board.segment.distanceMeters).toBe(2000)
  // Nobody has run since the segment was made, so these entries can only come from earlier runs.
  expect(board.entries.length).toBeGreaterThan(10)
  expect(board.entries.map(({ displayName }) => displayName)).toContain('林越')

  const { data: starts } = await runner<PrivacyZoneSuggestion[]>('GET', '/segments/privacy-zones/suggestions')
  // The zones are laid around suggested places, and one of the first three has to cover the start
  // of this run. The second segment begins at 0 m, so it starts inside that zone and must be
  // refused.
  for (const { latitude, longitude } of starts.slice(0, 3))
    await runner('POST', '/segments/privacy-zones', { latitude, longitude, radiusMeters: 300, label: '家' })
  const fromTheDoor = { ...cut, startDistanceMeters: 0, endDistanceMeters: 2000 }
  expect(await runner('POST', '/segments', fromTheDoor)).toMatchObject({ msg: 'segment-in-privacy-zone' })
})

test('a segment with a turning point has a board, too', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const { data: ways } = await runner<CommonRoute[]>('GET', '/routes/mine')
  // A route that isn't on a track is needed, and its latest run is made a segment over the full
  // length: 5.2 km become 0 to 5200 m.
  const { key, name } = ways.find(({ track }) => !track)!
  const { data: known } = await runner<RouteDetail>('GET', `/routes/mine/${key}`)
  const last = known.runs.at(-1)!
  const { data: made } = await runner<TrainingSegment>('POST', '/segments', {
    name,
    sourceTrainResultId: last.trainResultId,
    startDistanceMeters: 0,
    endDistanceMeters: Math.round(last.distanceKm! * 1000),
    representedTeamId: 501,
  })
  const { data: attempts } = await runner<SegmentAttempt[]>('GET', `/segments/${made.id}/my-attempts`)
  // The run that the segment was cut from must itself be recognised as an attempt, although it
  // passes parts of the way twice.
  expect(attempts.map(({ trainResultId }) => trainResultId)).toContain(last.trainResultId)
  expect((await boardFor(runner, made.id)).entries.map(({ displayName }) => displayName)).toContain('林越')
})

type Attempt = Pick<SegmentReviewItem, 'elapsedMillis'> & { trainResultId?: number | null }
/**
 * The time goes along with the activity because one activity can have several efforts on a
 * segment. `more` is spread last, so it can add a reason or a decision and also replace the team.
 */
const review = (call: Call, segmentId: number, attempt: Attempt, action: string, more: object = {}) => {
  const { trainResultId, elapsedMillis } = attempt
  const path = `/segments/${segmentId}/reviews/${trainResultId}/${action}?elapsedMillis=${elapsedMillis}`
  return call('POST', path, { teamId: 501, ...more })
}
const toReview = async (call: Call, segmentId: number) =>
  (await call<SegmentReviewItem[]>('GET', `/segments/${segmentId}/reviews?teamId=501`)).data

test('a reported time stays on the board until a manager rejects it; then the runner’s best is their next one everywhere', async () => {
  const service = await startOwnService()
  const [runner, captain] = [clientFor(service, 'runner'), clientFor(service, 'captain')]
  // The captain's own entry as the captain sees it. The runner reports it, so the person who
  // doubts the time and the one who ran it differ.
  const best = async () => (await boardFor(captain)).entries.find(({ currentUser }) => currentUser)!
  const reported = await best()
  await review(runner, ROUND_THE_LAKE, reported, 'report', { reason: '像是骑的' })
  expect(await best()).toMatchObject({ elapsedMillis: reported.elapsedMillis, reported: true })
  // Reporting is open to a teammate, but deciding isn't: the same runner is refused here.
  expect(await review(runner, ROUND_THE_LAKE, reported, 'decide', { approve: false })).toMatchObject({
    msg: 'team-admin-required',
  })
  expect(await toReview(captain, ROUND_THE_LAKE)).toEqual([
    expect.objectContaining({ status: 'REPORTED', reason: '像是骑的' }),
  ])
  // An older app doesn't send the time, but this run has no other one here.
  const decide = `/segments/${ROUND_THE_LAKE}/reviews/${reported.trainResultId}/decide`
  await captain('POST', decide, { teamId: 501, approve: false })
  const { elapsedMillis } = await best()
  expect(elapsedMillis).toBeGreaterThan(reported.elapsedMillis)
  expect((await boardFor(captain)).held).toContainEqual(expect.objectContaining({ status: 'REVOKED' }))

  const { data: listed } = await captain<TrainingSegment[]>('GET', '/segments?teamId=501')
  // The board, the list of segments and the runner's attempts each have to drop the rejected time.
  // Checking all three shows that they agree on the new best.
  expect(listed.find(({ id }) => id === ROUND_THE_LAKE)!.personalBestMillis).toBe(elapsedMillis)
  const { data: attempts } = await captain<SegmentAttempt[]>('GET', `/segments/${ROUND_THE_LAKE}/my-attempts`)
  expect(Math.min(...attempts.map((attempt) => attempt.elapsedMillis))).toBe(elapsedMillis)

  // Boards of a month or a year also show times that aren't anybody's best.
  const slowest = attempts.reduce((one, other) => (other.elapsedMillis > one.elapsedMillis ? other : one))
  // The slowest attempt isn't the captain's entry on the usual board, yet a report about it must
  // reach the managers. The list has exactly one item, so the time decided before is no longer in
  // it.
  await review(runner, ROUND_THE_LAKE, slowest, 'report')
  expect(await toReview(captain, ROUND_THE_LAKE)).toMatchObject([{ elapsedMillis: slowest.elapsedMillis }])
})

test.each([
  ['in the other direction', 9, 'direction=BACKWARD'],
  ['over 1000 m on a track', 8, 'distance=1000'],
])(
  'a time %s is opened, reported and rejected without the run’s other times',
  async (_, segmentId, query) => {
    const service = await startOwnService()
    const [runner, captain] = [clientFor(service, 'runner'), clientFor(service, 'captain')]
    // Kept to show at the end that rejecting a time on one course leaves the usual board as it
    // was, even for the same run.
    const usual = await boardFor(captain, segmentId)
    const shown = async () => (await boardFor(runner, segmentId, `teamId=501&${query}`)).entries
    const first = (await shown()).find(({ currentUser }) => !currentUser)!
    const { trainResultId, elapsedMillis } = first
    const path = `/segments/${segmentId}/attempts/${trainResultId}/track?elapsedMillis=${elapsedMillis}`
    expect((await runner<AttemptTrack>('GET', path)).data.elapsedMillis).toBe(elapsedMillis)

    // Older apps don't say which of the run's times they mean. They may look at one, but not decide.
    const [older] = path.split('?')
    expect(await runner('GET', older!)).toMatchObject({ code: 200 })
    const decision = { teamId: 501, approve: false }
    const decide = `/segments/${segmentId}/reviews/${trainResultId}/decide`
    // This run has more than one effort on the segment's courses. Reading without a time falls
    // back to the first of them, but a decision could hit the wrong one, so it finds no attempt.
    expect(await captain('POST', decide, decision)).toMatchObject({ msg: 'segment-attempt-not-found' })

    await review(runner, segmentId, first, 'report')
    expect(await toReview(captain, segmentId)).toContainEqual(
      expect.objectContaining({ trainResultId, elapsedMillis, status: 'REPORTED' }),
    )
    await review(captain, segmentId, first, 'decide', { approve: false })
    expect((await shown()).map((entry) => entry.elapsedMillis)).not.toContain(elapsedMillis)
    expect((await boardFor(captain, segmentId)).entries).toEqual(usual.entries)
  },
)

test('runners who no longer join new segments stay on their boards', async () => {
  const service = await startOwnService()
  const [captain, member] = [clientFor(service, 'captain'), clientFor(service, 'member')]
  const joined = async () =>
    (await captain<TrainingSegment[]>('GET', '/segments')).data.flatMap((one) => (one.joined ? one.id : []))
  const before = await joined()
  // With an empty list, the comparisons below would hold even if membership were lost.
  expect(before.length).toBeGreaterThan(5)
  await captain('PATCH', '/user/display-preferences', { segmentAutoJoin: false })
  expect(await joined()).toEqual(before)

  const { data: routes } = await member<CommonRoute[]>('GET', '/routes/mine')
  const { data: route } = await member<RouteDetail>('GET', `/routes/mine/${routes[0]!.key}`)
  const { data: made } = await member<TrainingSegment>('POST', '/segments', {
    name: '新的一段',
    sourceTrainResultId: route.runs.at(-1)!.trainResultId,
    startDistanceMeters: 500,
    endDistanceMeters: 1500,
    representedTeamId: 501,
  })
  expect(made.id).toBeGreaterThan(0)
  // The new segment is missing from the captain's list because joining automatically is switched
  // off, while the older memberships remain.
  expect(await joined()).toEqual(before)
})

test('a drive home over a segment doesn’t count, and leaves the runner’s time on foot as it was', async () => {
  const FINISHED_BY_CAR = 15
  const service = await startOwnService()
  const [runner, captain] = [clientFor(service, 'runner'), clientFor(service, 'captain')]
  const board = () => boardFor(runner, FINISHED_BY_CAR)
  const onFoot = (await standing(runner, FINISHED_BY_CAR))!
  // The first held entry is the drive, which the board shows to its runner apart from the ranked
  // times.
  const [drive] = (await board()).held!
  expect(drive).toMatchObject({ status: 'IMPLAUSIBLE', currentUser: true })
  // Less than half of the time on foot: were it counted, it would replace the runner's standing at
  // once.
  expect(drive!.elapsedMillis).toBeLessThan(onFoot.millis / 2)

  await review(runner, FINISHED_BY_CAR, drive!, 'appeal')
  expect((await board()).held).toEqual([expect.objectContaining({ status: 'APPEALED' })])
  await review(captain, FINISHED_BY_CAR, drive!, 'decide', { approve: false })
  expect((await board()).held).toEqual([expect.objectContaining({ status: 'REVOKED' })])
  // Appeal and rejection are stored under activity and time together, so they touch the drive
  // alone.
  expect(await standing(runner, FINISHED_BY_CAR)).toEqual(onFoot)
})

test('a time that a manager has accepted stays on the board, whatever is pressed on pages that don’t show that yet', async () => {
  const FINISHED_BY_CAR = 15
  const service = await startOwnService()
  const [runner, captain, member] = [
    clientFor(service, 'runner'),
    clientFor(service, 'captain'),
    clientFor(service, 'member'),
  ]
  const [held] = (await boardFor(runner, FINISHED_BY_CAR)).held!
  // Compares times, because the runner has a slower standing here even while the held one is off
  // the board.
  const isOnBoard = async () => (await standing(runner, FINISHED_BY_CAR))?.millis === held!.elapsedMillis
  await review(runner, FINISHED_BY_CAR, held!, 'appeal')
  await review(captain, FINISHED_BY_CAR, held!, 'decide', { approve: true })
  expect(await isOnBoard()).toBe(true)

  // The appeal comes too late: it must not reopen the approved time, so the captain's next
  // decision is refused as already decided.
  await review(runner, FINISHED_BY_CAR, held!, 'appeal')
  expect(await review(captain, FINISHED_BY_CAR, held!, 'decide', { approve: false })).toMatchObject({
    msg: 'segment-attempt-decided',
  })
  // A report does reopen the matter, but leaves the approval in force until a manager decides
  // again. That is why the same rejection that was refused above now takes the time off the board.
  await review(member, FINISHED_BY_CAR, held!, 'report')
  expect(await isOnBoard()).toBe(true)

  await review(captain, FINISHED_BY_CAR, held!, 'decide', { approve: false })
  expect(await isOnBoard()).toBe(false)
})
