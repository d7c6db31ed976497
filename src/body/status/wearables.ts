import type { DeviceSyncState, WearableMetric } from '@/lib/api/status'
import { slashDateWithYear } from '@/training/format'
import { metricDigits, metricValueText, providerName } from '@/training/stamina/labels'

/**
 * Texts about a metric from a watch: how it compares with the usual values, or why it can't be compared. `subject` is
 * whom the page is about: 你 or 他.
 */

const OWN = '你'
const DAYS_FOR_A_BAND = 14
const APPLE = 'APPLE_HEALTH'

/** 没有 HRV, but 没有睡眠 */
const spacedBefore = (label: string) => (/^[a-z]/i.test(label) ? ` ${label}` : label)
const spacedAround = (label: string) => (/^[a-z]/i.test(label) ? ` ${label} ` : label)

const joinedNames = (providers: readonly string[]) => providers.map(providerName).filter(Boolean).join('、')

function usualText(metric: WearableMetric): string {
  const { low, high } = metric
  if (typeof low !== 'number' || typeof high !== 'number') return ''
  return `（平时 ${low.toFixed(metricDigits(metric))}–${metricValueText(metric, high)}）`
}

/** The value was compared with the usual range. The value itself may not be shared with the viewer. */
export const isComparedWithBaseline = ({ state }: WearableMetric): boolean =>
  ['BELOW', 'ABOVE', 'IN_RANGE'].includes(state)

function missingFromApple({ key, label }: WearableMetric, isOwn: boolean): string {
  const settings = '在 iPhone「设置 → 健康 → 数据访问与设备」给 Strivon 打开'
  const orNoPermission = '，或者没有授权 Strivon 读取'
  if (key === 'hrv')
    return `Apple 健康里没有 HRV 数据：只有 Apple Watch 会记录这一项${isOwn ? `；戴着 Apple Watch 的话，${settings}「心率变异性」` : orNoPermission}`
  return `Apple 健康里没有${spacedAround(label)}数据${isOwn ? `：iPhone「健康」App 里有这一项的话，${settings}` : orNoPermission}`
}

function describeMissingFromSource(metric: WearableMetric, subject: string): string {
  const without = metric.devicesWithout ?? []
  const label = spacedBefore(metric.label)
  const others = joinedNames(without.filter((provider) => provider !== APPLE))
  const pieces = [
    without.includes(APPLE) && missingFromApple(metric, subject === OWN),
    others && `${others}在同步别的数据，但一直没有${label}`,
  ].filter(Boolean)
  return pieces.join('；') || `已连设备在同步其他数据，但一直没有${label}`
}

/** Undefined for states that this version doesn't know. */
export function describeWearableMetricState(metric: WearableMetric, subject = OWN): string | undefined {
  const [less, more] = metric.key === 'sleep' ? ['少', '多'] : ['低', '高']
  const without = joinedNames(metric.devicesWithout ?? [])
  const texts: Record<string, () => string> = {
    NO_DEVICE: () => `${subject === OWN ? '' : subject}还没连手表，看不到这一项`,
    NOT_RECORDED: () =>
      `${subject}${without ? `的${without}设备` : '连着的设备'}不记${spacedBefore(metric.label)}`,
    NO_DATA: () => '连着的设备记这一项，还没同步上来',
    MISSING_FROM_SOURCE: () => describeMissingFromSource(metric, subject),
    CALIBRATING: () =>
      `还在摸底：再记 ${metric.calibratingDaysLeft ?? DAYS_FOR_A_BAND} 天就能和${subject}平时比`,
    STALE: () => `最近三天没有新数据，最近一次是 ${slashDateWithYear(metric.latestDate ?? '')}`,
    BELOW: () => `比${subject}平时${less}${usualText(metric)}`,
    ABOVE: () => `比${subject}平时${more}${usualText(metric)}`,
    IN_RANGE: () => `在${subject}平时的范围里`,
  }
  return Object.hasOwn(texts, metric.state) ? texts[metric.state]!() : undefined
}

/** Null if there is nothing to say. `action`: the runner has to do something in the device management. */
export function healthSyncAlert({
  provider,
  state,
}: DeviceSyncState): { text: string; action: boolean } | null {
  const name = providerName(provider)
  const alerts = new Map([
    ['RECONNECT_NEEDED', { text: `${name} 11/10 更换授权，请重新连接以同步睡眠和 HRV`, action: true }],
    ['REAUTH_NEEDED', { text: `${name}授权已失效，重新授权后恢复睡眠和心率同步`, action: true }],
    ['SCOPE_MISSING', { text: `${name}未勾选睡眠或心率，相应数据不同步`, action: true }],
    ['FIRST_SYNC_PENDING', { text: `${name}刚绑定，正在首次同步睡眠和心率`, action: false }],
  ])
  return alerts.get(state) ?? null
}
