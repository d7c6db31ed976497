/*
 * Mounts the component against a started service, presses the first day it offers, and then reads
 * the schedule back to see on which day the session is stored. The stored session is skipped in
 * both cases; only what the page believes differs.
 */
import { mount } from '@vue/test-utils'
import { expect, onTestFinished, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { ScheduleData, TrainSet } from '@/lib/api/records'
import { mondayOf, shiftDateKey, todayKey } from '@/lib/time'
import MoveSession from './MoveSession.vue'

test.each([
  ['a session that the runner skipped can be moved', true, 1],
  ['a session that was skipped on another device meanwhile stays on its day', false, 0],
])('%s', async (_, isSkippedHere, days) => {
  const call = clientFor(await startService(), 'newcomer')
  await signPageInAs('newcomer')
  onTestFinished(signPageOut)
  // Next week's Monday keeps the whole week in the future, on whatever day the test runs.
  const monday = shiftDateKey(mondayOf(todayKey()), 7)
  const details = { name: '慢跑', activityType: 'RUN' }
  const { data: planned } = await call<TrainSet>('POST', '/schedule/trainset', { date: monday, details })
  const skipped = { ...planned, details: { ...planned.details, planSkipped: true } }
  await call('PUT', `/schedule/trainset/${planned.id}`, skipped)

  // Passing `planned` imitates a page that was loaded before the skip was stored.
  const wrapper = mount(MoveSession, { props: { plan: isSkippedHere ? skipped : planned } })
  onTestFinished(() => wrapper.unmount())
  const chips = () => wrapper.findAll('button')
  await expect.poll(() => chips().length).toBeGreaterThan(1)
  await chips()[0]!.trigger('click')
  // The button is enabled again once the request has ended, whether it worked or not.
  await expect.poll(() => chips()[0]!.attributes('disabled')).toBeUndefined()
  const range = `dateFrom=${monday}&dateTo=${shiftDateKey(monday, 6)}`
  const { data } = await call<ScheduleData>('GET', `/schedule/query?${range}`)
  // The first chip is Tuesday, so a move adds one day to Monday; a refused one adds none.
  expect(data.soloTrainSets.map(({ date }) => date.slice(0, 10))).toEqual([shiftDateKey(monday, days)])
})
