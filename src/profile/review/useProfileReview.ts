/*
 * Decides whether to ask for a review, by combining the profile that was read, a running clock and
 * earlier dismissals. Closing the reminder records the profile's `updatedAt`, so a later change to
 * the profile makes it eligible again.
 */
import { computed, ref } from 'vue'
import { useNowClock } from '@/lib/account/clock'
import { athleteProfileApi, profileKey } from '@/lib/api/profile'
import { useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { isProfileReminderDismissed, isProfileReviewDue, markProfileReminderDismissed } from './review'

/** `due` is null unless the runner should be asked to review the profile. */
export function useProfileReview() {
  // Read once at setup, so a runner must be signed in by then.
  const userId = runnerId.value!
  const { now } = useNowClock()
  const { data: profile } = useRead(profileKey, athleteProfileApi.getCurrentProfile, { mayBeNone: true })

  // Writing to storage doesn't make `due` recompute; changing this ref does, so the reminder goes
  // away at once.
  const dismissed = ref<string>()
  const due = computed(() => {
    const updatedAt = profile.value?.updatedAt
    if (!updatedAt || !isProfileReviewDue(profile.value, now.value)) return null
    return updatedAt === dismissed.value || isProfileReminderDismissed(userId, updatedAt) ? null : updatedAt
  })

  function onClose() {
    // Needs a profile with an `updatedAt`, which is given whenever `due` isn't null.
    const updatedAt = profile.value!.updatedAt!
    dismissed.value = updatedAt
    markProfileReminderDismissed(userId, updatedAt)
  }
  return { due, onClose }
}
