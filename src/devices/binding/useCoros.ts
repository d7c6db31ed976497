/*
 * Presents COROS as a device entry, from the session that the server reports to the page and its
 * buttons. Status, state line and page are pure functions of the session, the last sync and the
 * writes in progress; the composable feeds them its refs and routes each press to authorization,
 * sync or unbinding. Two facts of the session are kept apart throughout: whether the account is
 * connected, and whether the official channel is open for new authorizations. An existing
 * connection keeps its sync and unbind actions even if the channel is closed.
 */
import { computed } from 'vue'
import { corosApi, type CorosConnection } from '@/lib/api/coros'
import type { DeviceSyncResult } from '@/lib/api/devices'
import { backgroundOptions } from '@/lib/requests/requests'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { useBinding, type BindingState } from '../binding-reads'
import {
  importedRunsText,
  isDeviceBusy,
  syncAction,
  unavailablePage,
  unbindAction,
  type Device,
  type DeviceActionKind,
  type DevicePage,
  type DeviceProgress,
} from './device'
import {
  authorizationStatus,
  COROS_AUTHORIZATION_ITEMS,
  STATUS_AUTH_EXPIRED,
  STATUS_CHECKING,
  STATUS_NOT_OPEN,
  STATUS_UNBOUND,
  STATUS_UNKNOWN,
  summarizeAuthorization,
  type DeviceStatus,
} from './status'
import { COROS_ERROR_TEXTS, formatSyncSummary, lastSyncLine } from './texts'
import { useAuthorization } from './useAuthorization'
import { useCountedSync } from './useCountedSync'
import { useUnbinding } from './useUnbinding'

/**
 * The items don't depend on the session, so one summary is computed at load time and shared by the
 * status and the page.
 */
const EVERYTHING = summarizeAuthorization(COROS_AUTHORIZATION_ITEMS)

export function corosStatus(session: BindingState<CorosConnection>): DeviceStatus {
  if (session === undefined) return STATUS_CHECKING
  // Only null can get here, since undefined was handled above. Swapping the two checks would show
  // a pending read as an unknown status.
  if (!session) return STATUS_UNKNOWN
  // Checked before mcpEnabled, so closing the channel doesn't make a connected account look
  // unavailable.
  if (session.connected) return session.needsReauth ? STATUS_AUTH_EXPIRED : authorizationStatus(EVERYTHING)
  return session.mcpEnabled ? STATUS_UNBOUND : STATUS_NOT_OPEN
}

/**
 * The need for a new authorization comes first, because such a session may still be connected and
 * would otherwise be described as ready to sync.
 */
function stateLine(session: CorosConnection): string {
  if (session.needsReauth)
    return session.accountUnavailable
      ? '高驰一直拿不到这个账号的数据，已停止同步。重新授权时请登录手表同步数据用的那个高驰账号。'
      : '高驰授权已失效，已停止同步。'
  if (session.connected) return '已授权绑定，可随时同步最新活动。'
  return session.mcpEnabled ? '官方授权同步训练活动，无需密码。' : '高驰绑定暂未开放。'
}

const GUIDE = { brand: 'coros', text: '补绑定前的历史记录' } as const

export function corosPage(
  session: BindingState<CorosConnection>,
  lastSync: DeviceSyncResult | null,
  doing: DeviceProgress,
): DevicePage {
  if (session === null) return unavailablePage('高驰', GUIDE)
  const isConnected = session?.connected === true
  // Counts only on a connected session. It replaces the sync button by the one for authorizing
  // again and hides the authorization summary.
  const needsReauth = isConnected && session.needsReauth === true
  const isOpen = session?.mcpEnabled === true
  const { isBinding } = doing
  const isBusy = isDeviceBusy(doing)
  const page: DevicePage = {
    lines: [
      session && stateLine(session),
      session?.email && `高驰昵称：${session.email}`,
      doing.isSyncing ? importedRunsText(doing) : lastSync && lastSyncLine(lastSync),
    ],
    authorization: isConnected && !needsReauth && { summary: EVERYTHING },
    actions: [],
    note: [
      `首次绑定会回溯最近 90 天的活动，之后仅同步新增。${isOpen ? '官方接口每 24 小时限导 50 条，其余自动补齐。' : ''}`,
    ],
    guide: GUIDE,
  }
  const leaving = '正在跳转高驰...'
  // At most one of these main actions is added. An expired session on a closed channel still shows
  // its button, but disabled; an unconnected session on a closed channel gets none at all, and the
  // state line explains why.
  if (needsReauth)
    page.actions.push({
      does: 'bind',
      text: isBinding ? leaving : '重新授权',
      isBusy: isBinding,
      disabled: isBusy || !isOpen,
    })
  else if (isConnected) page.actions.push(syncAction(doing))
  else if (isOpen)
    page.actions.push({
      does: 'bind',
      text: isBinding ? leaving : '用高驰官方授权绑定',
      isBusy: isBinding,
      disabled: isBusy,
    })
  // Added independently of the chain above, so an expired connection can be removed without being
  // renewed first.
  if (isConnected) page.actions.push(unbindAction(doing))
  return page
}

export function useCoros() {
  // Wrapped in a function so that this read is sent with backgroundOptions; the check after
  // unbinding passes the same method without them.
  const { binding: session, isUnread } = useBinding('coros', () =>
    corosApi.getSessionStatus(backgroundOptions),
  )

  // With leavesPage, a browser goes to the COROS page in this tab, so no pop-up blocker can get in
  // the way.
  const { authorize, isLeaving } = useAuthorization({
    vendor: 'coros',
    askStart: corosApi.getOAuthUrl,
    handoff: ['coros', '高驰'],
    failed: '无法打开高驰官方授权，请稍后重试',
    texts: COROS_ERROR_TEXTS,
    leavesPage: true,
  })
  // If a sync fails with either of these codes, the session is read again, and the page can change
  // from syncing to authorizing.
  const { sync, isSyncing, arrived, lastSync } = useCountedSync({
    service: 'coros',
    send: corosApi.sync,
    texts: COROS_ERROR_TEXTS,
    stateCodes: ['coros-oauth-expired', 'coros-oauth-required'],
  })
  const { unbind, isUnbinding } = useUnbinding({
    service: 'coros',
    send: corosApi.disconnect,
    load: corosApi.getSessionStatus,
    question: {
      title: '解绑高驰？',
      description: '解绑后不再自动同步高驰的训练，已经同步的记录会保留。',
    },
    done: '高驰已解绑',
    failed: '解绑失败',
  })

  async function act(deed: DeviceActionKind) {
    if (deed === 'bind') return authorize()
    if (deed === 'unbind') {
      // Without this, the page would go on showing the last sync of an account that is no longer
      // bound. A failed or cancelled unbinding keeps it.
      if (await unbind()) lastSync.value = null
      return
    }
    const result = await sync()
    // useCountedSync has already stored the result for the page by now, and leaves it undefined on
    // failure. What is left to do is the toast and the refresh of the training data that new
    // activities have made stale.
    if (!result) return
    toast.success(formatSyncSummary(result))
    await invalidateTraining()
  }

  return computed<Device[]>(() => [
    {
      key: 'coros',
      name: '高驰 COROS',
      letter: '高',
      provider: 'COROS',
      status: corosStatus(session.value),
      isBound: session.value?.connected === true,
      isListed: true,
      isUnread: isUnread.value,
      page: corosPage(session.value, lastSync.value, {
        isBinding: isLeaving.value,
        isSyncing: isSyncing.value,
        isUnbinding: isUnbinding.value,
        arrived: arrived.value,
      }),
      act,
    },
  ])
}
