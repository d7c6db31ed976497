import { toast } from '@/lib/toast'
import { flushAnalytics } from '@/lib/telemetry'
import { useUserStore } from '@/lib/account/user'

/** Signing out as the menu and the consent gate ask for it. Offline it is finished with the service later. */
export async function logoutFromShell() {
  flushAnalytics('manual')
  const { error } = await useUserStore().logout()
  if (error) toast.warning(error)
}
