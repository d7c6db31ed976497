import { computed } from 'vue'
import { athleteProfileApi, profileKey } from '@/lib/api/profile'
import { invalidate, useRead } from '@/lib/requests/read'
import { TRAINING_KEY } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { normalizeThresholdState } from '@/training/zones/anchors'

/** Under `TRAINING_KEY`, because it may change with each new run */
const promptKey = [TRAINING_KEY, 'anchor-prompt'] as const

/** Recorded best times that the profile doesn't have, and the runner's answer to them */
export function useAnchorPrompt() {
  const { data: profile } = useRead(profileKey, athleteProfileApi.getCurrentProfile, { mayBeNone: true })
  const state = computed(() => normalizeThresholdState(profile.value))
  const mayAsk = computed(() => profile.value !== undefined && state.value?.evidenceGapType !== 'none')
  const { data } = useRead(promptKey, athleteProfileApi.getPaceAnchorPrompt, {
    mayBeNone: true,
    when: mayAsk,
  })
  /** Null while there is nothing to ask */
  const prompt = computed(() => {
    const { anchorSource, dismissed } = data.value ?? {}
    return mayAsk.value && anchorSource === 'missing' && !dismissed ? data.value! : null
  })

  const changing = (...keys: (readonly unknown[])[]) => ({
    failed: '保存失败，请重试',
    quiet: true,
    touches: () => keys,
    // The change may have been made even if its answer was lost.
    onFailed: () => navigator.onLine && Promise.all(keys.map((key) => invalidate(...key))),
  })
  const confirming = useWrite(
    athleteProfileApi.confirmPaceAnchorCandidate,
    // The paces of all coming sessions follow from the best times.
    changing(profileKey, [TRAINING_KEY]),
  )
  const dismissing = useWrite(athleteProfileApi.dismissPaceAnchorPrompt, changing(profileKey, promptKey))
  return { profile, state, prompt, confirming, dismissing }
}
