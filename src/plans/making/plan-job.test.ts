/*
 * Runs the plan job against a started service, through the same calls that a page makes. `open`
 * gives consent, sets how the sample service makes plans, signs the page in and then creates the
 * job, so each test begins with a runner who may ask for a plan. Later pages share the runner and
 * what the device has saved, but not the state in memory.
 */
import { afterEach, expect, test } from 'vitest'
import { effectScope } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { PlanRequest } from '@/lib/api/generated-plans'
import type { RecentJob } from '@/lib/api/jobs'
import { shiftDateKey, todayKey } from '@/lib/time'
import { createPlanJob } from './plan-job'

afterEach(signPageOut)

const request = (): PlanRequest => ({
  startDate: todayKey(),
  raceDate: shiftDateKey(todayKey(), 70),
  raceProject: '10 公里',
  weeklyTrainableDays: 5,
})

async function open(manner: object) {
  const call = clientFor(await startService(), 'runner')
  await call('POST', '/user/consents', { consentType: 'AI_DATA_PROCESSING', granted: true })
  await call('POST', '/sample/plans', { pace: 0, ...manner })
  await signPageInAs('runner')
  return { call, ...newPage() }
}
const recentJobs = async (call: ReturnType<typeof clientFor>) =>
  (await call<RecentJob[]>('GET', '/jobs?jobType=plan_skeleton')).data
/** A page that has just been loaded */
function newPage() {
  // The scope stands in for a page: stopping it runs the job's `onScopeDispose`, which ends the
  // following. `createPlanJob` is called directly because `usePlanJob` would hand every page the
  // same state.
  const page = effectScope()
  return { job: page.run(createPlanJob)!, close: () => page.stop() }
}

test('a runner who sees a plan fail may try again in a minute, or at once if they can correct the failure', async () => {
  const { call, job } = await open({})
  expect(await job.start({ ...request(), availableWeekdays: [1, 2, 3, 4, 5], qualityWeekdays: [2, 3] })).toBe(
    true,
  )
  await expect.poll(() => job.error).toMatch(/\S/)
  expect([job.isGenerating, job.retrySecondsLeft]).toEqual([false, 0])

  await call('POST', '/sample/plans', { failure: 'model-timeout' })
  expect(await job.start(request())).toBe(true)
  await expect.poll(() => job.error).toMatch(/^这次没排出来.*（60 秒后才能再试）$/)
  // During the pause, `start` returns false before it sends anything.
  expect(await job.start(request())).toBe(false)
})

test('if a plan is already being made, it is followed, and no second one is started', async () => {
  const { call, job } = await open({ ahead: 1, pace: 0.2 })
  await call('POST', '/sample/cut', { path: '/ai/plan-skeletons/jobs', times: 1 })
  expect(await job.start(request())).toBe(true)
  // This page has no job id in memory, so it has to learn of the running job from the service.
  expect(await newPage().job.start(request())).toBe(true)
  expect(await recentJobs(call)).toHaveLength(1)
})

test('a failure while the page was closed is shown when the runner comes back, and only once', async () => {
  const { call, job, close } = await open({ failure: 'model-timeout', pace: 0.01 })
  await job.start(request())
  close()
  await expect.poll(async () => (await recentJobs(call))[0]?.status).toBe('FAILED')
  const { job: later } = newPage()
  // No job is running now, so `resume` follows the saved id with a null status. `fail` therefore
  // starts no pause and the text has no countdown. It also removes the saved job, which is why the
  // next page finds nothing.
  await later.resume()
  await expect.poll(() => later.error).toBe('这次没排出来，是我们这边的问题，可以再试一次。')
  const { job: evenLater } = newPage()
  expect(await evenLater.resume()).toBe(false)
  expect(evenLater.error).toBe('')
})

test('if canceling fails, the page still shows the plan as being made', async () => {
  const { call, job } = await open({ ahead: 1, pace: 0.2 })
  await job.start(request())
  await call('POST', '/sample/refuse', { path: '*/cancel', msg: 'busy', times: 1 })
  await job.cancel()
  // Without an answer to the cancel request, `cancel` returns before it discards the job. The
  // refusal applies once, so the second attempt gets through.
  expect([job.isGenerating, job.notice]).toEqual([true, ''])
  await job.cancel()
  expect(job.isGenerating).toBe(false)
  expect(job.notice).toMatch(/^已取消生成/)
})
