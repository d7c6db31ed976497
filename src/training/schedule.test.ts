/*
 * Tests the schedule store against a started service whose answers the tests choose. `begin`
 * starts the service and a new Pinia, signs in, sets an answer and empties `asked`, so that the
 * list holds just the spans the test itself causes to be requested. From its length the tests tell
 * whether a load was answered from what the store had kept.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { signInPage } from '../../tests/support/client.ts'
import { startService } from '../../tests/support/service.ts'
import type { ScheduleData, TrainSet } from '@/lib/api/records'
import { apiClient } from '@/lib/api/http'
import { useScheduleStore } from './schedule'
import { listenScheduleInvalidation } from './schedule-tabs'
import { leaveAccount } from '@/lib/session'
import { shiftDateKey, todayKey, weekRangeAt } from '@/lib/time'

/** The days that the service was asked for, in order. */
let asked: string[] = []
apiClient.interceptors.request.use((config) => {
  if (config.url === '/schedule/query') asked.push(`${config.params.dateFrom} ${config.params.dateTo}`)
  return config
})

/**
 * The first argument is the earlier week, hence the greater offset: `daysOf(2, 0)` runs from the
 * start of the week before last to the end of this one.
 */
const daysOf = (first: number, last = first) => `${weekRangeAt(first).dateFrom} ${weekRangeAt(last).dateTo}`

/** A session on every day from two weeks ago to the end of next week, an activity on every past one. */
function everyDay(): ScheduleData {
  const first = weekRangeAt(2).dateFrom
  // Session ids follow the index, 0 to 27, so this week holds the seven sessions 14 to 20.
  const days = Array.from({ length: 28 }, (_, index) => shiftDateKey(first, index))
  return {
    soloTrainSets: days.map((date, id) => ({ id, date, details: { name: '轻松跑' } })),
    teamTrainSets: [],
    trainResults: days
      .filter((date) => date <= todayKey())
      .map((date, id) => ({ trainResult: { id, userId: 1001, date: `${date}T23:30:00` } })),
  }
}

const datesOf = (schedule: ScheduleData | null | undefined) => [
  schedule?.soloTrainSets[0]?.date,
  schedule?.soloTrainSets.at(-1)?.date,
]

const disturb = (how: string, settings: object) =>
  apiClient.post(`/sample/${how}`, { path: '/schedule/query', ...settings })
/**
 * The same body comes back whatever days are requested. So `goToWeek` shows all 28 days, while
 * `queryWeeksRange` cuts its weeks out of them.
 */
const answerWith = (data: ScheduleData) => disturb('refuse', { status: 200, body: { code: 200, data } })

async function begin() {
  await startService()
  setActivePinia(createPinia())
  const userId = await signInPage('runner')
  await answerWith(everyDay())
  asked = []
  return { userId, store: useScheduleStore() }
}

beforeEach(leaveAccount)

test('identical loads are one request, and a week that was loaded is kept', async () => {
  const { store, userId } = await begin()
  // Both calls want week 0 for the same runner, so the second joins the first; the third finds the
  // answer kept. Only `forgetWeek` leads to another request.
  const [first, second] = await Promise.all([store.goToWeek(0, userId), store.initializeCurrentWeek(userId)])
  expect(first).toEqual(second)
  expect(store.currentSchedule).toEqual(everyDay())
  await store.goToWeek(0, userId)
  expect(asked).toEqual([daysOf(0)])
  store.forgetWeek(0)
  await store.goToWeek(0, userId)
  expect(asked).toHaveLength(2)
})

test('a week that arrives late does not replace the one chosen after it', async () => {
  const { store, userId } = await begin()
  // Week 0 is kept beforehand, so it can be shown at once while the request for week 1 is held
  // back for 100 ms.
  await store.queryWeeksRange([0], userId)
  await disturb('delay', { ms: 100, times: 1 })
  const late = store.goToWeek(1, userId)
  await store.goToWeek(0, userId)
  expect(await late).toMatchObject({ success: true })
  // Had the late answer won, the dates would run over all four weeks instead of this one.
  expect(datesOf(store.currentSchedule)).toEqual(Object.values(weekRangeAt(0)))
})

test('several weeks come with one request and are kept one by one', async () => {
  const { store, userId } = await begin()
  // The repeated 0 counts once. The span also covers week 1, but that week isn't kept because
  // nobody asked for it, so going there later takes a second request.
  const result = await store.queryWeeksRange([0, 0, 2], userId)
  expect(asked).toEqual([daysOf(2, 0)])
  expect(result.success && Object.keys(result.weeklyData)).toEqual(['0', '2'])
  expect(datesOf(store.currentSchedule)).toEqual(Object.values(weekRangeAt(0)))
  expect(store.trainResults.at(-1)?.trainResult.date).toBe(`${todayKey()}T23:30:00`)

  await store.goToWeek(2, userId)
  expect(datesOf(store.currentSchedule)).toEqual(Object.values(weekRangeAt(2)))
  expect(asked).toHaveLength(1)
  await store.goToWeek(1, userId)
  expect(asked).toEqual([daysOf(2, 0), daysOf(1)])
})

test('what was loaded before a change is neither shown nor kept', async () => {
  const { store, userId } = await begin()
  const late = store.goToWeek(0, userId)
  // The load has already noted its generation, so its answer still reaches the caller but isn't
  // shown, and the next load has a new key.
  store.clearCache()
  expect(await late).toMatchObject({ success: true })
  expect(store.currentSchedule).toBeNull()
  await store.goToWeek(0, userId)
  expect(asked).toHaveLength(2)
})

test('a new day and a new runner begin afresh', async () => {
  const { store, userId } = await begin()
  await store.queryDateRange('2026-12-01', '2026-12-31', userId)
  // Moves the clock on by 24 × 60 × 60 × 1000 ms. Only `Date` is faked, so the timers that
  // requests may need go on running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 })
  const generation = store.cacheGeneration
  await store.queryDateRange('2026-12-01', '2026-12-31', userId)
  expect(store.cacheGeneration).toBe(generation + 1)
  vi.useRealTimers()
  expect(asked).toHaveLength(2)

  await store.goToWeek(1, userId)
  leaveAccount()
  expect(store.$state).toMatchObject({ currentSchedule: null, currentWeekOffset: 0, error: null })
})

test('an edited session shows at once, in its week too', async () => {
  const { store, userId } = await begin()
  await store.queryWeeksRange([0, 1], userId)
  const [moved] = store.soloTrainSets as [TrainSet]
  const edited = { ...moved, details: { name: '间歇' } }
  store.upsertSoloTrainSet(0, edited)
  store.upsertSoloTrainSet(0, { id: 99, date: todayKey() })
  await store.goToWeek(1, userId)
  await store.goToWeek(0, userId)
  // Seven sessions of the week plus the added one with id 99. The edited one replaced its former
  // self by id and kept the first place.
  expect(store.soloTrainSets).toHaveLength(8)
  expect(store.soloTrainSets[0]).toEqual(edited)
  expect(asked).toHaveLength(1)
})

// A 404 tells a missing runner from missing data by `msg`, while a 500 gives the general text even
// if its `msg` has one of its own.
test.each([
  [{ status: 400, body: { msg: 'range-invalid' } }, '查询日期范围不正确（结束日期不能早于起始日期）'],
  [{ status: 404, body: { msg: 'user-not-found' } }, '用户不存在'],
  [{ status: 404, body: {} }, '未找到相关数据'],
  [{ status: 500, body: { msg: 'permission-denied' } }, '训练和计划没加载出来'],
  [{ msg: 'permission-denied' }, '没有权限执行此操作'],
])('a failed load %o says why and is tried again', async (refusal, text) => {
  const { store, userId } = await begin()
  await apiClient.post('/sample/behave')
  // Refuses one load only, so the next attempt can succeed and must clear the error.
  await disturb('refuse', { ...refusal, times: 1 })
  expect(await store.goToWeek(0, userId)).toEqual({ success: false, error: text })
  expect(store.error).toBe(text)
  await answerWith(everyDay())
  expect(await store.goToWeek(0, userId)).toMatchObject({ success: true })
  expect([store.error, store.loading]).toEqual([null, false])
})

test('other tabs of the same runner hear of a change once', async () => {
  const { store, userId } = await begin()
  let heard = 0
  const stop = listenScheduleInvalidation(
    () => userId,
    () => (heard += 1),
  )
  const key = 'klvr.schedule.invalidate.v1'
  // Browsers send storage events to other tabs, not to the one that wrote, so the test delivers
  // the stored message itself.
  const arrive = () =>
    dispatchEvent(new StorageEvent('storage', { key, newValue: localStorage.getItem(key) }))
  store.clearCache()
  arrive()
  arrive()
  expect(heard).toBe(1)
  store.clearCache()
  arrive()
  expect(heard).toBe(2)
  // A message for another runner, and one that arrives after `stop`, must leave the count at 2.
  localStorage.setItem(key, JSON.stringify({ userId: userId + 1, nonce: 'x' }))
  arrive()
  stop()
  store.clearCache()
  arrive()
  expect(heard).toBe(2)
})
