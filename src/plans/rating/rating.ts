import { computed, ref } from 'vue'
import { isRecord } from '@/lib/checks'
import { onAccountChange, runnerId } from '@/lib/session'
import { useStored } from '@/lib/storage'

/**
 * Runners are asked to rate a plan after they have looked at it. Once they decline, they are only asked about newer
 * plans.
 */

/** For each runner, the newest plan that they declined to rate */
const declined = useStored('klvr.planRatingDeclinedUpTo', (stored) =>
  isRecord(stored) ? (stored as Record<string, unknown>) : {},
)
const declinedUpTo = () => Number(declined.value[String(runnerId.value)]) || 0

export const isRatingDeclined = (planId: number) => planId <= declinedUpTo()

export function declineRating(planId: number) {
  declined.value = { ...declined.value, [String(runnerId.value)]: Math.max(planId, declinedUpTo()) }
}

/** The plan that the runner has just left without rating it */
const leftPlan = ref<number | null>(null)
/** Plans that were rated here. Their records may not say so yet. */
const rated = ref<readonly number[]>([])
onAccountChange(() => {
  leftPlan.value = null
  rated.value = []
})
const mayAsk = (planId: number) => !isRatingDeclined(planId) && !rated.value.includes(planId)

export function markRated(planId: number) {
  rated.value = [...rated.value, planId]
}

export function askForRating(planId: number) {
  if (mayAsk(planId)) leftPlan.value = planId
}

export const useRatingPrompt = () => ({
  /** The runner may have rated or declined the plan since they left it. */
  due: computed(() => (leftPlan.value !== null && mayAsk(leftPlan.value) ? leftPlan.value : null)),
  onClose() {
    leftPlan.value = null
  },
})
