/*
 * Presents Huawei Health as a device entry for accounts that are already bound, and explains to
 * others that binding is paused. The server's authState selects a problem text, and together with
 * `bound` it decides what the page shows and offers. Syncing goes through the counted sync, which
 * also re-reads the binding when an error code reveals a changed state. Unbinding takes two steps:
 * the action only opens a question, and the answer to it calls unbind with the choice about the
 * data.
 */
import { computed, ref } from 'vue'
import { huaweiApi, type DeviceSyncResult, type HuaweiBinding } from '@/lib/api/devices'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { invalidateBinding, isUnbound, useBinding, type BindingState } from '../binding-reads'
import {
  importedRunsText,
  syncAction,
  unavailablePage,
  unbindAction,
  type Device,
  type DeviceActionKind,
  type DevicePage,
  type DeviceProblem,
  type DeviceProgress,
} from './device'
import { huaweiAuthorizationItems, huaweiHistoryNote, huaweiStatus, summarizeAuthorization } from './status'
import {
  formatDeviceTime,
  formatSyncSummary,
  HUAWEI_BINDING_PAUSED_TEXT,
  HUAWEI_ERROR_TEXTS,
  lastSyncLine,
} from './texts'
import { useAuthorization } from './useAuthorization'
import { useCountedSync } from './useCountedSync'

/**
 * Keyed by unknown so that any authState, even a missing one, can be looked up without a cast.
 * States that aren't listed count as no problem.
 */
const PROBLEMS = new Map<unknown, DeviceProblem>([
  [
    'EXPIRED',
    {
      mark: 'auth-expired',
      title: '华为运动健康授权已失效',
      text: '授权到期或已在华为运动健康取消，重新授权后恢复同步。',
      canReauth: true,
    },
  ],
  [
    'DENIED',
    {
      mark: 'auth-denied',
      title: '「华为运动健康服务」已关闭',
      text: '请在华为运动健康 App「我的 > 隐私管理」（iPhone 是「我的 > 第三方服务」）打开「华为运动健康服务」，再点「立即同步」。重新授权无法解决此问题。',
      canReauth: false,
    },
  ],
  [
    'BETA_LIMITED',
    {
      mark: 'beta-limited',
      title: '华为运动健康测试名额已满',
      text: '华为运动健康接入审核期间测试名额已满。授权已保留，开放后自动同步，不需要做任何操作。',
      canReauth: false,
    },
  ],
])
const GUIDE = { brand: 'huawei', text: '手动导入华为运动健康历史记录' } as const

function stateLine({ bound, authState }: HuaweiBinding): string {
  if (!bound) return HUAWEI_BINDING_PAUSED_TEXT
  // For a listed problem this line only points to the problem block below, so the cause isn't told
  // twice.
  return PROBLEMS.has(authState) ? '原因和恢复办法见下方。' : '可随时同步最新数据，访问令牌到期会自动续期。'
}

function huaweiPage(
  binding: BindingState<HuaweiBinding>,
  lastSync: DeviceSyncResult | null,
  doing: DeviceProgress,
): DevicePage {
  if (binding === null) return unavailablePage('华为运动健康', GUIDE)
  // Needs both conditions: an account bound before the service became unavailable still gets the
  // full page, with its sync and unbind actions. An undefined binding passes as well.
  if (binding && !binding.available && !binding.bound)
    return { lines: ['华为运动健康的连接暂未开放，开放后可以在这里绑定。'], actions: [], guide: GUIDE }
  // The empty object stands in while the binding is being read. `bound` is then undefined, which
  // leaves out the problem, the authorization summary and all actions.
  const { bound, authState, authorizedUntil, requestedScopes } = binding ?? {}
  // The permission summary is hidden for EXPIRED and DENIED, where ticking more permissions
  // wouldn't help, but it stays for BETA_LIMITED. A known account that isn't bound gets one
  // permanently disabled button instead of an empty row.
  return {
    lines: [
      '同步锻炼记录（含心率、配速与轨迹）。',
      binding && stateLine(binding),
      authorizedUntil && `授权有效期至：${formatDeviceTime(authorizedUntil)}`,
      doing.isSyncing ? importedRunsText(doing) : lastSync && lastSyncLine(lastSync),
    ],
    problem: Boolean(bound) && PROBLEMS.get(authState),
    authorization: Boolean(bound) &&
      authState !== 'EXPIRED' &&
      authState !== 'DENIED' && {
        summary: summarizeAuthorization(huaweiAuthorizationItems(binding!)),
        hint: '点「重新授权」补勾对应权限即可，不用先解绑，已有记录不受影响。',
      },
    actions: bound
      ? [syncAction(doing), unbindAction(doing)]
      : binding
        ? [{ does: 'bind', text: '暂时不可用', disabled: true }]
        : [],
    note: [
      `授权页上的每一项可以单独勾选，之后随时补授。${huaweiHistoryNote(requestedScopes)}解绑会同时撤销本应用在华为运动健康的授权。`,
    ],
    guide: GUIDE,
  }
}

/** New accounts can't be bound for now; existing bindings keep working. */
export function useHuawei() {
  const { binding, isUnread } = useBinding('huawei', huaweiApi.getBindStatus)

  // Without leavesPage, a browser tries a new tab first and uses this one only if none opens.
  const { authorize, isLeaving } = useAuthorization({
    vendor: 'huawei',
    askStart: huaweiApi.getOAuthUrl,
    handoff: ['huawei', '华为运动健康'],
    failed: '无法连接华为运动健康，请稍后重试',
    texts: HUAWEI_ERROR_TEXTS,
  })
  // These codes match the states in PROBLEMS, so after such a failure the refreshed binding can
  // bring up the fitting explanation.
  const { sync, isSyncing, arrived, lastSync } = useCountedSync({
    service: 'huawei',
    send: huaweiApi.sync,
    texts: HUAWEI_ERROR_TEXTS,
    stateCodes: ['huawei-authorization-expired', 'huawei-permission-denied', 'huawei-beta-user-limit'],
  })
  const { write: sendUnbinding, isSending: isUnbinding } = useWrite(huaweiApi.unbind, {
    failed: '解绑失败，请稍后重试',
    texts: HUAWEI_ERROR_TEXTS,
    // Lets useWrite settle by a fresh status read whether the account is unbound, instead of
    // relying on the answer to the request alone.
    isDone: () => isUnbound(huaweiApi.getBindStatus),
  })

  async function syncAndTell() {
    const result = await sync()
    if (!result) return
    // Such a sync has succeeded as a request, yet its counts would suggest that there was simply
    // nothing new. The runner is told about the missing permission instead. The refresh below
    // follows in both cases, since sleep and heart rate may have arrived.
    if (result.activityRecordsNotGranted)
      toast.info(
        '没有授权「锻炼记录」，锻炼记录同步不了；授权了的睡眠、心率等照常同步。点「重新授权」勾上就能同步',
      )
    else toast.success(formatSyncSummary(result))
    await Promise.all([invalidateTraining(), invalidateBinding('huawei')])
  }

  /** Opens the dialog that asks whether the data is deleted too. */
  const asksUnbinding = ref(false)
  // Called by the dialog, not by act. If the request fails, the dialog stays open and the last
  // result is kept, so the runner can try again with the same choice.
  async function unbind(deleteData: boolean) {
    if (!(await sendUnbinding(deleteData))) return
    asksUnbinding.value = false
    lastSync.value = null
    toast.success(
      deleteData ? '已解绑，从华为运动健康同步来的数据已删除' : '华为运动健康已解绑，已同步的数据保留',
    )
    // Training data is refreshed only if it was deleted too; otherwise the first entry is just
    // false, which Promise.all accepts.
    await Promise.all([deleteData && invalidateTraining(), invalidateBinding('huawei')])
  }

  function act(deed: DeviceActionKind) {
    if (deed === 'sync') return syncAndTell()
    if (deed === 'unbind') {
      // Nothing is sent yet. The runner first has to choose whether the synced data goes as well.
      asksUnbinding.value = true
      return
    }
    // 'bind' means authorizing again here, so it needs an existing binding. An unbound, unread or
    // unreachable one ends in the toast, even if a button were to offer the action.
    if (binding.value?.bound) return authorize()
    toast.error(HUAWEI_BINDING_PAUSED_TEXT)
  }

  const devices = computed<Device[]>(() => [
    {
      key: 'huawei',
      name: '华为运动健康',
      letter: '华',
      provider: 'HUAWEI',
      status: huaweiStatus(binding.value),
      isBound: binding.value?.bound === true,
      isListed: true,
      isUnread: isUnread.value,
      page: huaweiPage(binding.value, lastSync.value, {
        isBinding: isLeaving.value,
        isSyncing: isSyncing.value,
        isUnbinding: isUnbinding.value,
        arrived: arrived.value,
      }),
      act,
    },
  ])
  // Besides the entry, this hands out what the unbinding dialog needs: its open flag, its progress
  // and the call that confirms it.
  return { devices, asksUnbinding, isUnbinding, unbind }
}
