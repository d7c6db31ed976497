/*
 * Mounts the strength section for a signed-in sample runner and compares what it shows with what
 * the same runner's API calls return. `open` is the common path: it starts the service, lets a
 * test prepare data through `call`, signs the page in and only then mounts, so that the first
 * reads already find that data. Reads finish after mounting, which is why the tests poll before
 * they compare. The clock is set before each test, because the range of days and the split into
 * past and coming sessions depend on today.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SampleName } from '../../../service/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { GeneratedPlanRecord, PlanVersion } from '@/lib/api/generated-plans'
import { parsePlanSkeleton } from '@/lib/api/plan-skeleton'
import type { ScheduleData } from '@/lib/api/records'
import type { StrengthRecord } from '@/lib/api/strength'
import { planSessionPanel } from '@/plans/session/open'
import PlanSessionDesk from '@/plans/session/PlanSessionDesk.vue'
import { invalidateTraining } from '@/training/reading'
import { aiStrengthSessions } from '@/training/strength/ai-sessions'
import StrengthLogForm from '../log/StrengthLogForm.vue'
import NextStrengthSession from './NextStrengthSession.vue'
import StrengthConditioningSection from './StrengthConditioningSection.vue'

beforeEach(() => void vi.setSystemTime('2026-12-23T12:00:00+08:00'))
afterEach(async () => {
  await signPageOut()
  vi.useRealTimers()
})

type Call = ReturnType<typeof clientFor>

async function open(person: SampleName = 'runner', prepare?: (call: Call) => Promise<unknown>) {
  const call = clientFor(await startService(), person)
  await prepare?.(call)
  await signPageInAs(person)
  const tab = mount(StrengthConditioningSection, {
    attachTo: document.body,
  })
  return { call, tab }
}

test('a past session is marked as done if the runner has logged it, or if only the watch has recorded it', async () => {
  const { call, tab } = await open()
  await expect.poll(() => tab.findAll('[data-plan-status]').length).toBeGreaterThan(0)
  // The past days that the section covers: 2026-12-23 is a Wednesday, its week begins on
  // 2026-12-21, eight weeks before that is 2026-10-26, and the 22nd is yesterday.
  const days = 'dateFrom=2026-10-26&dateTo=2026-12-22'
  const { soloTrainSets, trainResults } = (await call<ScheduleData>('GET', `/schedule/query?${days}`)).data
  const done = trainResults
    .filter(({ trainResult }) => trainResult.activityType === 'STRENGTH')
    .map(({ trainResult }) => trainResult.date.slice(0, 10))
  // The section lists past sessions with the day nearest to today first, hence the `reverse`.
  const expected = soloTrainSets
    .filter(({ details }) => details?.activityType === 'STRENGTH')
    .map(({ date }) => (done.includes(date) ? 'done' : 'missed'))
    .reverse()
  // After the reversal the last two are the oldest. One of them must be done, or the comparison
  // below would prove nothing about results from that far back.
  expect(expected.slice(-2)).toContain('done')
  const shown = () =>
    tab.findAll('details [data-plan-status]').map((row) => row.attributes('data-plan-status'))
  // The remaining past rows only appear after this click, and the comparison needs them all.
  await tab
    .findAll('details button')
    .find((button) => button.text().startsWith('展开其余'))!
    .trigger('click')
  expect(shown()).toEqual(expected)

  const { data: records } = await call<StrengthRecord[]>('GET', '/strength/records?days=28')
  // The 28 days up to 2026-12-23 begin on 2026-11-26, so the 25th itself is excluded. Days that
  // have a log are dropped, because the count below would otherwise include them twice.
  const watchOnly = done.filter((day) => day > '2026-11-25' && !records.some(({ date }) => date === day))
  await expect.poll(() => tab.text()).toContain(`课次${records.length + watchOnly.length}`)
})

test('a session that only the watch recorded can still be logged set by set', async () => {
  // Replaces the date from `beforeEach`. It comes before `open`, so that the section mounts with
  // this day as today.
  vi.setSystemTime('2026-11-25T12:00:00+08:00')
  const { call, tab } = await open()
  // 63 is (8 + 1) × 7, the number of days for which the section reads logs itself.
  const { data: logs } = await call<StrengthRecord[]>('GET', '/strength/records?days=63')
  // A row shows only the day of the month. `2026-11-05` gives `05`, and `Number` on both sides
  // makes a leading zero irrelevant.
  const isLogged = (day: string) => logs.some(({ date }) => Number(date.slice(8)) === Number(day))
  const done = () =>
    tab.findAll('details [data-plan-status="done"]').map((row) => ({
      isLogged: isLogged(row.find('.figure').text()),
      mayLog: row.find('[aria-label^="记录"]').exists(),
    }))
  // Waits until some done rows offer logging and others don't. Before the logs have loaded,
  // `mayLog` is false for every done session, so the set can't reach two values and the next check
  // can't run too early.
  await expect.poll(() => new Set(done().map(({ mayLog }) => mayLog)).size).toBe(2)
  expect(done().every((one) => one.mayLog !== one.isLogged)).toBe(true)
})

/** Has a plan with strength training made, and returns its id. */
async function makePlan(call: Call): Promise<number> {
  const wanted = { startDate: '2026-12-23', raceDate: '2027-03-07', raceProject: '半程马拉松' }
  await call('POST', '/sample/plans', { pace: 0 })
  await call('POST', '/ai/plan-skeletons/jobs', { ...wanted, weeklyTrainableDays: 6, wantsStrength: true })
  const versions = async () => (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  // The plan is made by a job, so its version may appear some time after the request returns.
  // Exactly one is expected, which lets the next line take the first.
  await expect.poll(versions).toHaveLength(1)
  return (await versions())[0]!.id
}

test('a session that the runner planned on a day of the coach’s strength training links to his, and is logged with his exercises', async () => {
  // Filled while `open` prepares the data, and read once the tab is mounted.
  let exercise = ''
  const { tab } = await open('weilai', async (call) => {
    const { data } = await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${await makePlan(call)}`)
    const [session] = aiStrengthSessions(parsePlanSkeleton(data.planResultJson))
    // The name of the first one is in a field of the log.
    exercise = session!.exercises[1]!.name
    const details = { setType: 'SINGLE', activityType: 'STRENGTH', name: '力量' }
    await call('POST', '/schedule/trainset', { date: session!.date, details })
  })
  const link = () => tab.findAll('button').find((button) => /^AI 第 \d+ 周$/.test(button.text()))
  await expect.poll(link).toBeDefined()
  await link()!.trigger('click')
  // The click leaves its request in the shared `planSessionPanel`. Only the section is mounted
  // here, so the test hands the request to a desk itself.
  const request = planSessionPanel.request.value!
  const desk = mount(PlanSessionDesk, { props: { request }, attachTo: document.body })
  await expect.poll(() => document.querySelector('[role="dialog"]')?.textContent).toContain(exercise)
  desk.unmount()

  // Takes the plan that the section gave to its own child, so the form is opened with the session
  // as the page knows it.
  const { plan } = tab.findComponent(NextStrengthSession).props()
  const log = mount(StrengthLogForm, { props: { request: { plan } } })
  await expect.poll(() => log.text()).toContain(exercise)
})

test('strength sessions of the coach’s plan are offered until they are in the calendar', async () => {
  const { call, tab } = await open('weilai', makePlan)
  const offered = () => tab.findAll('[aria-label="AI 力量安排"] li').length
  await expect.poll(offered).toBeGreaterThan(0)
  // Kept from before the plan is applied, because the offers are gone when the total is checked at
  // the end.
  const count = offered()
  await tab
    .findAll('button')
    .find((button) => button.text() === '放进日历')!
    .trigger('click')
  await expect.poll(() => tab.text()).toContain('去日历确认')
  const [{ id }] = (await call<[PlanVersion]>('GET', '/ai/plan-skeletons')).data
  // Applies the plan through the API instead of the calendar. The page doesn't learn of that by
  // itself, so its training data is invalidated before the offers are expected to disappear.
  await call('POST', `/ai/generated-plans/${id}/apply`)
  await invalidateTraining()
  await expect.poll(offered).toBe(0)
  expect(tab.text()).toContain(`已排 ${count} 节`)
  expect(tab.text()).toMatch(/AI 第 \d+ 周/)
})
