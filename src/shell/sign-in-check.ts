import { computed, ref, watch } from 'vue'
import { useUserStore } from '@/lib/account/user'
import { rememberSignedIn, wasSignedInLast } from './first-frame'

const PATIENCE_MS = 3000

/**
 * `isUnchecked`: a runner was signed in when this page was last used, and the service hasn't said yet whether they still
 * are. Without a network it stays true until the network is back.
 */
export function useSignInCheck(loadApp: () => Promise<unknown>) {
  const user = useUserStore()
  const isUnchecked = ref(wasSignedInLast())
  const isPatient = ref(true)

  watch(
    () => user.isLoggedIn || !(user.authRestoring || user.authRecoveryPending),
    (isAnswered) => {
      if (isAnswered) isUnchecked.value = false
    },
    { immediate: true, flush: 'sync' },
  )
  watch(() => user.isLoggedIn || isUnchecked.value, rememberSignedIn, { immediate: true })
  // Without an answer or an error, the wait ends after `PATIENCE_MS`, but not before the app has loaded.
  const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))
  void Promise.all([patience, isUnchecked.value && loadApp()]).then(() => {
    isPatient.value = false
  })

  return {
    isUnchecked,
    /** While true, the runner's first frame stays on the screen, because the answer may still come. */
    isWaiting: computed(() => isUnchecked.value && isPatient.value && !user.authRecoveryPending),
  }
}
