import { defineAsyncComponent } from 'vue'
import { isAndroidApp } from '@/lib/host/native'
import { androidAppSettings } from '@/settings/open'
import { showAndroidUpdateNotice } from './android-notice'
import { updateAfterSignIn } from './live-update'

/** Keeps the native app and its web bundle up to date. Only loaded in the native app. */

export { initLiveUpdate } from './live-update'

/** Call it once it is known whether somebody is signed in. */
export function startAppUpdates() {
  if (isAndroidApp())
    androidAppSettings.value = defineAsyncComponent(() => import('./AndroidUpdatePanel.vue'))
  updateAfterSignIn()
  void showAndroidUpdateNotice()
}
