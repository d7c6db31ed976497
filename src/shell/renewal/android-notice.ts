/*
 * Checks at the start whether a newer Android app is published and, if it is worth announcing,
 * shows a toast that leads to the download page. A required update skips the filter on dismissals,
 * stays on screen and is never stored as dismissed.
 */
import { markRaw } from 'vue'
import { toast, type ToastOptions } from '@/lib/toast'
import {
  checkAndroidUpdate,
  dismissAndroidVersion,
  openAndroidDownloadPage,
  readDismissedAndroidVersion,
  shouldShowAndroidUpdate,
  type AndroidUpdateManifest,
} from './android-update'
import { remoteShellVersion, WEB_BUNDLE_SHELL } from './live-update'
import { ANDROID_UPDATE_TOAST_ID } from './release-notes'
import ReleaseNotesToastBody from './ReleaseNotesToastBody.vue'

export const TIME_TO_READ_MS = 15_000

/** Shared by all toasts about a newer app. They have the same id, so that a later one replaces an earlier one. */
export const androidUpdateToast = (manifest: AndroidUpdateManifest): ToastOptions => ({
  id: ANDROID_UPDATE_TOAST_ID,
  description: markRaw(ReleaseNotesToastBody),
  componentProps: { manifest },
})

/** For the start of the app. Failures aren't reported. */
export async function showAndroidUpdateNotice() {
  const update = await checkAndroidUpdate().catch(() => null)
  if (!update?.hasUpdate && !update?.isRequired) return
  const { manifest, isRequired } = update
  const { versionName, versionCode } = manifest.latest
  // A required update is shown in any case, so it doesn't wait for the remote shell, which can
  // take seconds.
  const isWorthIt = shouldShowAndroidUpdate({
    update,
    currentShell: WEB_BUNDLE_SHELL,
    remoteShell: isRequired ? null : await remoteShellVersion(),
    dismissedVersionCode: readDismissedAndroidVersion(),
  })
  if (!isWorthIt) return

  // Closing the toast, letting it run out and going to the download all count as dismissal: after
  // version code 42, only 43 or higher is announced again.
  const remember = () => {
    if (!isRequired) dismissAndroidVersion(versionCode)
  }
  const title = isRequired ? `需要升级到 ${versionName} 才能继续使用服务` : `发现新版本 ${versionName}`
  toast.warning(title, {
    ...androidUpdateToast(manifest),
    duration: isRequired ? Infinity : TIME_TO_READ_MS,
    onDismiss: remember,
    onAutoClose: remember,
    action: {
      label: '前往下载',
      onClick() {
        remember()
        void openAndroidDownloadPage(manifest)
      },
    },
  })
}
