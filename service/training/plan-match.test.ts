/*
 * Checks how a run is paired with a planned session, through the service's requests and by reading
 * the diary behind them. Each test calls `begin`, which starts a service of its own, leaves the
 * runner's last linked run without its session and returns helpers that share that one world. The
 * tests then confirm, refuse, link or change through requests, and look at both sides: the match
 * as the service reports it, and the link and session as the diary stores them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import type { ActivityPlanMatch, PlanMatchAction } from '../../src/lib/api/plan-match.ts'
import type { TrainResult, TrainResultItem } from '../../src/lib/api/records.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { sampleId } from '../people.ts'
import { activityWithId, changeActivity, diaryOf, trainSetWithId, type Diary } from './diary.ts'
import { moveSessionBeforeLastRun } from './plan-match.ts'

// Without fake timers, this replaces only the date, so the service's real timers keep running. The
// run of 22 December is then one day old, well within the 30 days in which its match can still be
// decided.
beforeEach(() => void vi.setSystemTime('2026-12-23T12:00:00+08:00'))
afterEach(() => void vi.useRealTimers())

async function begin() {
  const service = await startOwnService()
  const diary = diaryOf(service.world, sampleId.runner)
  // This has to come before the first request: it clears the run's link and moves the session one
  // day back, which is what makes the match an open question.
  const { activityId, sessionId } = moveSessionBeforeLastRun(diary)
  const call = clientFor(service, 'runner')
  const matchOf = async (id: number) =>
    (await call<ActivityPlanMatch>('GET', `/statistic/train/${id}/plan-match`)).data
  // Fetches the current revision before each decision, since it changes whenever the match does.
  // `body` is spread last, so a test can send an outdated revision by naming its own.
  const say = async (body: Partial<PlanMatchAction>) => {
    const { revision } = await matchOf(activityId)
    return call<ActivityPlanMatch>('POST', `/statistic/train/${activityId}/plan-match`, { revision, ...body })
  }
  const isPending = async () => {
    const { data } = await call<ActivityPlanMatch[]>('GET', '/statistic/train/plan-match/pending')
    return data.some((match) => match.activityId === activityId)
  }
  // Looks the activity up anew at each call, so that it shows the link as it stands after the
  // latest request.
  const link = () => activityWithId(diary, activityId)!.item.trainResult.correspondingTrainSetId
  return { call, diary, activityId, sessionId, matchOf, say, isPending, link }
}

/**
 * The name alone could also find a session that has passed, so the search starts at the day to
 * which the clock is set. A name that isn't in the plan from then on makes the caller fail on
 * `undefined`.
 */
const nextSession = ({ trainSets }: Diary, name: string) =>
  trainSets.find(({ date, details }) => date >= '2026-12-23' && details?.name === name)!

test('a run on the day after a missed session is linked to it only after the runner has confirmed the match', async () => {
  const { diary, activityId, sessionId, matchOf, say, isPending, link } = await begin()
  expect(await matchOf(activityId)).toMatchObject({
    band: 'REVIEW',
    confirmed: false,
    plan: { id: sessionId, date: shiftDateKey('2026-12-22', -1) },
  })
  expect(await isPending()).toBe(true)

  const { data } = await say({ action: 'CONFIRM', planId: sessionId })
  // The band was REVIEW while the session was only a suggestion; the same good fit becomes AUTO
  // once a link exists.
  expect(data).toMatchObject({ band: 'AUTO', confirmed: true, notificationPending: false })
  expect(link()).toBe(sessionId)
  expect(trainSetWithId(diary, sessionId)).toMatchObject({ completionPercentage: 100 })
  expect(await isPending()).toBe(false)
})

// The columns are the run's description, whether the session is still offered to the next day's
// run, the share of the planned distance, and links set by hand. A run holds back the session of
// its own day only if it is like it and free: 0.3 of the distance is too unlike, and a team's run
// or an unplanned one is already accounted for.
test.each<[string, boolean, number, Partial<TrainResult>]>([
  ['a run like it', false, 1, {}],
  ['only a short jog', true, 0.3, {}],
  ['a run that belongs to a team’s session', true, 1, { correspondingTeamTrainSetId: 7 }],
  ['a run that the runner has marked as unplanned', true, 1, { markedUnplanned: true }],
])(
  'if there was %s on the day of a missed session, is the next day’s run offered for it? %s',
  async (_, isOffered, share, links) => {
    const { call, diary, activityId, sessionId, matchOf, isPending } = await begin()
    const { date, details } = trainSetWithId(diary, sessionId)!
    const distanceKm = share * treeDistanceKm(details!.trainTask)
    const run = { date: `${date}T07:00`, activityType: 'RUN', distanceKm }
    const { data } = await call<TrainResultItem>('POST', '/statistic/train/manual', run)
    // The links are written straight into the diary, and before the match is read, because the
    // match is worked out from the diary at each request.
    changeActivity(diary, activityWithId(diary, data.trainResult.id)!, links)
    expect((await matchOf(activityId)).plan?.id === sessionId).toBe(isOffered)
    expect(await isPending()).toBe(isOffered)
  },
)

test('linking a run to a session in the calendar, or unlinking it, also changes the match shown with the run', async () => {
  const { call, activityId, sessionId, matchOf, isPending } = await begin()
  const pairing = { soloTrainSetId: sessionId, trainResultsIds: [activityId] }
  await call('PUT', '/schedule/', pairing)
  // A link to a session of another day counts as confirmed by itself, without a recorded verdict.
  expect(await matchOf(activityId)).toMatchObject({ confirmed: true, plan: { id: sessionId } })
  await call('DELETE', '/schedule/match', pairing)
  expect(await matchOf(activityId)).toMatchObject({ confirmed: false })
  // After unlinking them, the runner isn't asked whether they belong together.
  expect(await isPending()).toBe(false)
})

test('a run can count as unplanned, or as different from the session that it belongs to', async () => {
  const { diary, activityId, sessionId, matchOf, say, link } = await begin()
  const { data } = await say({ action: 'UNPLANNED' })
  expect(data).toMatchObject({ plan: null, notificationPending: false })
  // The link is `undefined`, not null: null would mean that a link had been removed, and here
  // there was none to remove.
  expect([link(), trainSetWithId(diary, sessionId)?.correspondingTrainResultId]).toEqual([undefined, null])

  // Takes the latest session that was run but less than 80% completed; null and 0 are passed over.
  // Its run is linked on the same day, so the poor fit shows as CHANGE, without a confirmation and
  // without a question to the runner.
  const cutShort = diary.trainSets.filter(({ completionPercentage: done }) => done && done < 80).at(-1)!
  const match = await matchOf(cutShort.correspondingTrainResultId!)
  expect(match).toMatchObject({ band: 'CHANGE', confirmed: false, notificationPending: false })
  expect(await matchOf(activityId)).toMatchObject({ alternatives: expect.any(Array) })
})

test('a runner can record only once what they did instead of a session, and the session itself stays as planned', async () => {
  const { diary, sessionId, say, link } = await begin()
  const planned = trainSetWithId(diary, sessionId)!.details
  const change = { action: 'CHANGE', planId: sessionId, details: { name: '只跑了一半' } }
  const { data } = await say(change)
  expect(data).toMatchObject({
    changed: true,
    canChange: false,
    originalPlan: { details: planned },
    changedPlan: { name: '只跑了一半' },
  })
  expect(link()).toBe(sessionId)
  // What was done instead is kept with the verdict, so the calendar's session must still equal the
  // details read before the request.
  expect(trainSetWithId(diary, sessionId)!.details).toEqual(planned)
  expect(await say(change)).toMatchObject({ code: 400, msg: 'plan-match-already-changed' })
})

// Each body is built by a function because the ids exist only once `begin` has run. The order of
// the checks matters: the strength session fails for its sport before its date is looked at, while
// the 2500 m session must lie within two days of the run, or it would be refused for its date
// instead of for not being the suggested one.
test.each<[string, (diary: Diary, sessionId: number) => Partial<PlanMatchAction>]>([
  ['plan-match-stale', (_, planId) => ({ action: 'CONFIRM', planId, revision: 'of yesterday' })],
  ['plan-match-invalid-plan', () => ({ action: 'SELECT', planId: 7 })],
  ['plan-match-invalid-plan', (diary) => ({ action: 'SELECT', planId: nextSession(diary, '下肢力量').id })],
  ['plan-match-invalid-plan', (_, planId) => ({ action: 'SELECT', planId, teamId: 3 })],
  [
    'plan-match-invalid-plan',
    (diary) => ({ action: 'CONFIRM', planId: nextSession(diary, '4 × 2500 米').id }),
  ],
  [
    'plan-match-outside-date-window',
    (diary) => ({ action: 'SELECT', planId: nextSession(diary, '春季马拉松').id }),
  ],
  ['invalid-request', (_, planId) => ({ action: 'CHANGE', planId })],
  ['invalid-request', (_, planId) => ({ action: 'FORGET', planId })],
])('an invalid decision about a run’s session is refused with %s', async (code, saying) => {
  const { diary, sessionId, say, link } = await begin()
  expect(await say(saying(diary, sessionId))).toMatchObject({ code: 400, msg: code })
  // A refused decision must leave the run as it was, without a link.
  expect(link()).toBe(undefined)
})
