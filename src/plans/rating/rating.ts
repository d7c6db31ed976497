import { ref } from 'vue'
import { isRecord } from '@/lib/checks'
import { onAccountChange, runnerId } from '@/lib/session'
import { useStored } from '@/lib/storage'

/** When a runner is asked what a plan is worth: after having looked at it, and never again once that was declined. */

/** By runner, the newest plan that they didn't want to speak about; it stands for all before it. */
const declined = useStored('klvr.planRatingDeclinedUpTo', (stored) =>
  isRecord(stored) ? (stored as Record<string, unknown>) : {},
)
const declinedUpTo = () => Number(declined.value[String(runnerId.value)]) || 0

export const isRatingDeclined = (planId: number) => planId <= declinedUpTo()

export function declineRating(planId: number) {
  declined.value = { ...declined.value, [String(runnerId.value)]: Math.max(planId, declinedUpTo()) }
}

/** The plan that the runner has just left without a word about it */
const leftPlan = ref<number | null>(null)
onAccountChange(() => {
  leftPlan.value = null
})

export function askLater(planId: number) {
  if (!isRatingDeclined(planId)) leftPlan.value = planId
}

export const useRatingPrompt = () => ({
  due: leftPlan,
  onClose() {
    leftPlan.value = null
  },
})
