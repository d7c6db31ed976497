/*
 * Runs the card against a started service with two proposed plans, closes it, withdraws one plan
 * and checks that the card stays closed for the one that remains.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { planKeys, type PlanVersion } from '@/lib/api/generated-plans'
import { invalidate } from '@/lib/requests/read'
import { shiftDateKey, todayKey } from '@/lib/time'
import NextStep from './NextStep.vue'
import { useWeek } from './week'

// A Thursday: home only looks at proposals if a day of the week is still free.
beforeEach(() => void vi.setSystemTime('2026-12-24T12:00:00+08:00'))
// `setSystemTime` without fake timers replaces only `Date`, so the polls below wait in real time.
// `useRealTimers` gives the next test the true date back.
afterEach(async () => {
  await signPageOut()
  vi.useRealTimers()
})

test('a closed card about proposed days doesn’t return if one of their plans is withdrawn', async () => {
  const call = clientFor(await startService(), 'friend')
  await call('POST', '/sample/plans', { pace: 0 })
  const plans = async () => (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data
  // The plans start 8 days apart. Each job is awaited until its plan is listed, so the second is
  // requested only after the first exists.
  for (const [made, daysUntilStart] of [0, 8].entries()) {
    const startDate = shiftDateKey(todayKey(), daysUntilStart)
    const raceDate = shiftDateKey(startDate, 70)
    const wanted = { startDate, raceDate, raceProject: '半程马拉松', weeklyTrainableDays: 3 }
    await call('POST', '/ai/plan-skeletons/jobs', wanted)
    await expect.poll(async () => (await plans()).length).toBe(made + 1)
  }
  // Takes the list to be newest first; `first` is the plan that starts today.
  const [later, first] = await plans()
  for (const { id } of [later!, first!]) await call('POST', `/ai/generated-plans/${id}/propose`)

  await signPageInAs('friend')
  // `useWeek` is called in `setup`, so that it runs inside a component, as it would on the page.
  const card = mount({
    setup() {
      const week = useWeek()
      return () => h(NextStep, { week })
    },
  })
  await expect.poll(() => card.text()).toMatch(/\d+ 天待确认/)
  await card.get('[aria-label=关闭]').trigger('click')
  expect(card.text()).not.toContain('待确认')
  await call('DELETE', `/ai/generated-plans/${first!.id}/proposals`)
  // The plan was withdrawn by the test's own client, so the page has to be told to read again.
  // Otherwise the last check would only see the old proposals.
  await invalidate(...planKeys.proposals)
  expect(card.text()).not.toContain('待确认')
})
