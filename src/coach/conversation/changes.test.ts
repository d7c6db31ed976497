/*
 * Checks that a tool's name decides which subjects get news, and that a call is told only once.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { onNews } from '@/lib/news'
import { createChangePublisher } from './changes'

test.each([
  ['changeMyPlan', ['training']],
  ['saveTrainingGoal', ['training', 'profile']],
  ['rememberFact', ['profile']],
  ['forgetFact', ['profile']],
  ['getTrainingWeeks', []],
])('after the coach has called %s, news of what this tool changed is published once', (name, subjects) => {
  const heard = vi.fn<(subject: string) => void>()
  onTestFinished(onNews('training', () => heard('training')))
  onTestFinished(onNews('profile', () => heard('profile')))
  const tell = createChangePublisher()
  tell([{ id: 'a', name }])
  // The same id comes again, just as `useAnswerStreams` passes all complete calls anew after each
  // event.
  tell([{ id: 'a', name }])
  expect(heard.mock.calls.flat()).toEqual(subjects)
})
