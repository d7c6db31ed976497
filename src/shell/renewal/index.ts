import { defineAsyncComponent } from 'vue'
import { isAndroidApp } from '@/lib/host/native'
import { androidAppSettings } from '@/settings/open'
import { showAndroidUpdateNotice } from './android-notice'
import { updateAfterSignIn } from './live-update'

/** Updates the web bundle, and announces new versions of the Android app. Only loaded in the native app. */

export { initLiveUpdate } from './live-update'

/** Call it after the attempt to restore the session. */
export function startAppUpdates() {
  if (isAndroidApp())
    androidAppSettings.value = defineAsyncComponent(() => import('./AndroidUpdatePanel.vue'))
  updateAfterSignIn()
  void showAndroidUpdateNotice()
}
