import { ref } from 'vue'
import { businessCodeOf, type ApiEnvelope } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { isNativeApp } from '@/lib/host/native'

/** True once the runner has agreed to everything required. What must not appear earlier waits for this. */
export const consentSettled = ref(false)
/**
 * Somebody is signed in, and needn't be asked for consent now: they have agreed, or the service couldn't say whether
 * they have. Pending links wait for this.
 */
export const isConsentPromptDone = ref(false)

/** The texts on the page are older than those the service requires. */
const OUTDATED = 'consent-version-outdated'

const outdatedHint = () =>
  isNativeApp()
    ? '说明刚更新过，你看到的还是旧的。请把 App 完全关掉再打开，看过新说明后再同意。'
    : '说明刚更新过，你看到的还是旧的。点下面「重新载入」看新说明，再同意。'

/** Records that the runner agrees. */
export function useAgreement<Answer>(send: () => Promise<ApiEnvelope<Answer>>, onFailed?: () => void) {
  /** The texts are outdated, and reloading the page helps; the runner has to restart the native app instead. */
  const wantsReload = ref(false)
  const agreement = useWrite(send, {
    failed: '没记上，再试一次',
    texts: { [OUTDATED]: outdatedHint() },
    quiet: true,
    onFailed(failure) {
      wantsReload.value = businessCodeOf(failure) === OUTDATED && !isNativeApp()
      onFailed?.()
    },
  })
  return { ...agreement, wantsReload }
}

export const reloadPage = () => location.reload()
