import { shallowReactive } from 'vue'
import { onAccountChange } from '@/lib/session'
import { readStored, writeStored } from '@/lib/storage'

/**
 * Whether the runner was asked how a run felt, at the start or on the run's own page; where the start had asked, that
 * page points to the place once. It never goes back.
 */
type FeelingPromptState = 'asked' | 'detail-shown'

const feelingPromptKey = (userId: number, activityId: number) =>
  `klvr.feeling-prompt.${userId}.${activityId}` as const

/** What was written on this page: whoever waits to ask hears of it. */
const written = shallowReactive(new Map<string, FeelingPromptState>())
onAccountChange(() => written.clear())

function remember(userId: number, activityId: number, state: FeelingPromptState) {
  const key = feelingPromptKey(userId, activityId)
  writeStored(key, state)
  written.set(key, state)
}

export function feelingPromptState(userId: number, activityId: number): FeelingPromptState | null {
  const key = feelingPromptKey(userId, activityId)
  const stored = written.get(key) ?? readStored(key)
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
