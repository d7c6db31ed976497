/*
 * Compares the loaded bests with the seen times in the preferences and holds a new one in `due`
 * until `onClose`. If none is due, the watcher records the times itself; otherwise `onShow` does.
 */
import { shallowRef, watch } from 'vue'
import { loadDisplayPreferences, useDisplayPreferences, usePreference } from '@/lib/account/preferences'
import { runnerId } from '@/lib/session'
import { addSeenBests, newBestIn, seenBestsIn, type NewBest } from './new-best'
import { useBestEfforts } from '@/training/ability/useBestEfforts'

/** A new personal best that hasn't been celebrated yet */
export function useNewBest() {
  const userId = runnerId.value!
  const { efforts } = useBestEfforts()
  const { syncedUserId } = useDisplayPreferences()
  const due = shallowRef<NewBest | null>(null)

  const seen = usePreference('seenPersonalBests', seenBestsIn)
  // Without seen times nothing counts as new, so the first pass only records them.
  const newBest = () => newBestIn(efforts.value!, seen.value ?? {})
  function saveAsSeen() {
    const bests = addSeenBests(seen.value, efforts.value!)
    // `addSeenBests` returns a new object each time, so contents are compared to avoid needless
    // writes.
    if (JSON.stringify(bests) !== JSON.stringify(seen.value)) seen.value = bests
  }
  watch(
    [efforts, syncedUserId],
    async () => {
      if (!efforts.value || syncedUserId.value !== userId || due.value) return
      // Another device may have celebrated it meanwhile.
      if (newBest()) await loadDisplayPreferences(userId)
      // The account may have changed during the await.
      if (runnerId.value !== userId) return
      due.value = newBest()
      if (!due.value) saveAsSeen()
    },
    { immediate: true },
  )

  function onClose() {
    due.value = null
  }
  return { due, onShow: saveAsSeen, onClose }
}
