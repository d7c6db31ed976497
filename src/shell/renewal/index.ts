import { defineAsyncComponent } from 'vue'
import { isAndroidApp } from '@/lib/host/native'
import { appSettings } from '@/settings/open'
import { showAndroidUpdateNotice } from './android-notice'
import { renewAfterSignIn } from './live-update'

/** What keeps the program inside the native shell current. Only there is it loaded. */
export { initLiveUpdate } from './live-update'

/** Call once it is known whether this start has a runner. */
export function stayCurrent() {
  if (isAndroidApp()) appSettings.value = defineAsyncComponent(() => import('./AndroidUpdatePanel.vue'))
  renewAfterSignIn()
  void showAndroidUpdateNotice()
}
