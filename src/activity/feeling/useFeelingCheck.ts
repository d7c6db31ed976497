import { computed, ref, watch } from 'vue'
import { news } from '@/lib/news'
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
    (_, before) => before !== undefined && news('training', 'recent'),
  )

  /** The run that the runner is being asked about */
  const askedId = ref<number>()
  const due = computed(() => {
    const { promptEnabled, trainResultId, feedbackExists } = run.value ?? {}
    if (!promptEnabled || !trainResultId || feedbackExists) return null
    return trainResultId === askedId.value || shouldAskFeeling(userId, trainResultId) ? run.value! : null
  })

  function onShow() {
    const trainResultId = due.value!.trainResultId!
    askedId.value = trainResultId
    markFeelingAsked(userId, trainResultId)
    trackEvent('feeling_card_shown', { trainResultId })
  }
  function onClose() {
    askedId.value = undefined
  }
  return { due, onShow, onClose }
}
