import { computed, shallowRef, watch } from 'vue'
import type { FeelingPrompt } from '@/lib/api/activity-feedback'
import { publishNews } from '@/lib/news'
import { runnerId } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import { markFeelingAsked, shouldAskFeeling } from './memory'
import { useFeelingPrompt } from './saving'

const LOOK_EVERY = 30_000

/** How the newest run felt, asked once */
export function useFeelingCheck() {
  const userId = runnerId.value!
  const { data: run } = useFeelingPrompt(() => null, LOOK_EVERY)
  // A new run to be asked about is news for every screen.
  watch(
    () => run.value?.trainResultId,
    (_, before) => before !== undefined && publishNews('training', 'recent'),
  )

  /** The run that the runner is being asked about: a newer one waits until that is over. */
  const asked = shallowRef<FeelingPrompt | null>(null)
  const due = computed(() => {
    const { promptEnabled, trainResultId, feedbackExists } = run.value ?? {}
    if (!promptEnabled || !trainResultId) return null
    if (asked.value && asked.value.trainResultId !== trainResultId) return asked.value
    if (feedbackExists) return null
    return asked.value || shouldAskFeeling(userId, trainResultId) ? run.value! : null
  })

  function onShow() {
    asked.value = due.value
    const trainResultId = due.value!.trainResultId!
    markFeelingAsked(userId, trainResultId)
    trackEvent('feeling_card_shown', { trainResultId })
  }
  function onClose() {
    asked.value = null
  }
  return { due, onShow, onClose }
}
