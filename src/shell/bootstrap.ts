/*
 * Starts the page in a fixed order: platform and display set-up first, then a linked page if there
 * is one, otherwise the Vue app. Restoring the session begins before the app is mounted but is
 * only awaited afterwards, so the first view doesn't wait for the service. Links, app updates and
 * retries of the sign-in follow once that first attempt has ended. Modules that only some devices
 * need are imported on demand.
 */
import { createApp, watch } from 'vue'
import { installReviewClock, isUnderReview } from '@/lib/host/review'
import { API_BASE_URL } from '@/lib/requests/http'
import {
  applyIosViewportFix,
  captureMiniProgramEntryFlag,
  configureStatusBar,
  isNativeApp,
  lockPortraitOnSmallScreens,
  onAppStateChange,
  rerouteExternalLinkClicks,
} from '@/lib/host/native'
import { keepKeysForInputMethod } from '@/lib/input-method'
import { loadDisplayPreferences } from '@/lib/account/preferences'
import { sessionFetchQuiet } from '@/lib/requests/session-fetch'
import { hasDatabase, removeExpiredSavedValues } from '@/lib/runner-storage'
import { onSignOut } from '@/lib/session'
import { installStaleChunkReload, reloadOnStaleChunk } from './stale-chunk'
import { connectTelemetry, flushAnalytics, setAnalyticsUserId } from '@/lib/telemetry'
import { useUserStore } from '@/lib/account/user'
import { whenIdle } from '@/lib/when-idle'
import { applyColorMode } from '@/ui/color-mode'
import { applyStoredFontScale } from '@/ui/font-scale'
import App from './App.vue'
import { reportNativeAppVersion } from './app-version'
import { createAuthRecoveryRetry } from './auth-recovery'
import { followLinks, openLinkedPage } from './links'
import { watchTextInput } from './renewal/page-in-use'

/**
 * Asks whether each database exists before importing the module that cleans it, so a device
 * without them loads neither module.
 */
async function forgetOld() {
  removeExpiredSavedValues()
  if (await hasDatabase('strivon-outbox')) await (await import('@/lib/outbox/files')).removeStoredFiles([])
  if (await hasDatabase('strivon-import'))
    await (await import('@/devices/import/saved-files')).deleteOldFiles()
}

/** Prepares the platform and shows the page, while the service is asked who is signed in. */
export async function bootstrapApp() {
  installReviewClock()
  captureMiniProgramEntryFlag()
  watchTextInput()
  installStaleChunkReload()
  applyColorMode()
  applyStoredFontScale()
  applyIosViewportFix()
  void lockPortraitOnSmallScreens()
  rerouteExternalLinkClicks()
  keepKeysForInputMethod()
  void reportNativeAppVersion()
  connectTelemetry((path, request) => sessionFetchQuiet(API_BASE_URL + path, request))

  // If a linked page has been opened, nothing below runs: no app is created and no session is
  // restored.
  if (await openLinkedPage()) return
  // Stays null outside the native app, which turns the later `renewal?.` calls into no-ops.
  const renewal = isNativeApp() ? await import('./renewal') : null
  await renewal?.initLiveUpdate()
  if (renewal) onSignOut(async () => (await import('@/capture/hand-over')).deleteExportedFiles())

  const app = createApp(App)
  // An error that the stale-chunk check takes on isn't logged; the others go to the console.
  app.config.errorHandler = (error) => {
    if (!reloadOnStaleChunk(error)) console.error(error)
  }

  const user = useUserStore()
  const restored = user.initAuth()
  // Being immediate, this also runs for the id known right now, before mounting, and then again at
  // each sign-in, sign-out or change of account.
  watch(
    () => user.currentUserId,
    (id) => {
      setAnalyticsUserId(id)
      if (!isUnderReview()) void loadDisplayPreferences(id)
    },
    { immediate: true },
  )
  void configureStatusBar()
  app.mount('#app')

  whenIdle(() => forgetOld().catch(() => {}))

  await restored
  void followLinks()
  renewal?.startAppUpdates()
  // Created after the first attempt, because it decides at creation whether to start a timer. If
  // recovery is pending then, the next try comes after 1 second; if not, it waits for a wake-up
  // and asks the condition again.
  const retry = createAuthRecoveryRetry(
    () => user.initAuth(),
    () => user.authRecoveryPending && !user.isAuthenticated && !user.loading,
  )
  void onAppStateChange((isActive) => {
    if (isActive) retry.wake()
    else void flushAnalytics('background')
  })
}
