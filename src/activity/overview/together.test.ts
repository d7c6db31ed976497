/*
 * Mounts the panel about running together against a started test service and checks what it tells
 * different viewers. Runs and plans are first read from the service as the sample runner, then the
 * page is signed in as the person under test. One test links a late run to a team session and
 * expects the other participants; the others expect the reason for an empty list.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { sampleId, type SampleName } from '../../../service/people.ts'
import type { TrainResult, TrainResultItem, TrainSet } from '@/lib/api/records'
import { daysBetween, shiftDateKey, todayKey } from '@/lib/time'
import TogetherRun from './TogetherRun.vue'

afterEach(signPageOut)

const TEAM = 501

async function begin(person: SampleName) {
  const call = clientFor(await startService(), 'runner')
  // The range ends yesterday, so a run or plan of today can't be picked.
  const days = `dateFrom=${shiftDateKey(todayKey(), -21)}&dateTo=${shiftDateKey(todayKey(), -1)}`
  const { data } = await call<{ teamTrainSets: TrainSet[]; trainResults: TrainResultItem[] }>(
    'GET',
    `/team/schedule/query?teamId=${TEAM}&${days}`,
  )
  // The team's answer can hold records of several people, so only the sample runner's own runs are
  // kept, even if somebody else views the page.
  const runs = data.trainResults
    .map(({ trainResult }) => trainResult)
    .filter(({ userId, activityType }) => userId === sampleId.runner && activityType === 'RUN')
  await signPageInAs(person)
  return { call, runs, plans: data.teamTrainSets }
}
function show(record: TrainResult) {
  const page = mount(TogetherRun, { props: { record } })
  // Returns a function instead of the text, so that each poll reads the page again while answers
  // arrive.
  return () => page.text().replaceAll(/\s+/g, ' ')
}

test("a runner who does a team's session a day late sees who else did it", async () => {
  const { call, runs, plans } = await begin('runner')
  // Takes the first plan that has a run exactly one day later, such as a plan for the 3rd and a
  // run on the 4th. The time is cut off the run's date, since only days are compared.
  const [plan, late] = plans
    .map((one) => [one, runs.find(({ date }) => daysBetween(one.date, date.slice(0, 10)) === 1)] as const)
    .find(([, run]) => run)!
  const groupId = plan.details?.teamPlanGroups?.variants?.[0]!.id
  await call('PUT', `/team/trainset/${plan.id}/${groupId ? 'group' : 'join'}`, { groupId })
  await call('PUT', '/schedule/', { teamTrainSetId: plan.id, trainResultsIds: [late!.id] })

  // The record was read before the two writes, so the link to the plan is added here by hand.
  const text = show({ ...late!, correspondingTeamTrainSetId: plan.id })
  await expect.poll(text).toMatch(new RegExp(`同课表的人 ?\\d+ 人 · ${plan.details!.name}.*蒋山`))
})

test.each([
  ['runner', /这次训练没有关联团队课/],
  ['newcomer', /^一起跑 ?你还没有加入任何队伍$/],
] as const)('the %s reads why nobody is listed beside a run', async (person, reason) => {
  const { runs } = await begin(person)
  await expect.poll(show(runs[0]!)).toMatch(reason)
})
