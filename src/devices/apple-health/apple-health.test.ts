/*
 * Runs the Apple Health sync against the test service and a fake iPhone that answers with three
 * workouts. Every test starts with a newly signed-in runner whose Apple Health isn't bound yet.
 * Covered are the counts of a sync, its automatic start and the choice of days.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { startService } from '../../../tests/support/service.ts'
import '../../../service/fake-host.ts'
import { appleHealthApi } from '@/lib/api/devices'
import type { SessionGrant } from '@/lib/api/account'
import { post } from '@/lib/requests/requests'
import { saveStoredSession } from '@/lib/requests/stored-session'
import { autoSyncAppleHealth, isAppleHealthAutoSyncDue } from './auto-sync'
import {
  appleHealthDailyWindow,
  formatAppleHealthSyncSummary,
  needsFullSync,
  runAppleHealthSync,
} from './sync'

// Hoisted above the imports, so that the kind of host is already set when the imported modules are
// evaluated.
vi.hoisted(() => sessionStorage.setItem('fake-host.kind', 'ios'))

const DAY = 86_400_000
const workouts = ['first', 'second', 'vanished'].map((uuid) => ({ uuid, startTimeMillis: 0 }))

beforeEach(async () => {
  await startService()
  const { data } = await post<SessionGrant>('/sample/sign-in', { person: 'newcomer' })
  const { token = null, userInfo } = data
  await saveStoredSession({ token, sessionId: null, userInfo: JSON.stringify(userInfo) }, undefined, true)
  const phone = fakeHost.answers.AppleHealth!
  phone.queryWorkouts = () => ({ workouts })
  // `vanished` is listed by the phone but has no details any more, so its upload is skipped rather
  // than failed.
  phone.queryWorkoutDetail = ({ uuid }) => ({ workout: uuid === 'vanished' ? null : { uuid } })
  fakeHost.calls.length = 0
})

test('the result of a sync counts each workout as imported, skipped or failed', async () => {
  await post('/sample/refuse', { path: '/apple-health/workouts', msg: 'too-large', times: 1 })
  // The second call joins the sync already running and gets the very same result; its `false` has
  // no effect. Of the 3 workouts found, one upload is refused, one succeeds and `vanished` is
  // skipped.
  const [result, same] = await Promise.all([runAppleHealthSync(true), runAppleHealthSync(false)])
  expect(same).toBe(result)
  expect(result).toEqual({ found: 3, imported: 1, skipped: 1, failed: 1, healthDays: 1 })
  expect(formatAppleHealthSyncSummary(result)).toBe(
    '同步完成：新增 1 条训练，1 条没传上，下次同步会再试，更新了 1 天的睡眠与心率数据。',
  )
})

test('Apple Health syncs by itself once it is bound, but not again within ten minutes', async () => {
  // Without a binding, it returns before the time is stored. That is why the call right after
  // binding isn't held back by the ten minutes.
  expect(await autoSyncAppleHealth()).toBeNull()
  await appleHealthApi.bind()
  expect(await autoSyncAppleHealth()).toMatchObject({ found: 3 })
  expect(await autoSyncAppleHealth()).toBeNull()
})

test.each([
  [null, true],
  [-5, false],
  [-10, true],
  [1, true],
])(
  'an automatic sync is due unless the last one was less than ten minutes ago (last one at %s min: %s)',
  (minutes, isDue) => {
    const now = Date.now()
    // `minutes &&` passes `null` on as “never synced”. Exactly ten minutes ago is already due, and
    // so is a time in the future, which can't be right.
    expect(isAppleHealthAutoSyncDue(now, minutes && now + minutes * 60_000)).toBe(isDue)
  },
)

test('a sync covers more days if the last one was two weeks ago or is unknown, and daily health data begins at noon', () => {
  const now = Date.now()
  const ago = (days: number) => new Date(now - days * DAY).toISOString()
  // The limit is 13 days, one less than a usual sync covers: 12 days ago is within it, 14 is not.
  // “soon” parses to `NaN`, which fails the comparison and so also leads to a full sync.
  expect([ago(12), ago(14), null, 'soon'].map((last) => needsFullSync(last, now))).toEqual([
    false,
    true,
    true,
    true,
  ])
  expect(new Date(appleHealthDailyWindow(now, true).startTimeMillis).getHours()).toBe(12)
})
