import { ref } from 'vue'
import { isNativeApp } from '@/lib/host/native'

/** True once nothing about consent is open any more; what must not show before it waits for this. */
export const consentSettled = ref(false)

/** The texts on the page are older than those the service requires. */
export const OUTDATED_CONSENT = 'consent-version-outdated'

export const outdatedConsentHint = () =>
  isNativeApp()
    ? '说明刚更新过，你看到的还是旧的。请把 App 完全关掉再打开，看过新说明后再同意。'
    : '说明刚更新过，你看到的还是旧的。点下面「重新载入」看新说明，再同意。'

export const canReloadForConsent = () => !isNativeApp()
export const reloadPage = () => location.reload()
