// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { isFeelingPromptAsked, markFeelingAsked, markFeelingDetailShown, shouldAskFeeling } from './memory'

test('a device asks each runner only once how a run felt, and then the run’s page highlights the question once', () => {
  localStorage.setItem('klvr.feeling-prompt.1.7', 'something else')
  expect(shouldAskFeeling(1, 7)).toBe(true)
  markFeelingAsked(1, 7)
  expect([shouldAskFeeling(1, 7), isFeelingPromptAsked(1, 7), shouldAskFeeling(2, 7)]).toEqual([
    false,
    true,
    true,
  ])
  markFeelingDetailShown(1, 7)
  markFeelingAsked(1, 7)
  expect([shouldAskFeeling(1, 7), isFeelingPromptAsked(1, 7)]).toEqual([false, false])
})
