import { onBeforeUnmount, watch } from 'vue'
import { readReviewContext, useToday } from '@/lib/account/clock'
import { loadDisplayPreferences } from '@/lib/account/preferences'
import { useUserStore } from '@/lib/account/user'
import { useAppViewport } from '@/lib/host/viewport'
import { news, onNews } from '@/lib/news'
import { useReturn } from '@/lib/returning'
import { runnerId } from '@/lib/session'
import { listenToOtherTabs } from '@/training/reading'

const AWAY_MS = 60_000

/** Who tells that something changed elsewhere: a source is a line. A job and the coach's turn tell where they end. */
export function useNewsSources() {
  const { isOnline } = useAppViewport()
  useReturn(anew, AWAY_MS)
  watch(useToday(), anew)
  watch(isOnline, (isBack) => isBack && anew())
  followRunner()
  onBeforeUnmount(
    listenToOtherTabs(
      () => runnerId.value,
      () => news('training', 'any'),
    ),
  )
}

/** Whatever has passed unheard */
function anew() {
  news('training', 'recent')
  news('profile', 'any')
  news('teams', 'any')
}

/** What the runner is called, by which clock they live and how they like it is read by the whole app. */
function followRunner() {
  const user = useUserStore()
  onNews('profile', () => {
    void user.refreshCurrentUser()
    if (!readReviewContext()) void loadDisplayPreferences(user.currentUserId)
  })
}
