/*
 * Describes three services as data, so that shared code can bind, sync and show them without a
 * branch for each. `lapsed` is the part that steers behaviour: its keys are the states in which a
 * permission must be renewed, and `lapsedPermissionOf` looks a binding's state up in it.
 */
import { polarApi, suuntoApi, zeppApi, type PartnerBinding } from '@/lib/api/devices'
import type { DevicePage } from './device'

/** What differs between Suunto, Zepp Health and Polar, which are bound and synced in the same way */
export interface Partner {
  key: 'suunto' | 'zepp' | 'polar'
  name: string
  letter: string
  /**
   * Typed after Suunto's API, so the other two must offer compatible methods.
   */
  api: typeof suuntoApi
  lines: string
  /**
   * Suunto and Zepp Health have a single part and thus no emphasis; in Polar's three parts the
   * middle one is emphasised.
   */
  note: DevicePage['note']
  /** The text before `lastSyncedAt` */
  lastSynced: string
  /** The states in which the runner has to renew the permission, each with its explanation */
  lapsed: Partial<Record<'EXPIRED' | 'DENIED', { title: string; text: string }>>
  started: string
  runsAlready: string
  farewell: string
}

/**
 * The service and the app in which a runner cancels the permission have different names, such as
 * Zepp Health and Zepp App.
 */
const lapse = (name: string, app: string) => ({
  title: `${name} 授权已失效`,
  text: `授权到期或已在 ${app} 取消，重新授权后恢复同步，已有记录不受影响。`,
})

/**
 * The tests pick entries by position, so a new order breaks them. Polar alone lists `DENIED`; for
 * the other two a refusal doesn't count as lapsed.
 */
export const PARTNERS: readonly Partner[] = [
  {
    key: 'suunto',
    name: 'Suunto',
    letter: 'S',
    api: suuntoApi,
    lines: '自动同步 Suunto App 训练（轨迹、心率、配速、分圈），睡眠与 HRV 每日同步两次。',
    note: ['首次回溯近 30 天训练与 4 周睡眠，之后自动导入；更早记录可导出 FIT 在「运动录入」上传。'],
    lastSynced: '上次完整同步：',
    lapsed: { EXPIRED: lapse('Suunto', 'Suunto App') },
    started: '已开始同步，训练会在几分钟内陆续出现',
    runsAlready: '已经在同步了，训练会陆续出现',
    farewell:
      '解绑后不再自动同步 Suunto 的训练、睡眠和 HRV，已经同步的记录会保留。要彻底断开，还可以在 Suunto App 的合作伙伴服务里移除 Strivon。',
  },
  {
    key: 'zepp',
    name: 'Zepp Health',
    letter: 'Z',
    api: zeppApi,
    lines: '自动同步 Zepp App 训练（轨迹、心率）、睡眠与 HRV。',
    note: ['首次回溯近 30 天训练与睡眠，之后自动推送；漏同步可点「立即同步」补近 3 天。'],
    lastSynced: '上次完整同步：',
    lapsed: { EXPIRED: lapse('Zepp Health', 'Zepp App') },
    started: '已开始同步，训练和睡眠会在几分钟内陆续出现',
    runsAlready: '已经在同步了，训练和睡眠会陆续出现',
    farewell:
      '解绑后不再自动同步 Zepp Health 的训练和睡眠，已经同步的记录会保留。解绑时会同时请 Zepp Health 撤销对 Strivon 的授权；撤销没成功的话，可以在 Zepp App 里手动移除。',
  },
  {
    key: 'polar',
    name: 'Polar',
    letter: 'P',
    api: polarApi,
    lines: '自动同步 Polar Flow 训练（轨迹、心率）、睡眠与夜间恢复。',
    note: [
      '首次回溯近 28 天睡眠与恢复；',
      '训练只同步绑定之后的记录',
      '，更早训练可导出 FIT 在「运动录入」上传。',
    ],
    lastSynced: '上次收到数据：',
    lapsed: {
      EXPIRED: lapse('Polar', 'Polar Flow'),
      DENIED: { title: 'Polar 没有同意数据共享', text: '未同意必需的数据共享，请重新授权并同意。' },
    },
    started: '已开始同步，训练和睡眠会在几分钟内陆续出现',
    runsAlready: '刚同步过，训练和睡眠会陆续出现',
    farewell:
      '解绑后不再自动同步 Polar 的训练、睡眠和恢复数据，已经同步的记录会保留。解绑时会同时在 Polar 那边注销 Strivon 的授权；没成功的话，可以在 Polar Flow 里手动移除。',
  },
]

/**
 * Gives undefined both without a state and for a state the partner doesn't list: `DENIED` finds a
 * text for Polar but nothing for Suunto. It doesn't check whether the service is bound.
 */
export const lapsedPermissionOf = ({ lapsed }: Partner, { authState }: PartnerBinding) =>
  authState ? lapsed[authState] : undefined
