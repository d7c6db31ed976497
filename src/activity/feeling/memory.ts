import { shallowReactive } from 'vue'
import { onAccountChange } from '@/lib/session'
import { readStored, writeStored } from '@/lib/storage'

/**
 * Whether the runner was asked how an activity felt: `asked` elsewhere in the app, `detail-shown` on the activity's own
 * page. After `asked`, that page reminds them once and sets `detail-shown`, which is final.
 */
type FeelingPromptState = 'asked' | 'detail-shown'

const feelingPromptKey = (userId: number, activityId: number) =>
  `klvr.feeling-prompt.${userId}.${activityId}` as const

/** Reactive, so that a prompt that waits for the home view is dropped once the activity's page has asked. */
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
