/*
 * Presents Apple Health as a single device entry and carries out its binding, syncing and
 * unbinding. The page is a pure function of the binding read, whether health data can be reached
 * on this device, the last sync's result and the writes in progress; the composable holds these as
 * refs and recomputes the entry when one changes. A new binding is followed by a full sync, while
 * later syncs decide from the last sync time whether they have to be full. The last result lives
 * only in memory and is cleared by unbinding.
 */
import { computed, ref, shallowRef } from 'vue'
import { appleHealthApi, type AppleHealthBinding } from '@/lib/api/devices'
import { answerWith } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import {
  bindAppleHealth,
  formatAppleHealthSyncSummary,
  isAppleHealthAvailable,
  needsFullSync,
  runAppleHealthSync,
  type AppleHealthSyncResult,
} from '../apple-health/sync'
import { invalidateBinding, useBinding, type BindingState } from '../binding-reads'
import {
  isDeviceBusy,
  syncAction,
  unavailablePage,
  unbindAction,
  type Device,
  type DeviceActionKind,
  type DevicePage,
  type DeviceProgress,
} from './device'
import { appleHealthStatus } from './status'
import { formatDeviceTime } from './texts'
import { useUnbinding } from './useUnbinding'

/**
 * Picked by two questions: whether the account is bound, and whether this device can read the
 * health data itself.
 */
const STATE_LINES = {
  bound: {
    here: '打开 App 自动同步，也可手动同步。',
    away: '由 iPhone 端打开时同步，本设备不支持手动同步。',
  },
  free: { here: '点击下方按钮选择允许读取的数据。', away: '健康数据只保存在 iPhone 上，这里读不到。' },
}

export function appleHealthPage(
  binding: BindingState<AppleHealthBinding>,
  isHere: boolean,
  lastSync: AppleHealthSyncResult | null,
  doing: DeviceProgress,
): DevicePage {
  // The binding has three states: null gives the page for a failed read, undefined means that no
  // answer has come yet, and an object is the answer. While it is undefined, the page makes no
  // claim about the state and keeps the bind button disabled.
  if (binding === null) return unavailablePage('Apple 健康')
  const isBound = binding?.bound === true
  const page: DevicePage = {
    lines: [
      '同步「健康」里的训练、睡眠、静息心率与 HRV。',
      binding !== undefined && STATE_LINES[isBound ? 'bound' : 'free'][isHere ? 'here' : 'away'],
      isBound && '读取哪些数据由 iPhone 决定：设置 → 健康 → 数据访问与设备 → Strivon。',
      binding?.lastSyncedAt && `最近一次同步：${formatDeviceTime(binding.lastSyncedAt)}`,
      lastSync && formatAppleHealthSyncSummary(lastSync),
    ],
    actions: [],
    elsewhere: binding !== undefined && !isBound && !isHere && '要在 iPhone 版 App 里绑定',
    note: [
      '只读不写，仅同步新增；已直连佳明/高驰/华为运动健康的训练不重复导入；解绑保留已有记录；撤销读取权限请到「设置 → 健康 → 数据访问与设备 → Strivon」。',
    ],
  }
  // Binding and syncing read from the phone, so they are offered only where health data is
  // available. Unbinding needs no such access and is offered wherever the account is bound. On a
  // device without health data, an unbound account therefore gets no action, only the `elsewhere`
  // text.
  if (isHere && !isBound)
    page.actions.push({
      does: 'bind',
      text: doing.isBinding ? '绑定中...' : '绑定 Apple 健康',
      isBusy: doing.isBinding,
      disabled: isDeviceBusy(doing) || binding === undefined,
    })
  if (isHere && isBound) page.actions.push(syncAction(doing))
  if (isBound) page.actions.push(unbindAction(doing))
  return page
}

export function useAppleHealth() {
  const { binding, isUnread } = useBinding('apple-health', appleHealthApi.getStatus)
  // Stays false until the check has answered, so the page starts with its wording for other
  // devices and no bind or sync button.
  const isHere = ref(false)
  void isAppleHealthAvailable().then((available) => {
    isHere.value = available
  })
  const lastSync = shallowRef<AppleHealthSyncResult | null>(null)

  const { write: bind, isSending: isBinding } = useWrite(bindAppleHealth, {
    failed: '无法连接 Apple 健康，请稍后重试',
  })
  // The sync returns a bare result, so answerWith wraps it for useWrite, and sync() can unwrap it
  // as answer.data.
  const { write: read, isSending: isSyncing } = useWrite(
    async (full: boolean) => answerWith(await runAppleHealthSync(full)),
    { failed: '同步失败，请稍后重试' },
  )
  const { unbind, isUnbinding } = useUnbinding({
    service: 'apple-health',
    send: appleHealthApi.unbind,
    load: appleHealthApi.getStatus,
    question: {
      title: '解绑 Apple 健康？',
      description: '解绑后不再从 iPhone 同步训练和健康数据，已经同步的记录会保留。',
    },
    done: '已关闭 Apple 健康同步',
    failed: '关闭失败，请稍后重试',
  })

  async function sync(full: boolean) {
    const answer = await read(full)
    // A sync that gave no answer keeps the previous result on the page and refreshes nothing.
    if (!answer) return
    lastSync.value = answer.data
    toast.success(formatAppleHealthSyncSummary(answer.data))
    await Promise.all([invalidateTraining(), invalidateBinding('apple-health')])
  }

  async function act(deed: DeviceActionKind) {
    // The time of the last sync decides between a full and an incremental read. It is taken at the
    // press, so it reflects the newest binding that was read.
    if (deed === 'sync') return sync(needsFullSync(binding.value?.lastSyncedAt))
    if (deed === 'unbind') {
      if (await unbind()) lastSync.value = null
      return
    }
    // What remains is 'bind'. The binding is refreshed before the first full sync, so the page
    // doesn't depend on that sync's success to show the account as bound.
    if (!(await bind())) return
    await invalidateBinding('apple-health')
    await sync(true)
  }

  return computed<Device[]>(() => [
    {
      key: 'apple-health',
      name: 'Apple 健康',
      letter: '健',
      provider: 'APPLE_HEALTH',
      status: appleHealthStatus(binding.value),
      isBound: binding.value?.bound === true,
      isListed: true,
      isUnread: isUnread.value,
      page: appleHealthPage(binding.value, isHere.value, lastSync.value, {
        isBinding: isBinding.value,
        isSyncing: isSyncing.value,
        isUnbinding: isUnbinding.value,
      }),
      act,
    },
  ])
}
