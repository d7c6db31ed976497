// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { isFeelingPromptAsked, markFeelingAsked, markFeelingDetailShown, shouldAskFeeling } from './memory'

test('a device asks a runner only once about a run, and the run’s own page then reminds them once', () => {
  // An unknown stored value counts as not asked.
  localStorage.setItem('klvr.feeling-prompt.1.7', 'something else')
  expect(shouldAskFeeling(1, 7)).toBe(true)
  markFeelingAsked(1, 7)
  expect([shouldAskFeeling(1, 7), isFeelingPromptAsked(1, 7), shouldAskFeeling(2, 7)]).toEqual([
    false,
    true,
    true,
  ])
  // This state is final: marking the run as asked afterwards changes nothing, so neither the
  // question nor the reminder comes back. Runner 2 has a separate key for the same run.
  markFeelingDetailShown(1, 7)
  markFeelingAsked(1, 7)
  expect([shouldAskFeeling(1, 7), isFeelingPromptAsked(1, 7)]).toEqual([false, false])
})
