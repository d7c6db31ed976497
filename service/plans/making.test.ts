/*
 * Runs plan jobs over HTTP against a service started for each case, then compares what the job
 * reports with what it saves. A request either is refused at once with code 400 or returns a job
 * id, whose status, events, stream and error are read afterwards. The setup in `begin` must come
 * first, because it gives consent and takes the waiting out of plan making. Cases that need a
 * queue or a different request change those settings themselves.
 */
import { expect, test } from 'vitest'
import type { BlockCompletion, GeneratedPlanRecord, PlanRequest } from '../../src/lib/api/generated-plans.ts'
import type { JobEvent, JobStatus } from '../../src/lib/api/jobs.ts'
import { parsePlanSkeleton } from '../../src/lib/api/plan-skeleton.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId, todayOf } from '../people.ts'
import { startSignInSession } from '../sign-in-sessions.ts'

async function begin() {
  const service = await startOwnService()
  const call = clientFor(service, 'veteran')
  const today = todayOf(service.world, sampleId.veteran)
  const { token } = startSignInSession(service.world, sampleId.veteran)
  // The race is 77 days ahead, eleven weeks, so it lies beyond one block of at most 8 weeks and a
  // second block is needed to reach it.
  const marathon: PlanRequest = {
    startDate: today,
    raceDate: shiftDateKey(today, 77),
    raceProject: '全程马拉松',
    weeklyTrainableDays: 6,
    wantsEliteCasebook: false,
  }
  // Every pause between steps is multiplied by this pace, so 0 lets a job run through without
  // waiting.
  await call('POST', '/sample/plans', { pace: 0 })
  await call('POST', '/user/consents', { type: 'AI_DATA_PROCESSING', version: '1', granted: true })
  // Fields in `request` replace those of `marathon`, and an explicit `undefined` does so too,
  // which is how a case drops the race date.
  const ask = (request: Partial<PlanRequest> = {}) =>
    call<{ jobId: string }>('POST', '/ai/plan-skeletons/jobs', { ...marathon, ...request })
  const statusOf = async (jobId: string) => (await call<JobStatus>('GET', `/jobs/${jobId}/status`)).data
  // A failed job ends the polling as well, so callers that need a plan must check the result
  // themselves.
  async function endOf(jobId: string) {
    await expect.poll(async () => (await statusOf(jobId)).status).toMatch(/FINISHED|FAILED/)
    return statusOf(jobId)
  }
  const listen = (jobId: string) =>
    fetch(`${service.url}/api/jobs/${jobId}/stream`, { headers: { Authorization: `Bearer ${token}` } })
  return { call, ask, endOf, listen, marathon }
}

/**
 * The third part is the step: `plan.skeleton.week_ready` gives `week_ready`.
 */
const namesOf = (events: JobEvent[]) => events.map(({ eventType }) => eventType.split('.')[2])

test('a plan is made week by week, and its next block continues it', async () => {
  const { call, ask, endOf, marathon } = await begin()
  const { data: job } = await ask()
  const { resultId } = await endOf(job.jobId)
  const { data: events } = await call<JobEvent[]>('GET', `/jobs/${job.jobId}/events`)
  const names = namesOf(events)
  expect(names.filter((name) => name === 'week_ready').length).toBeLessThanOrEqual(8)
  expect([names[0], names.at(-1)]).toEqual(['profile_ready', 'validated'])
  // Asking for what follows the second-to-last event must return just the last one, as a client
  // does when it resumes.
  const { data: later } = await call<JobEvent[]>(
    'GET',
    `/jobs/${job.jobId}/events?afterSeq=${events.at(-2)!.id}`,
  )
  expect(namesOf(later)).toEqual(['validated'])

  const planOf = async (id: unknown) =>
    parsePlanSkeleton(
      (await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${String(id)}`)).data.planResultJson,
    )!
  const plan = await planOf(resultId)
  const { data: block } = await call<BlockCompletion>(
    'GET',
    `/ai/plan-skeletons/block-completion?planId=${resultId}`,
  )
  expect(block).toMatchObject({ raceInThisBlock: false, nextFirstWeekNumber: plan.weeks.length + 1 })
  // The race date stays that of `marathon`; only the start, week number and earlier days move on,
  // so this block can run up to the race.
  const { data: next } = await ask({
    startDate: block.nextBlockStartDate!,
    firstWeekNumber: block.nextFirstWeekNumber,
    arcDesign: block.arcDesign,
    previousBlockPlan: block.days,
  })
  const last = await planOf((await endOf(next.jobId)).resultId)
  expect(last.weeks[0]!.week).toBe(plan.weeks.length + 1)
  expect(last.weeks.at(-1)!.days.map(({ date }) => date)).toContain(marathon.raceDate)
})

// 3:14:30 is 11670 seconds, or 276.6 per kilometre, which rounds to the 277 that is sent, so the
// entered time is kept. 3:05:00 would be about 263, so the time comes from the pace instead: 277 ×
// 42.195 is about 3:14:48, shown as 3:15:00.
test.each([
  ['exactly as the runner has entered it for this race', '3:14:30', '3:14:30'],
  ['as it follows from the pace, if the runner has another goal', '3:05:00', '3:15:00'],
])('while a plan is made, its target time is shown %s', async (_, targetResult, shown) => {
  const { call, ask, endOf, marathon } = await begin()
  const race = { targetRaceName: '春马', targetRaceDate: marathon.raceDate, distanceKm: 42.195, targetResult }
  await call('PUT', '/ai/athlete-profile/races/mine', race)
  // The form only sends the pace, in whole seconds.
  const { data: job } = await ask({ targetPaceSecPerKm: 277 })
  await endOf(job.jobId)
  const { data: events } = await call<JobEvent[]>('GET', `/jobs/${job.jobId}/events`)
  const target = { label: '目标', value: `全程马拉松 目标 ${shown}` }
  expect(events[0]!.payloadJson).toMatchObject({ profileFacts: expect.arrayContaining([target]) })
})

test('the stream about a plan in the making sends each event once, and ends with the result', async () => {
  const { call, ask, endOf, listen } = await begin()
  // Holding the job in the queue keeps it running while the second request is refused and the
  // stream is opened. Each of the two plans ahead then takes 60 ms.
  await call('POST', '/sample/plans', { pace: 0.01, ahead: 2, waitsAt: 'queue' })
  const { data: job } = await ask()
  expect(await ask()).toMatchObject({ code: 400, msg: 'plan-skeleton-already-running' })
  const line = await listen(job.jobId)
  // No step has an empty name, so this releases the job.
  await call('POST', '/sample/plans', { waitsAt: '' })
  const stream = await line.text()
  const { resultId } = await endOf(job.jobId)
  const ids = [...stream.matchAll(/^id: (\d+)$/gm)].map(([, id]) => Number(id))
  // A repeated id would make the lists differ in length, and a late one in order.
  expect(ids).toEqual([...new Set(ids)].sort((one, other) => one - other))
  expect(stream).toMatch(/event: status\ndata: .*"aheadCount":2/)
  // A blank line separates the events of a stream, so the last block is the final event.
  expect(stream.trim().split('\n\n').at(-1)).toContain(`"resultId":${resultId}`)
})

test.each<[string, Partial<PlanRequest>]>([
  ['race-date-before-start-date', { raceDate: '2020-01-05' }],
  ['skeleton-span-too-long', { raceDate: '2099-01-04' }],
  ['race-project-required', { raceProject: '铁人三项' }],
  ['invalid-goal-weeks', { raceDate: undefined, goal: 'BASE', goalWeeks: 40 }],
  ['invalid-weekly-trainable-days', { weeklyTrainableDays: 0 }],
  ['available-weekdays-exceed-trainable-days', { weeklyTrainableDays: 2, availableWeekdays: [1, 3, 5] }],
  ['quality-weekdays-outside-available', { availableWeekdays: [1, 3], qualityWeekdays: [5] }],
  ['invalid-target-pace', { targetPaceSecPerKm: 20 }],
])('an invalid request for a plan is refused with %s', async (msg, request) => {
  const { ask } = await begin()
  expect(await ask(request)).toMatchObject({ code: 400, msg })
})

test('if no week can fulfil all wishes together, making the plan fails with an explanation', async () => {
  const { call, ask, endOf } = await begin()
  const profile = { trainable: true, maxSessions: 1, maxDurationMin: 45 }
  // The request itself is accepted; the conflict only ends the job once the phases have been
  // reported.
  const { data: job } = await ask({ dayProfiles: { 2: profile, 4: profile, 7: profile } })
  expect(await endOf(job.jobId)).toMatchObject({ status: 'FAILED', updatedReason: 'CONSTRAINT_CONFLICT' })
  const { data } = await call('GET', `/jobs/${job.jobId}/error`)
  expect(data).toMatchObject({
    errorJson: { code: 'CONSTRAINT_CONFLICT', message: expect.stringMatching('45') },
  })
})
