import { computed, shallowRef, watch } from 'vue'
import type { FeelingPrompt } from '@/lib/api/activity-feedback'
import { publishNews } from '@/lib/news'
import { runnerId } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import { markFeelingAsked, shouldAskFeeling } from './memory'
import { useFeelingPrompt } from './saving'

const POLL_MS = 30_000

/** When to ask how the latest activity felt: only once on each device */
export function useFeelingCheck() {
  const userId = runnerId.value!
  const { data: run } = useFeelingPrompt(() => null, POLL_MS)
  // A new activity to ask about means that other screens are out of date.
  watch(
    () => run.value?.trainResultId,
    (_, before) => before !== undefined && publishNews('training', 'recent'),
  )

  /** The activity that the runner is being asked about; a newer one waits until this question is closed. */
  const shownPrompt = shallowRef<FeelingPrompt | null>(null)
  const due = computed(() => {
    const { promptEnabled, trainResultId, feedbackExists } = run.value ?? {}
    if (!promptEnabled || !trainResultId) return null
    if (shownPrompt.value && shownPrompt.value.trainResultId !== trainResultId) return shownPrompt.value
    if (feedbackExists) return null
    return shownPrompt.value || shouldAskFeeling(userId, trainResultId) ? run.value! : null
  })

  function onShow() {
    shownPrompt.value = due.value
    const trainResultId = due.value!.trainResultId!
    markFeelingAsked(userId, trainResultId)
    trackEvent('feeling_card_shown', { trainResultId })
  }
  function onClose() {
    shownPrompt.value = null
  }
  return { due, onShow, onClose }
}
