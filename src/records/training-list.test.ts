/*
 * Runs the list of records against a started test service and steers it through the object that
 * `provideTrainingList` returns. `openList` waits until the first blocks are loaded; after that
 * the tests look at the list's state and at the start days of the blocks that were asked for.
 * Answers arrive later and are polled, while state that changes at once is read directly.
 */
import { mount } from '@vue/test-utils'
import { defineComponent, h, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { scheduleApi } from '@/lib/api/schedule'
import { invalidateTraining, trainingBlockAt } from '@/training/reading'
import { mondayOf, shiftDateKey, todayKey } from '@/lib/time'
import { clientFor } from '../../tests/support/people.ts'
import { signPageInAs } from '../../tests/support/client.ts'
import { startService } from '../../tests/support/service.ts'
import RecordsList from './RecordsList.vue'
import { provideTrainingList } from './training-list'

async function openList() {
  const service = await startService()
  await signPageInAs('veteran')
  const ask = vi.spyOn(scheduleApi, 'querySchedule')
  let list!: ReturnType<typeof provideTrainingList>
  mount(
    defineComponent(() => {
      // `provide` needs a component's setup, so a bare component hosts the list. Mounting runs the
      // setup at once, so `list` is assigned before the next statement.
      list = provideTrainingList()
      return () => h('p')
    }),
  )
  await expect.poll(() => list.blocks.value.every(({ isLoaded }) => isLoaded)).toBe(true)
  // Emptying the recorded calls makes each use return only the requests since the previous one.
  const askedFor = () => ask.mock.calls.splice(0).map(([{ dateFrom }]) => dateFrom)
  return { list, askedFor, veteran: clientFor(service, 'veteran') }
}

/**
 * A negative count lies ahead: `weeksAgo(-1)` is next Monday.
 */
const weeksAgo = (weeks: number) => shiftDateKey(mondayOf(todayKey()), -7 * weeks)

test('jumping to an old week reads only the block of that week, and after a change only the changed block is read again', async () => {
  const { list, askedFor } = await openList()
  askedFor()
  const { dateFrom } = trainingBlockAt(weeksAgo(260))
  list.jumpToDate(weeksAgo(260))
  expect(list.goal.value).toEqual({ monday: weeksAgo(260) })
  expect(list.selectedMonth.value).toBe(weeksAgo(260).slice(0, 7))
  const found = () => list.entries.value.filter(({ date }) => date >= weeksAgo(260) && date < weeksAgo(259))
  await expect.poll(() => found().length).toBeGreaterThan(0)
  expect(list.blocks.value.at(-1)!.dateFrom).toBe(dateFrom)
  // The list now reaches back 260 weeks, but the blocks in between are only listed, not read.
  expect(askedFor()).toEqual([dateFrom])

  await invalidateTraining({ days: [weeksAgo(260)] })
  expect(askedFor()).toEqual([dateFrom])
})

test('by month, the list shows only the chosen month, otherwise everything that is loaded', async () => {
  const { list } = await openList()
  const months = () => [...new Set(list.shown.value.map(({ date }) => date.slice(0, 7)))]
  // The timeline ignores the chosen month, so the test needs another view.
  list.showAs('list')
  list.goToMonth(weeksAgo(5).slice(0, 7))
  await expect.poll(months).toEqual([weeksAgo(5).slice(0, 7)])
  list.isByMonth.value = false
  expect(months().length).toBeGreaterThan(1)
})

test('a list that is open overnight shows the new month in the morning, unless the runner looks at another one', async () => {
  const morning = async (day: string) => {
    vi.setSystemTime(`${day}T07:00+08:00`)
    window.dispatchEvent(new Event('focus'))
    // Lets the watcher of `today` run, which moves the month.
    await nextTick()
  }
  vi.setSystemTime('2027-01-31T22:00+08:00')
  const { list } = await openList()
  await morning('2027-02-01')
  expect(list.selectedMonth.value).toBe('2027-02')
  list.goToMonth('2027-01')
  // The day before was in 2027-02 but 2027-01 is selected, so the watcher leaves the month alone.
  await morning('2027-02-02')
  expect(list.selectedMonth.value).toBe('2027-01')
  vi.useRealTimers()
})

test('half-typed years and future days change nothing in the list', async () => {
  const { list, askedFor } = await openList()
  askedFor()
  const count = list.blocks.value.length
  // The year 0202 is before the limit of 1970, and next Monday is turned away as a future day.
  // Both return before anything is set.
  list.jumpToDate('0202-03-05')
  list.goToMonth('0202-03')
  list.jumpToDate(weeksAgo(-1))
  expect(list.blocks.value).toHaveLength(count)
  expect(list.goal.value).toEqual({ monday: null })
  expect(askedFor()).toEqual([])
})

test('a refresh that fails keeps the weeks that were loaded', async () => {
  const { list, veteran } = await openList()
  const count = list.entries.value.length
  await veteran('POST', '/sample/refuse', { path: '/schedule/query', msg: 'internal-error' })
  void invalidateTraining()
  await expect.poll(() => list.blocks.value[0]!.error).toBeTruthy()
  // `isLoaded` depends on the data alone, so it stays true beside an error.
  expect(list.blocks.value[0]!.isLoaded).toBe(true)
  expect(list.entries.value).toHaveLength(count)
})

test('the notice about roughly estimated intensities is shown above runs, but not above an empty month', async () => {
  await startService()
  await signPageInAs('rentian')
  let list!: ReturnType<typeof provideTrainingList>
  const view = mount(
    defineComponent(() => {
      list = provideTrainingList()
      list.showAs('list')
      list.isByMonth.value = false
      return () => h(RecordsList)
    }),
  )
  await expect.poll(() => view.text()).toContain('强度为粗略估算')
  // The month of the first day that isn't read; days before it may be.
  list.goToMonth(weeksAgo(-9).slice(0, 7))
  // `lastDay` is 9 × 7 − 1 = 62 days after this Monday and the Monday asked for is 63 days after
  // it, so its month ends beyond what is read.
  await expect.poll(() => view.text()).toContain('这里只列到')
  expect(view.text()).not.toContain('强度为粗略估算')
})
