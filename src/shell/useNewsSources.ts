import { onBeforeUnmount, watch } from 'vue'
import { useArrivals, type OnScreen } from '@/inbox/arrivals'
import { areNotificationsOn } from '@/inbox/phone/enabled'
import { useToday } from '@/lib/account/clock'
import { isUnderReview } from '@/lib/host/review'
import { loadDisplayPreferences } from '@/lib/account/preferences'
import { useUserStore } from '@/lib/account/user'
import { noticesKey } from '@/lib/api/notifications'
import { isNativeApp } from '@/lib/host/native'
import { useAppViewport } from '@/lib/host/viewport'
import { innerPages } from '@/lib/navigation'
import { onNews, publishNews, type ChangeCertainty } from '@/lib/news'
import { invalidateAfterNews } from '@/lib/requests/read'
import { useReturnToPage } from '@/lib/returning'
import { runnerId } from '@/lib/session'
import { listenToOtherTabs } from '@/training/reading'

const AWAY_MS = 60_000
/**
 * Once the last refresh is this old, the next change of view or page reads again what may have changed. A runner who
 * stays where they are isn't disturbed.
 */
const STALE_MS = 5 * 60_000

/** Publishes news when something may have changed elsewhere, for example after an absence or in another tab. */
export function useNewsSources(onScreen: () => OnScreen) {
  const { isOnline } = useAppViewport()
  let readAt = Date.now()
  /** Reads again what may have changed unnoticed. Without a network, this happens once the network is back. */
  function readAgain(certainty: ChangeCertainty) {
    if (!isOnline.value) return
    readAt = Date.now()
    publishNews('training', 'recent')
    publishNews('profile', certainty)
    publishNews('teams', certainty)
    publishNews('injuries', certainty)
    void invalidateAfterNews(certainty, ...noticesKey)
  }
  useReturnToPage(() => readAgain('perhaps'), AWAY_MS)
  // A request that is still running may be from yesterday, or stuck on a broken line, so new ones are sent.
  watch([useToday(), isOnline], () => readAgain('any'))
  watch(
    () => ({ ...onScreen(), ...innerPages }),
    () => Date.now() - readAt >= STALE_MS && readAgain('perhaps'),
  )
  followRunner()
  if (!isUnderReview()) {
    useArrivals(onScreen)
    watch(() => isNativeApp() || areNotificationsOn.value, tellOutside, { immediate: true })
  }
  onBeforeUnmount(
    listenToOtherTabs(
      () => runnerId.value,
      () => publishNews('training', 'any'),
    ),
  )
}

/** Shows notifications outside the app. The native app needs this even if they are off: an older one may be pressed. */
function tellOutside(isWanted: boolean, _before: unknown, onCleanup: (stop: () => void) => void) {
  if (!isWanted) return
  const telling = import('@/inbox/phone/notifications').then((outside) => outside.showNotifications())
  telling.catch(() => {})
  onCleanup(() => void telling.then((stop) => stop()).catch(() => {}))
}

/** Keeps the runner's name, time zone and preferences up to date. */
function followRunner() {
  const user = useUserStore()
  onNews('profile', () => {
    void user.refreshCurrentUser()
    if (!isUnderReview()) void loadDisplayPreferences(user.currentUserId)
  })
}
