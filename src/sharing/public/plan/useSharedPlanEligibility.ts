import { computed, ref, watch } from 'vue'
import { useUserStore } from '@/lib/account/user'
import { shareApi, type PlanShareEligibility } from '@/lib/api/shares'
import { useRead } from '@/lib/requests/read'
import { readStored, writeStored } from '@/lib/storage'

/** What a visitor wants to do with a shared session: run it with its team, or alone */
export type SharedPlanIntent = 'team' | 'personal'

/**
 * Whether the visitor may run a shared session with its team. If they have to sign in first, what they wanted is done
 * afterwards, even if the page was reloaded meanwhile.
 */
export function useSharedPlanEligibility(token: string, act: (intent: SharedPlanIntent) => unknown) {
  const user = useUserStore()
  void user.initAuth()

  const { data, error, isFetching, refetch } = useRead(
    () => ['share-link', token, 'plan-eligibility'],
    () => shareApi.planEligibility(token),
    { withoutAccount: true, when: () => !user.authRestoring },
  )

  const key = `klvr.planShare.${token}` as const
  const isSigningIn = ref(false)
  let wanted: string | null = null
  function want(intent: SharedPlanIntent) {
    if (user.isLoggedIn) return act(intent)
    wanted = intent
    writeStored(key, intent, 'session')
    isSigningIn.value = true
  }
  watch(
    () => user.isLoggedIn && data.value,
    (known) => {
      if (!known) return
      isSigningIn.value = false
      const intent = wanted ?? readStored(key, 'session')
      wanted = null
      writeStored(key, null, 'session')
      if (intent === 'team' || intent === 'personal') act(intent)
    },
    { immediate: true },
  )

  return {
    /** After a sign-in, the old answer stays until the new one arrives. */
    eligibility: computed<PlanShareEligibility | undefined>((last) => data.value ?? last),
    error,
    isLoading: computed(() => user.authRestoring || isFetching.value),
    async readAgain() {
      await user.initAuth()
      return (await refetch()).data
    },
    isLoggedIn: computed(() => user.isLoggedIn),
    isSigningIn,
    want,
  }
}
