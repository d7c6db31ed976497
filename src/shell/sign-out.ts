import { toast } from '@/lib/toast'
import { flushAnalytics } from '@/lib/telemetry'
import { useUserStore } from '@/lib/account/user'
import { useConfirmDialog } from '@/lib/confirm'
import { outbox } from '@/lib/outbox'

const askToLose = () =>
  useConfirmDialog().confirm({
    title: '还有记录没上传，仍要退出？',
    description: '退出后，这台设备上等待上传的内容会被清除。',
    confirmText: '退出并清除',
    cancelText: '先不退出',
    variant: 'destructive',
  })

/** Asks first if unsent entries would be lost. Without a network, the service is told later. */
export async function logoutFromShell() {
  await outbox.sendHeld()
  if (outbox.hasUnsentWork() && !(await askToLose())) return
  flushAnalytics('manual')
  const { error } = await useUserStore().logout()
  if (error) toast.warning(error)
}
