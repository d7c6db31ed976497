import { shallowReactive } from 'vue'
import { onAccountChange } from '@/lib/session'
import { readStored, writeStored } from '@/lib/storage'

/**
 * Whether the runner was asked how an activity felt: `asked` elsewhere in the app, `detail-shown` on the activity's own
 * page, which also reminds them once after `asked`. The state never goes back.
 */
type FeelingPromptState = 'asked' | 'detail-shown'

const feelingPromptKey = (userId: number, activityId: number) =>
  `klvr.feeling-prompt.${userId}.${activityId}` as const

/** The states that this page has set; reactive, so that a prompt that is still waiting elsewhere is dropped. */
const remembered = shallowReactive(new Map<string, FeelingPromptState>())
onAccountChange(() => remembered.clear())

function remember(userId: number, activityId: number, state: FeelingPromptState) {
  const key = feelingPromptKey(userId, activityId)
  writeStored(key, state)
  remembered.set(key, state)
}

export function feelingPromptState(userId: number, activityId: number): FeelingPromptState | null {
  const key = feelingPromptKey(userId, activityId)
  const stored = remembered.get(key) ?? readStored(key)
  return stored === 'asked' || stored === 'detail-shown' ? stored : null
}

export const shouldAskFeeling = (userId: number, activityId: number): boolean =>
  feelingPromptState(userId, activityId) === null

export function markFeelingAsked(userId: number, activityId: number) {
  if (shouldAskFeeling(userId, activityId)) remember(userId, activityId, 'asked')
}

export const isFeelingPromptAsked = (userId: number, activityId: number): boolean =>
  feelingPromptState(userId, activityId) === 'asked'

export function markFeelingDetailShown(userId: number, activityId: number) {
  remember(userId, activityId, 'detail-shown')
}
