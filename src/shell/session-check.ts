import { computed, ref, watch } from 'vue'
import { useUserStore } from '@/lib/account/user'
import { opensForRunner, rememberWhoOpens } from './first-frame'

const PATIENCE_MS = 3000

/**
 * Whose page it is, as long as the service hasn't said: this device was signed in when the page opened. A network that
 * is away or slow leaves that open, and the session goes on when it is back.
 */
export function useSessionCheck(loadApp: () => Promise<unknown>) {
  const user = useUserStore()
  const isUnchecked = ref(opensForRunner())
  const isPatient = ref(true)

  watch(
    () => user.isLoggedIn || !(user.authRestoring || user.authRecoveryPending),
    (isAnswered) => {
      if (isAnswered) isUnchecked.value = false
    },
    { immediate: true, flush: 'sync' },
  )
  watch(() => user.isLoggedIn || isUnchecked.value, rememberWhoOpens, { immediate: true })
  // As long as the app itself is on its way, nobody waits for the answer.
  const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))
  void Promise.all([patience, isUnchecked.value && loadApp()]).then(() => {
    isPatient.value = false
  })

  return {
    isUnchecked,
    /** The runner's frame stands a moment longer. */
    isWaiting: computed(() => isUnchecked.value && isPatient.value && !user.authRecoveryPending),
  }
}
