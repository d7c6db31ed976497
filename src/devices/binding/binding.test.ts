/*
 * Passes plain binding objects through the status, page and text functions and compares the
 * Chinese wording and the kinds of action that come out. In these inputs `undefined` means that a
 * binding is still loading and `null` that it couldn't be read, and the expected results keep the
 * two apart. The expectations quote the texts literally, so a change of wording has to be made
 * here too.
 */
import { expect, test } from 'vitest'
import type { HuaweiBinding } from '@/lib/api/devices'
import { shiftDateKey, todayKey } from '@/lib/time'
import { slashDateWithYear } from '@/training/format'
import { healthSyncStatusText } from './health-sync'
import { PARTNERS } from './partners'
import {
  appleHealthStatus,
  garminAuthorizationItems,
  huaweiAuthorizationItems,
  huaweiHistoryNote,
  huaweiStatus,
  partnerStatus,
  summarizeAuthorization,
} from './status'
import { formatDeviceTime, formatSyncSummary } from './texts'
import { appleHealthPage } from './useAppleHealth'
import { corosPage, corosStatus } from './useCoros'
import { garminPage, garminStatus } from './useGarmin'
import { partnerPage } from './usePartner'

/**
 * The label lookup cuts a scope at its last slash, so only `name` decides which label a test scope
 * gets.
 */
const scope = (name: string) => `https://www.huawei.com/healthkit/${name}`
/**
 * With nothing running, `isDeviceBusy` is false, so an action that is still disabled must have
 * another reason.
 */
const atRest = { isBinding: false, isSyncing: false, isUnbinding: false }

// `x.read` and `y.read` have no label of their own, so both become 其他数据. One is missing and one
// granted, which is enough for the shared label to count as granted; 睡眠 has a single, missing
// scope, hence `partial`.
test('the data that a runner shares or withholds is listed by label, each label once', () => {
  const items = huaweiAuthorizationItems({
    requestedScopes: ['sleep.read', 'x.read', 'y.read'].map(scope),
    missingScopes: ['sleep.read', 'x.read'].map(scope),
  })
  expect(summarizeAuthorization(items)).toEqual({
    state: 'partial',
    granted: ['其他数据'],
    missing: ['睡眠'],
  })
  // If the service reports no permissions, none count as missing.
  const silent = garminAuthorizationItems({ requestedPermissions: ['ACTIVITY_EXPORT'] })
  // Without `permissions` the item list is empty, and an empty list gives `unknown` rather than
  // `all`.
  expect(summarizeAuthorization(silent).state).toBe('unknown')
})

// The last two rows differ only in the requested scopes: with none there is nothing to summarize,
// so the plain 已绑定 appears, while one scope and no `missingScopes` counts as fully granted.
test.each<[HuaweiBinding | null | undefined, string]>([
  [undefined, '正在检测…'],
  [null, '暂时取不到状态'],
  [{ available: true, bound: false }, '暂未开放'],
  [{ bound: true, authState: 'DENIED' }, '服务已关闭'],
  [{ bound: true, authState: 'BETA_LIMITED' }, '暂时同步不了'],
  [{ bound: true, requestedScopes: [] }, '已绑定'],
  [{ bound: true, requestedScopes: [scope('sleep.read')] }, '已授权全部数据'],
])('the state of Huawei Health with the binding %o is %s', (binding, text) =>
  expect(huaweiStatus(binding).text).toBe(text),
)

test('a service whose state can’t be read is shown neither as unbound nor as closed, and offers no actions', () => {
  const [suunto] = PARTNERS
  const statuses = [
    garminStatus(null, 'CHINA'),
    garminStatus(null, 'GLOBAL'),
    corosStatus(null),
    partnerStatus(null, []),
    appleHealthStatus(null),
  ]
  // The set reduces the five texts to one, so a single deviating service fails the test.
  expect(new Set(statuses.map(({ text }) => text))).toEqual(new Set(['暂时取不到状态']))
  const pages = [
    garminPage(null, 'CHINA', atRest),
    corosPage(null, null, atRest),
    partnerPage(suunto!, null, atRest),
    appleHealthPage(null, true, null, atRest),
  ]
  expect(pages.flatMap(({ actions }) => actions)).toEqual([])
})

test('a refused consent ends the permission for Polar, but not for Suunto', () => {
  // Taken by position: Suunto has to stay first in `PARTNERS` and Polar third.
  const [suunto, , polar] = PARTNERS
  const denied = { bound: true, authState: 'DENIED' } as const
  // The second argument lists the states that count as lapsed, so the same binding reads
  // differently depending on whether `DENIED` is in it.
  expect(partnerStatus(denied, ['EXPIRED', 'DENIED']).text).toBe('授权已失效')
  expect(partnerStatus(denied, ['EXPIRED']).text).toBe('已绑定')
  const deeds = (partner: typeof polar) =>
    partnerPage(partner!, denied, atRest).actions.map(({ does }) => does)
  // Polar comes first in the result. Its lapsed permission leaves nothing to sync, but unbinding
  // stays possible.
  expect([deeds(polar), deeds(suunto)]).toEqual([['unbind'], ['sync', 'unbind']])
})

test('only one of Garmin’s two regions can be bound at a time', () => {
  const inChina = { bound: true, region: 'CHINA', chinaAvailable: true } as const
  expect(garminStatus(inChina, 'CHINA').text).toBe('已绑定')
  const { lines, actions } = garminPage(inChina, 'GLOBAL', atRest)
  expect(lines).toContain('当前已绑佳明中国账号；切换需先在「Garmin Connect™ 中国版」解绑。')
  // The button stays visible but disabled although nothing is running, because the other region
  // holds the binding.
  expect(actions).toMatchObject([{ does: 'bind', text: '绑定佳明', disabled: true }])
  expect(garminStatus(undefined, 'CHINA').text).toBe('暂未开放')
})

test('an expired COROS permission has to be renewed before the next sync', () => {
  const { actions } = corosPage({ connected: true, needsReauth: true, mcpEnabled: true }, null, atRest)
  expect(actions.map(({ text }) => text)).toEqual(['重新授权', '解绑'])
})

test.each([
  [{ imported: 0, failed: 0 }, '没有新活动'],
  [{ imported: 0, failed: 2 }, '没有新活动：2 条处理失败'],
  [{ imported: 3, revised: 1 }, '已导入 3 条新活动，已修正 1 条记录'],
  [{ revised: 2 }, '已修正 2 条记录'],
])('the result %o of a sync reads %s', (result, text) => expect(formatSyncSummary(result)).toBe(text))

test('the note on Huawei Health names the longest period of history that is requested', () => {
  const windows = ['historydata.open.week', 'historydata.open.year'].map(scope)
  // The week is listed first, yet the year wins, since the windows are searched from the longest
  // down.
  expect(huaweiHistoryNote(windows)).toContain('授权前一年内')
  expect(formatDeviceTime('soon')).toBe('')
})

test('once the latest health data is three days old, the runner reads that there has been none since', () => {
  // The two dates lie on either side of the limit: 2 days is still recent, 3 is not.
  const [recent, long] = [2, 3].map((days) => shiftDateKey(todayKey(), -days)) as [string, string]
  const textOf = (lastDataDate: string) =>
    healthSyncStatusText({ provider: 'COROS', state: 'NO_DATA_FROM_SOURCE', lastDataDate })
  expect(textOf(recent)).toBe('有心率数据，暂无睡眠')
  expect(textOf(long)).toBe(`${slashDateWithYear(long)} 以后没有新的健康数据`)
})
