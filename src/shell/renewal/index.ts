import { showAndroidUpdateNotice } from './android-notice'
import { renewAfterSignIn } from './live-update'

/** What keeps the program inside the native shell current. Only there is it loaded. */
export { initLiveUpdate } from './live-update'

/** Call once it is known whether this start has a runner. */
export function stayCurrent() {
  renewAfterSignIn()
  void showAndroidUpdateNotice()
}
