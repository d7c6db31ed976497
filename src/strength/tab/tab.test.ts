import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { signInPage, signOutPage } from '../../../tests/support/client.ts'
import { callsOf } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { ScheduleData } from '@/lib/api/records'
import type { StrengthRecord } from '@/lib/api/strength'
import StrengthConditioningSection from './StrengthConditioningSection.vue'

beforeEach(() => void vi.setSystemTime('2026-12-23T12:00:00+08:00'))
afterEach(async () => {
  await signOutPage()
  vi.useRealTimers()
})

async function open() {
  const call = callsOf(await startService(), 'runner')
  await signInPage('runner')
  const tab = mount(StrengthConditioningSection, {
    global: { plugins: [createPinia()] },
    attachTo: document.body,
  })
  await expect.poll(() => tab.findAll('[data-plan-status]').length).toBeGreaterThan(0)
  return { call, tab }
}

test('what was done stays done as far as the list reaches, by the log or only by the watch', async () => {
  const { call, tab } = await open()
  const days = 'dateFrom=2026-10-26&dateTo=2026-12-22'
  const { soloTrainSets, trainResults } = (await call<ScheduleData>('GET', `/schedule/query?${days}`)).data
  const done = trainResults
    .filter(({ trainResult }) => trainResult.activityType === 'STRENGTH')
    .map(({ trainResult }) => trainResult.date.slice(0, 10))
  const expected = soloTrainSets
    .filter(({ details }) => details?.activityType === 'STRENGTH')
    .map(({ date }) => (done.includes(date) ? 'done' : 'missed'))
    .reverse()
  expect(expected.slice(-2)).toContain('done')
  const shown = () =>
    tab.findAll('details [data-plan-status]').map((row) => row.attributes('data-plan-status'))
  expect(shown()).toEqual(expected)

  const { data: records } = await call<StrengthRecord[]>('GET', '/strength/records?days=28')
  const watchOnly = done.filter((day) => day > '2026-11-25' && !records.some(({ date }) => date === day))
  await expect.poll(() => tab.text()).toContain(`课次${records.length + watchOnly.length}`)
})
