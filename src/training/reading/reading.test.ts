/*
 * Runs the reading code against a started test service, with the page signed in as one runner.
 * Small mounted components hold the composables, and `requested` logs each schedule query, so the
 * tests can tell a cached block from one that was read again. Changes come in through
 * `invalidateTraining`, published news or storage events, and the tests then check what is
 * requested or shown.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test } from 'vitest'
import { defineComponent, ref } from 'vue'
import { signPageInAs } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { watchRequests } from '../../../tests/support/requests.ts'
import { startService } from '../../../tests/support/service.ts'
import { publishNews } from '@/lib/news'
import { post } from '@/lib/requests/requests'
import { markSignedOut } from '@/lib/session'
import { shiftDateKey, todayKey, weekRangeAt, type WeekRange } from '@/lib/time'
import { useBodyStatus } from '../body/status'
import { invalidateTraining, listenToOtherTabs, trainingBlockAt, useActivity, useTraining } from '.'
import { useScheduleStore } from './schedule'

let service: Awaited<ReturnType<typeof startService>>
/** The first day of each block that was requested, in order */
let requested: string[] = []

beforeEach(async () => {
  markSignedOut()
  service = await startService()
  await signPageInAs('runner')
  requested = []
  watchRequests((line) => {
    if (!line.startsWith('GET /schedule/query')) return
    requested.push(/dateFrom=([\d-]+)/.exec(line)![1]!)
  })
})

/**
 * Mounts a component around `useTraining`, because the composable needs a setup function to run
 * in. The caller must await `isThere` before it looks at `runs`, which is empty until then.
 */
function show(range: WeekRange) {
  const shown = ref(range)
  let view!: ReturnType<typeof useTraining>
  const page = mount(defineComponent(() => ((view = useTraining(shown)), () => null)))
  const runs = () => view.training.value?.trainResults ?? []
  const isThere = () => expect.poll(() => view.training.value).toBeDefined()
  return {
    shown,
    isThere,
    leave: () => page.unmount(),
    runs,
    days: () => runs().map(({ trainResult }) => trainResult.date.slice(0, 10)),
  }
}

/** The block of weeks with today, and the one before it */
function lastBlocks() {
  const thisBlock = trainingBlockAt(todayKey())
  // The day before a block starts belongs to the block before it.
  return { thisBlock, lastBlock: trainingBlockAt(shiftDateKey(thisBlock.dateFrom, -1)) }
}

test('views that show some of the same weeks read them only once', async () => {
  const { thisBlock, lastBlock } = lastBlocks()
  expect(thisBlock).toEqual(trainingBlockAt(thisBlock.dateTo))
  // Three days of the last block and one of this block: four days that need two requests.
  const acrossBoth = { dateFrom: shiftDateKey(lastBlock.dateTo, -2), dateTo: thisBlock.dateFrom }
  const first = show(acrossBoth)
  await first.isThere()
  expect(requested).toEqual([lastBlock.dateFrom, thisBlock.dateFrom])
  expect(first.days().every((day) => day >= acrossBoth.dateFrom && day <= acrossBoth.dateTo)).toBe(true)

  const second = show(lastBlock)
  await second.isThere()
  // More days are shown than before, yet the count of requests stays at two, because the whole
  // block was already in the cache.
  expect(second.days().length).toBeGreaterThan(first.days().length)
  expect(requested).toHaveLength(2)
})

test('after a change, only the weeks that it concerns are read again', async () => {
  const { thisBlock, lastBlock } = lastBlocks()
  const view = show({ dateFrom: lastBlock.dateFrom, dateTo: thisBlock.dateTo })
  await view.isThere()
  requested = []
  await invalidateTraining({ days: [lastBlock.dateFrom] })
  expect(requested).toEqual([lastBlock.dateFrom])
  await invalidateTraining()
  // One request from the change of a single day, plus two now: without `days`, both blocks are
  // read again.
  expect(requested).toHaveLength(3)
})

test('if a run is renamed on the phone, its own page shows the new name even if no view shows its week', async () => {
  const phone = clientFor(service, 'runner')
  const today = todayKey()
  const week = show({ dateFrom: shiftDateKey(today, -6), dateTo: today })
  await week.isThere()
  const { id, name } = week.runs().at(-2)!.trainResult
  // Without a view, invalidating these weeks wouldn't read them again. The news has to fetch them
  // itself, notice the new name, and only then have the run's own page read again.
  week.leave()

  let run!: ReturnType<typeof useActivity>
  mount(defineComponent(() => ((run = useActivity(id)), () => null)))
  await expect.poll(() => run.data.value?.trainResult.name).toBe(name)
  expect(await phone('PATCH', `/statistic/train/${id}/name`, { name: '和老周一起' })).toMatchObject({
    code: 200,
  })
  // Recent news covers the 14 days from six days ago to seven days ahead, so the run has to lie
  // within them.
  publishNews('training', 'recent')
  await expect.poll(() => run.data.value?.trainResult.name).toBe('和老周一起')
})

test('a check-in made on the phone appears here even if there is no new run', async () => {
  let body!: ReturnType<typeof useBodyStatus>
  mount(defineComponent(() => ((body = useBodyStatus()), () => null)))
  await expect.poll(() => body.data.value).toBeDefined()
  const checkin = { overall: 'TIRED', note: null, injuries: [] }
  expect(await clientFor(service, 'runner')('POST', '/status/checkins', checkin)).toMatchObject({ code: 200 })
  // The body status is read again along with the recent weeks, whether or not these have changed.
  publishNews('training', 'recent')
  await expect.poll(() => body.data.value!.status.checkin?.overall).toBe('TIRED')
})

test('the schedule store keeps the week that was chosen last, even if the answer for an earlier choice arrives later', async () => {
  const store = useScheduleStore()
  // Not awaited, so that both choices are under way at once. The earlier one still reports
  // success, but must not replace the week shown.
  const late = store.goToWeek(8)
  await store.goToWeek(0)
  expect(await late).toMatchObject({ success: true })
  const { dateFrom, dateTo } = weekRangeAt(0)
  const shown = store.currentSchedule!.soloTrainSets.map(({ date }) => date)
  expect(shown.length).toBeGreaterThan(0)
  expect(shown.every((date) => date >= dateFrom && date <= dateTo)).toBe(true)

  const { weeklyData } = (await store.queryWeeksRange([0, 1])) as { weeklyData: object }
  expect(Object.keys(weeklyData)).toEqual(['0', '1'])

  // Makes the service refuse the query, to see that the store returns a failure with its message
  // instead of throwing.
  await post('/sample/refuse', { path: '/schedule/query', status: 404, body: {} })
  expect(await store.queryDateRange('2020-01-01', '2020-01-02')).toEqual({
    success: false,
    error: '未找到相关数据',
  })
})

test('other tabs of the same runner are told of each change exactly once', async () => {
  let heard = 0
  const stop = listenToOtherTabs(
    () => 1001,
    () => (heard += 1),
  )
  const key = 'klvr.schedule.invalidate.v1'
  // Browsers send storage events only to the other tabs, so the test dispatches them itself, with
  // whatever is stored at that moment.
  const arrive = () =>
    dispatchEvent(new StorageEvent('storage', { key, newValue: localStorage.getItem(key) }))
  // The other tabs are notified before the first `await`, so the value is already stored when
  // `arrive` reads it.
  void invalidateTraining()
  arrive()
  // The same value arrives a second time and must not count again.
  arrive()
  expect(heard).toBe(1)
  void invalidateTraining()
  arrive()
  expect(heard).toBe(2)
  // A change of another runner is ignored, and so is the one after `stop`; the count stays at two.
  localStorage.setItem(key, JSON.stringify({ userId: 1002, nonce: 'x' }))
  arrive()
  stop()
  void invalidateTraining()
  arrive()
  expect(heard).toBe(2)
  await flushPromises()
})
