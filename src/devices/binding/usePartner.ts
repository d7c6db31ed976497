/*
 * Builds the device entry of one partner service, with the reads and writes behind it and the page
 * that shows them. usePartner polls the binding, counts imported runs from the same data and wires
 * up authorising, syncing and unbinding. Its computed list hands those states to partnerPage,
 * which keeps no state of its own and turns them into lines and actions. Actions run through act,
 * and the new read after a sync flows back into the computed list.
 */
import { computed } from 'vue'
import type { PartnerBinding } from '@/lib/api/devices'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { invalidateBinding, useBinding, type BindingState } from '../binding-reads'
import {
  importedRunsText,
  isDeviceBusy,
  unavailablePage,
  unbindAction,
  type Device,
  type DeviceActionKind,
  type DevicePage,
  type DeviceProgress,
} from './device'
import { lapsedPermissionOf, type Partner } from './partners'
import { partnerStatus } from './status'
import { formatDeviceTime, partnerErrorTexts } from './texts'
import { useAuthorization } from './useAuthorization'
import { useSyncedRuns } from './useSyncedRuns'
import { useUnbinding } from './useUnbinding'

const SYNC_POLL_MS = 10_000

export function partnerPage(
  partner: Partner,
  binding: BindingState<PartnerBinding>,
  doing: DeviceProgress,
): DevicePage {
  const { name } = partner
  // Null stands for a state that couldn't be read. Undefined falls through to the empty object
  // below and ends as a bind button that is disabled, since `available` is missing.
  if (binding === null) return unavailablePage(name)
  const { available, bound, syncing, lastSyncedAt, suuntoUsername } = binding ?? {}
  // `bound` can only be truthy when binding exists, which is why the `!` holds.
  const lapse = bound ? lapsedPermissionOf(partner, binding!) : undefined
  const disabled = isDeviceBusy(doing)
  const page: DevicePage = {
    lines: [
      partner.lines,
      bound && suuntoUsername && `已绑定 Suunto 账号：${suuntoUsername}`,
      syncing && '后台同步中，几分钟内出现，无需停留此页。',
      syncing && importedRunsText(doing),
      !syncing && bound && lastSyncedAt && partner.lastSynced + formatDeviceTime(lastSyncedAt),
    ],
    problem: lapse && { ...lapse, mark: 'auth-expired', canReauth: true },
    actions: [],
    note: partner.note,
  }
  if (!bound) {
    // An unavailable service says so even while isBinding is set, because that case is tested
    // first.
    const text = binding && !available ? '暂时不可用' : doing.isBinding ? '跳转中...' : `绑定 ${name}`
    page.actions.push({ does: 'bind', text, isBusy: doing.isBinding, disabled: disabled || !available })
    return page
  }
  // A lapsed permission takes away the sync action but not the unbinding below; the problem
  // carries canReauth instead.
  if (!lapse)
    page.actions.push({
      does: 'sync',
      text: syncing ? '同步中...' : '立即同步',
      isBusy: Boolean(syncing) || doing.isSyncing,
      disabled: disabled || Boolean(syncing),
    })
  page.actions.push(unbindAction(doing))
  return page
}

export function usePartner(partner: Partner) {
  const { key, name, letter, api } = partner
  const texts = partnerErrorTexts(key, name)
  // Asks again every 10 seconds while the answer says syncing; false stops the polling.
  const { data, binding, isUnread } = useBinding(key, api.getBindStatus, (answer) =>
    answer?.syncing ? SYNC_POLL_MS : false,
  )
  const arrived = useSyncedRuns(name, () => data.value)

  const { authorize, isLeaving } = useAuthorization({
    vendor: key,
    askStart: api.getOAuthUrl,
    handoff: [key, name],
    failed: `无法连接 ${name}，请稍后重试`,
    texts,
  })
  const { write: sync, isSending: isSyncing } = useWrite(api.sync, { failed: '同步失败，请稍后重试', texts })
  const { unbind, isUnbinding } = useUnbinding({
    service: key,
    send: () => api.unbind(),
    load: api.getBindStatus,
    question: { title: `解绑 ${name}？`, description: partner.farewell },
    done: `${name} 已解绑`,
    texts,
  })

  async function act(deed: DeviceActionKind) {
    if (deed === 'bind') return authorize()
    if (deed === 'unbind') return unbind()
    const answer = await sync()
    // Without an answer there is neither a success message nor a new read.
    if (!answer) return
    toast.success(answer.data?.started ? partner.started : partner.runsAlready)
    // The new read picks up `syncing` if the service reports it, and that starts the polling
    // above.
    await invalidateBinding(key)
  }

  return computed<Device[]>(() => [
    {
      key,
      name,
      letter,
      provider: key.toUpperCase(),
      status: partnerStatus(binding.value, Object.keys(partner.lapsed) as (keyof Partner['lapsed'])[]),
      isBound: binding.value?.bound === true,
      // A service whose state can't be read may well be bound.
      isListed: binding.value === null || Boolean(binding.value?.available || binding.value?.bound),
      isUnread: isUnread.value,
      page: partnerPage(partner, binding.value, {
        isBinding: isLeaving.value,
        isSyncing: isSyncing.value,
        isUnbinding: isUnbinding.value,
        arrived: arrived.value,
      }),
      act,
    },
  ])
}
