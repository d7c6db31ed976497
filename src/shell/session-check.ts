import { computed, ref, watch } from 'vue'
import { useUserStore } from '@/lib/account/user'
import { rememberSignedIn, wasSignedInLast } from './first-frame'

const PATIENCE_MS = 3000

/**
 * Until the service says who is signed in, the page relies on what this device remembers: `isUnchecked` if a runner was
 * signed in when it was last used. If the network is slow or missing, the session continues once it is back.
 */
export function useSessionCheck(loadApp: () => Promise<unknown>) {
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
  // If no answer comes, the wait lasts for `PATIENCE_MS`, or until the app has loaded if that takes longer.
  const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))
  void Promise.all([patience, isUnchecked.value && loadApp()]).then(() => {
    isPatient.value = false
  })

  return {
    isUnchecked,
    /** The runner's first frame stays for a moment, because the answer may still come. */
    isWaiting: computed(() => isUnchecked.value && isPatient.value && !user.authRecoveryPending),
  }
}
