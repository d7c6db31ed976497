import { defineAsyncComponent } from 'vue'
import { isAndroidApp } from '@/lib/host/native'
import { appSettings } from '@/settings/open'
import { showAndroidUpdateNotice } from './android-notice'
import { renewAfterSignIn } from './live-update'

/** Keeps the native app and its web bundle up to date. Only loaded in the native app. */
export { initLiveUpdate } from './live-update'

/** Call it once it is known whether somebody is signed in. */
export function stayCurrent() {
  if (isAndroidApp()) appSettings.value = defineAsyncComponent(() => import('./AndroidUpdatePanel.vue'))
  renewAfterSignIn()
  void showAndroidUpdateNotice()
}
