import { computed, onScopeDispose, ref, watchEffect } from 'vue'
import { useToday } from '@/lib/account/clock'
import { isUnderReview } from '@/lib/host/review'
import { useUserStore } from '@/lib/account/user'
import { useRead } from '@/lib/requests/read'
import { scheduleApi, trainingKeys } from '@/lib/api/schedule'
import { mondayOf, shiftDateKey, toDateKey, WEEK_LENGTH } from '@/lib/time'
import { useTraining } from '@/training/reading'
import { useSuggestedEasing } from '@/training/plan/easing'
import { useMayRun } from '@/training/body/status'

/** True while home shows the first steps, because nothing has been trained or planned yet */
export const areFirstStepsShown = ref(false)

export function useFirstSteps() {
  const isReview = isUnderReview()
  const { data: coverage, error } = useRead(trainingKeys.coverage, scheduleApi.getActivityCoverage, {
    when: !isReview,
  })
  const today = useToday()
  const { training } = useTraining(() => {
    const dateFrom = mondayOf(today.value)
    return isReview ? null : { dateFrom, dateTo: shiftDateKey(dateFrom, 2 * WEEK_LENGTH - 1) }
  })
  const { createdAt } = useUserStore().userInfo ?? {}
  const isPlanned = () => {
    const { soloTrainSets, teamTrainSets } = training.value!
    return soloTrainSets.length + teamTrainSets.length > 0
  }

  const mayRun = useMayRun()
  const { prohibition } = useSuggestedEasing()

  watchEffect(() => {
    // Don't wait for the answers: until they arrive, only an account that was created today counts as new.
    const hasBegun =
      coverage.value && training.value
        ? Boolean(coverage.value.firstActivityDate) || isPlanned()
        : toDateKey(createdAt ?? '') !== today.value
    // An injury comes first. After the coach has said 先不跑, only the steps that lead to a run are left out.
    const isHurt = mayRun.value === false && !prohibition.value
    areFirstStepsShown.value = !isReview && !error.value && !hasBegun && !isHurt
  })
  onScopeDispose(() => {
    areFirstStepsShown.value = false
  })

  return {
    /** The first activity was this week, nothing is planned yet, and nothing is known to rule out running. */
    isFirstWeek: computed(() => {
      const first = coverage.value?.firstActivityDate
      const isNew = Boolean(first && training.value) && first! >= mondayOf(today.value)
      return isNew && !isPlanned() && mayRun.value !== false
    }),
  }
}
