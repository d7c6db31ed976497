import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { defineComponent, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { scheduleApi } from '@/lib/api/schedule'
import { useScheduleStore } from '@/training/schedule'
import { mondayOf, shiftDateKey, todayKey } from '@/lib/time'
import { callsOf } from '../../tests/support/people.ts'
import { signInPage } from '../../tests/support/client.ts'
import { startService } from '../../tests/support/service.ts'
import { provideTrainingList } from './training-list'

async function openList() {
  const service = await startService()
  setActivePinia(createPinia())
  await signInPage('veteran')
  const ask = vi.spyOn(scheduleApi, 'querySchedule')
  let list!: ReturnType<typeof provideTrainingList>
  mount(
    defineComponent(() => {
      list = provideTrainingList()
      return () => h('p')
    }),
  )
  await vi.waitFor(() => expect(list.blocks.value[0]!.isLoaded).toBe(true))
  const askedFor = () => ask.mock.calls.splice(0).map(([{ dateFrom }]) => dateFrom)
  return { list, askedFor, veteran: callsOf(service, 'veteran') }
}

const thisMonday = mondayOf(todayKey())
const weeksAgo = (weeks: number) => shiftDateKey(thisMonday, -7 * weeks)

test('going back asks only for what is missing, and a change only for its own weeks', async () => {
  const { list, askedFor } = await openList()
  expect(askedFor()).toEqual([weeksAgo(3)])

  await list.reach(weeksAgo(260))
  expect(list.weeksBack.value).toBe(261)
  expect(askedFor()).toEqual([weeksAgo(263)])
  expect(list.entries.value.some(({ date }) => date >= weeksAgo(260) && date < weeksAgo(259))).toBe(true)

  useScheduleStore().clearCache(true, [weeksAgo(261)])
  await vi.waitFor(() => expect(askedFor()).toEqual([weeksAgo(263)]))
  useScheduleStore().clearCache()
  await vi.waitFor(() => expect(list.isLoading.value).toBe(false))
  expect(askedFor()).toHaveLength(2)
})

test('half-typed years and days to come lead nowhere', async () => {
  const { list, askedFor } = await openList()
  askedFor()
  await list.jumpToDate('0202-03-05')
  await list.goToMonth('0202-03')
  await list.jumpToDate(weeksAgo(-1))
  expect(list.weeksBack.value).toBe(4)
  expect(askedFor()).toEqual([])
})

test('a refresh that fails keeps the weeks that were loaded', async () => {
  const { list, veteran } = await openList()
  const count = list.entries.value.length
  await veteran('POST', '/sample/refuse', { path: '/schedule/query', msg: 'internal-error' })
  useScheduleStore().clearCache()
  await vi.waitFor(() => expect(list.blocks.value[0]!.error).toBeTruthy())
  expect(list.blocks.value[0]!.isLoaded).toBe(true)
  expect(list.entries.value).toHaveLength(count)
})
