import { spaceLatinWords } from '@/lib/account/vendors'
import type { HistoryBrand } from '../open'
import type { AuthorizationSummary, DeviceStatus } from './status'

/** A service as the dialog shows it: its line in the list, and its page. */

export type DeviceKey =
  | 'garmin-china'
  | 'garmin'
  | 'coros'
  | 'huawei'
  | 'suunto'
  | 'zepp'
  | 'polar'
  | 'apple-health'

export type DeviceActionKind = 'bind' | 'sync' | 'unbind'

export interface DeviceAction {
  does: DeviceActionKind
  text: string
  isBusy?: boolean
  disabled?: boolean
}

export interface DeviceProblem {
  /** Marks the problem in the page, as `data-device-problem` */
  mark: 'auth-expired' | 'auth-denied' | 'beta-limited'
  title: string
  text: string
  /** It can be solved by renewing the permission. */
  canReauth: boolean
}

export interface DevicePage {
  /** What the service does, and its state; empty lines are left out. */
  lines: (string | false | null | undefined)[]
  problem?: DeviceProblem | false
  authorization?: { summary: AuthorizationSummary; hint?: string } | false
  actions: DeviceAction[]
  /** What can only be done elsewhere: 要在 iPhone 版 App 里绑定 */
  elsewhere?: string | false
  /** Every second part is emphasised. */
  note?: readonly string[]
  guide?: { brand: HistoryBrand; text: string }
}

export interface Device {
  key: DeviceKey
  name: string
  /** Its mark, one character */
  letter: string
  /** Its name among the sources of daily health values */
  provider: string
  status: DeviceStatus
  isBound: boolean
  isListed: boolean
  /** The last attempt to read its state failed. */
  isUnread: boolean
  page: DevicePage
  act: (deed: DeviceActionKind) => unknown
}

/** The page of a service whose state can't be read: it offers no actions. */
export const unavailablePage = (name: string, guide?: DevicePage['guide']): DevicePage => ({
  lines: [spaceLatinWords(`暂时取不到${name}的状态，稍后再打开这里看看。`)],
  actions: [],
  guide,
})

/** Whether data comes from a service. A bound one provides none if its permission has expired, for example. */
export const providesData = ({ isBound, status }: Device) => isBound && status.tone !== 'none'

/** What is running for a service; only one of these at a time */
export interface DeviceProgress {
  isBinding: boolean
  isSyncing: boolean
  isUnbinding: boolean
  /** Activities that the sync has brought so far */
  arrived?: number
}
export const isDeviceBusy = (doing: DeviceProgress) => doing.isBinding || doing.isSyncing || doing.isUnbinding
export const syncAction = (doing: DeviceProgress): DeviceAction => ({
  does: 'sync',
  text: doing.isSyncing ? '同步中...' : '立即同步',
  isBusy: doing.isSyncing,
  disabled: isDeviceBusy(doing),
})
export const unbindAction = (doing: DeviceProgress): DeviceAction => ({
  does: 'unbind',
  text: '解绑',
  isBusy: doing.isUnbinding,
  disabled: isDeviceBusy(doing),
})
export const importedRunsText = ({ arrived }: DeviceProgress) =>
  Boolean(arrived) && `已导入 ${arrived} 条新活动`
