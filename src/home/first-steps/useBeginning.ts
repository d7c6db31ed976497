import { onScopeDispose, ref, watchEffect } from 'vue'
import { readReviewContext, useToday } from '@/lib/account/clock'
import { useUserStore } from '@/lib/account/user'
import { useRead } from '@/lib/requests/read'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { runnerId } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import { mondayOf, shiftDateKey, toDateKey, WEEK_LENGTH } from '@/lib/time'
import { useTraining } from '@/training/reading'
import { isOnboardingGateSkipped, markOnboardingGateSkipped } from './memory'

/**
 * Home shows the first steps: no run yet and nothing planned, and they are neither taken nor skipped. Nothing else is
 * asked meanwhile.
 */
export const isBeginning = ref(false)

export function useBeginning() {
  const userId = runnerId.value!
  const isOver = ref(readReviewContext() !== null || isOnboardingGateSkipped(userId))
  const { data: coverage, error } = useRead(trainingKeys.coverage, scheduleApi.getActivityCoverage, {
    when: () => !isOver.value,
  })
  const today = useToday()
  const { training } = useTraining(() => {
    const dateFrom = mondayOf(today.value)
    return isOver.value ? null : { dateFrom, dateTo: shiftDateKey(dateFrom, 2 * WEEK_LENGTH - 1) }
  })
  const { createdAt } = useUserStore().userInfo ?? {}

  watchEffect(() => {
    // Nobody waits for the answer: an account of today has hardly begun yet, and an old one has.
    const hasBegun =
      coverage.value && training.value
        ? Boolean(coverage.value.firstActivityDate) || training.value.soloTrainSets.length > 0
        : toDateKey(createdAt ?? '') !== today.value
    isBeginning.value = !isOver.value && !error.value && !hasBegun
  })
  onScopeDispose(() => {
    isBeginning.value = false
  })

  function end() {
    isOver.value = true
    markOnboardingGateSkipped(userId)
  }
  return {
    end,
    skip() {
      trackEvent('onboarding_dismissed', { source: 'gate' })
      end()
    },
  }
}
