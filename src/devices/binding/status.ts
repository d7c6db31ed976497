/*
 * Derives a service's status line from its binding. Garmin's permissions and Huawei's scopes first
 * become labelled items, which `summarizeAuthorization` reduces to one state that
 * `authorizationStatus` turns into a text. The status functions share an order: loading, then
 * unreadable, then what the binding itself says. They keep no state, so equal input gives equal
 * output.
 */
import type { GarminBinding, GarminRegion, HuaweiBinding, PartnerBinding } from '@/lib/api/devices'
import type { BindingState } from '../binding-reads'

/** The state of a service, and which kinds of data the runner lets it share */

export interface DeviceStatus {
  /**
   * Not just a colour: `providesData` in device.ts treats a bound service with the tone `none` as
   * giving no data.
   */
  tone: 'all' | 'partial' | 'none' | 'loading'
  text: string
}

export const STATUS_CHECKING: DeviceStatus = { tone: 'loading', text: '正在检测…' }
export const STATUS_UNBOUND: DeviceStatus = { tone: 'none', text: '未绑定' }
export const STATUS_NOT_OPEN: DeviceStatus = { tone: 'none', text: '暂未开放' }
export const STATUS_AUTH_EXPIRED: DeviceStatus = { tone: 'none', text: '授权已失效' }
const STATUS_BOUND: DeviceStatus = { tone: 'all', text: '已绑定' }
/**
 * The tone is `none`, so a service that can't be read doesn't count as a source of data.
 */
export const STATUS_UNKNOWN: DeviceStatus = { tone: 'none', text: '暂时取不到状态' }

// ---- What is shared ----

export interface AuthorizationItem {
  label: string
  granted: boolean
}

/**
 * A label is in exactly one of the two lists, in the order in which the items first name it.
 */
export interface AuthorizationSummary {
  state: 'all' | 'partial' | 'none' | 'unknown'
  granted: string[]
  missing: string[]
}

/** Several items may have the same label, which counts as granted if one of them is. */
export function summarizeAuthorization(items: readonly AuthorizationItem[] = []): AuthorizationSummary {
  const labels = [...new Set(items.map(({ label }) => label))]
  const isGranted = (label: string) => items.some((item) => item.label === label && item.granted)
  const granted = labels.filter(isGranted)
  const missing = labels.filter((label) => !isGranted(label))
  // Has to precede the next check: an empty list has no missing labels either and would pass as
  // `all`.
  if (!labels.length) return { state: 'unknown', granted, missing }
  if (!missing.length) return { state: 'all', granted, missing }
  // Something is missing here, so one granted label makes it `partial` and none makes it `none`.
  return { state: granted.length ? 'partial' : 'none', granted, missing }
}

const OTHER_DATA = '其他数据'

const GARMIN_LABELS = new Map([
  ['ACTIVITY_EXPORT', '运动记录'],
  ['HEALTH_EXPORT', '健康数据（每日摘要、睡眠、心率变异性等）'],
])

export function garminAuthorizationItems({
  requestedPermissions,
  permissions,
}: Pick<GarminBinding, 'requestedPermissions' | 'permissions'>): AuthorizationItem[] {
  // Missing permissions mean that nothing was reported. An empty array is different: it goes on,
  // and everything requested counts as withheld.
  if (!permissions) return []
  return (requestedPermissions ?? []).map((permission) => ({
    label: GARMIN_LABELS.get(permission) ?? OTHER_DATA,
    granted: permissions.includes(permission),
  }))
}

/** By the last part of the scope's address */
const HUAWEI_LABELS = new Map([
  ['activityrecord.read', '锻炼记录'],
  ['activity.read', '锻炼明细'],
  ['location.read', '运动轨迹'],
  ['heartrate.read', '每日心率'],
  ['sleep.read', '睡眠'],
  ['stress.read', '压力'],
  ['historydata.open.week', '授权前一周的历史数据'],
  ['historydata.open.month', '授权前一个月的历史数据'],
  ['historydata.open.year', '授权前一年的历史数据'],
])
/**
 * Without a slash `lastIndexOf` gives -1, so the slice starts at 0 and keeps the whole text.
 */
const scopeName = (address: string) => address.slice(address.lastIndexOf('/') + 1)

/**
 * Works the other way round from Garmin: the service lists what is missing, so without that list
 * everything requested counts as granted. Scopes are compared by their full address; the short
 * name serves for the label only.
 */
export const huaweiAuthorizationItems = ({
  requestedScopes,
  missingScopes,
}: Pick<HuaweiBinding, 'requestedScopes' | 'missingScopes'>): AuthorizationItem[] =>
  (requestedScopes ?? []).map((scope) => ({
    label: HUAWEI_LABELS.get(scopeName(scope)) ?? OTHER_DATA,
    granted: !missingScopes?.includes(scope),
  }))

/** Longest first */
const HUAWEI_WINDOWS = [
  ['historydata.open.year', '授权前一年内'],
  ['historydata.open.month', '授权前一个月内'],
  ['historydata.open.week', '授权前一周内'],
] as const

export function huaweiHistoryNote(requestedScopes: readonly string[] | null | undefined): string {
  const names = requestedScopes?.map(scopeName) ?? []
  // The first match is the longest period: week and year together give the year.
  const window = HUAWEI_WINDOWS.find(([scope]) => names.includes(scope))?.[1]
  if (window) return `首次同步能补到${window}的数据，之后只拉取新增部分。`
  // Scopes without a history window mean that no earlier data was requested. With no scopes at all
  // that can't be told, so the text promises just what the service allows.
  return names.length
    ? '华为运动健康只开放授权之后的锻炼记录，授权之前的同步不到。'
    : '首次同步会补齐华为运动健康允许读取的历史数据，之后只拉取新增部分。'
}

/** A bound COROS account always shares both. */
export const COROS_AUTHORIZATION_ITEMS: readonly AuthorizationItem[] = [
  { label: '训练记录', granted: true },
  { label: '每日健康数据', granted: true },
]

// ---- The status line ----

const AUTHORIZATION_STATUS: Record<AuthorizationSummary['state'], DeviceStatus> = {
  all: { tone: 'all', text: '已授权全部数据' },
  partial: { tone: 'partial', text: '已授权部分数据' },
  none: { tone: 'none', text: '未授权' },
  unknown: STATUS_BOUND,
}
export const authorizationStatus = ({ state }: AuthorizationSummary) => AUTHORIZATION_STATUS[state]

/**
 * A bound account without a region counts as `GLOBAL`. An unbound one gives null even if a region
 * is set.
 */
export const garminRegionOf = ({ bound, region }: GarminBinding): GarminRegion | null =>
  bound ? (region ?? 'GLOBAL') : null

/**
 * The key type is `unknown` so that a missing `authState` can be looked up too. States not listed
 * here fall through to the summary of the scopes.
 */
const HUAWEI_PROBLEMS = new Map<unknown, DeviceStatus>([
  ['EXPIRED', STATUS_AUTH_EXPIRED],
  ['DENIED', { tone: 'none', text: '服务已关闭' }],
  ['BETA_LIMITED', { tone: 'none', text: '暂时同步不了' }],
])

/** New accounts can't be bound for now, so Huawei Health is shown as not open if it isn't bound. */
export function huaweiStatus(binding: BindingState<HuaweiBinding>): DeviceStatus {
  // `undefined` is tested before the falsy check below, which would otherwise show a loading
  // service as unreadable.
  if (binding === undefined) return STATUS_CHECKING
  if (!binding) return STATUS_UNKNOWN
  // `available` isn't consulted: even with `available: true` an unbound account reads 暂未开放.
  if (!binding.bound) return STATUS_NOT_OPEN
  return (
    HUAWEI_PROBLEMS.get(binding.authState) ??
    authorizationStatus(summarizeAuthorization(huaweiAuthorizationItems(binding)))
  )
}

/** `lapsed`: the states in which the runner has to renew the permission */
export function partnerStatus(
  binding: BindingState<PartnerBinding>,
  lapsed: readonly PartnerBinding['authState'][],
): DeviceStatus {
  if (binding === undefined) return STATUS_CHECKING
  if (!binding) return STATUS_UNKNOWN
  // Checked before `available`, so a runner who is already bound keeps that status when the
  // service closes to new bindings.
  if (binding.bound) return lapsed.includes(binding.authState) ? STATUS_AUTH_EXPIRED : STATUS_BOUND
  return binding.available ? STATUS_UNBOUND : STATUS_NOT_OPEN
}

/**
 * This binding carries no permission state, so bound or not is all it can tell.
 */
export function appleHealthStatus(binding: BindingState<{ bound: boolean }>): DeviceStatus {
  if (binding === undefined) return STATUS_CHECKING
  if (!binding) return STATUS_UNKNOWN
  return binding.bound ? STATUS_BOUND : STATUS_UNBOUND
}
