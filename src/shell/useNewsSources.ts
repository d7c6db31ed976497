import { onBeforeUnmount, watch } from 'vue'
import { useArrivals, type OnScreen } from '@/inbox/arrivals'
import { isTellingOutside } from '@/inbox/phone/enabled'
import { useToday } from '@/lib/account/clock'
import { isUnderReview } from '@/lib/host/review'
import { loadDisplayPreferences } from '@/lib/account/preferences'
import { useUserStore } from '@/lib/account/user'
import { noticesKey } from '@/lib/api/notifications'
import { isNativeApp } from '@/lib/host/native'
import { useAppViewport } from '@/lib/host/viewport'
import { innerPages } from '@/lib/navigation'
import { onNews, publishNews } from '@/lib/news'
import { invalidate } from '@/lib/requests/read'
import { useReturnToPage } from '@/lib/returning'
import { runnerId } from '@/lib/session'
import { listenToOtherTabs } from '@/training/reading'

const AWAY_MS = 60_000
/** A laptop stands open all day; whoever stays and types is left alone. */
const UNHEARD_MS = 5 * 60_000

/** Who tells that something changed elsewhere: a source is a line. A job and the coach's turn tell where they end. */
export function useNewsSources(onScreen: () => OnScreen) {
  const { isOnline } = useAppViewport()
  let heardAt = Date.now()
  /** Whatever has passed unheard; without a network it waits for that. */
  function anew() {
    if (!isOnline.value) return
    heardAt = Date.now()
    publishNews('training', 'recent')
    publishNews('profile', 'any')
    publishNews('teams', 'any')
    publishNews('injuries', 'any')
    void invalidate(...noticesKey)
  }
  useReturnToPage(anew, AWAY_MS)
  watch(useToday(), anew)
  watch(isOnline, anew)
  watch(
    () => ({ ...onScreen(), ...innerPages }),
    () => Date.now() - heardAt >= UNHEARD_MS && anew(),
  )
  followRunner()
  if (!isUnderReview()) {
    useArrivals(onScreen)
    watch(() => isNativeApp() || isTellingOutside.value, tellOutside, { immediate: true })
  }
  onBeforeUnmount(
    listenToOtherTabs(
      () => runnerId.value,
      () => publishNews('training', 'any'),
    ),
  )
}

/** On phones an older notice may still be pressed. */
function tellOutside(isWanted: boolean, _before: unknown, onCleanup: (stop: () => void) => void) {
  if (!isWanted) return
  const telling = import('@/inbox/phone/tell-outside').then((outside) => outside.tellOutside())
  telling.catch(() => {})
  onCleanup(() => void telling.then((stop) => stop()).catch(() => {}))
}

/** What the runner is called, by which clock they live and how they like it is read by the whole app. */
function followRunner() {
  const user = useUserStore()
  onNews('profile', () => {
    void user.refreshCurrentUser()
    if (!isUnderReview()) void loadDisplayPreferences(user.currentUserId)
  })
}
