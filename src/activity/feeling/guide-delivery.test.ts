/*
 * Sends the guide's answers several times for one run and checks what the service holds
 * afterwards. Each delivery passes as `before` what the previous one sent, which is how an earlier
 * answer of the guide is told apart from one given elsewhere.
 */
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { activityFeedbackApi } from '@/lib/api/activity-feedback'
import type { BodyStatus } from '@/lib/api/status'
import { feedbackFormOf, feedbackFromForm } from './answers'
import { delivery } from './guide-delivery'

test('answers from the guide correct its own earlier ones, but never those from another device', async () => {
  const call = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const { trainResultId } = (await call<BodyStatus>('GET', '/status/me/body')).data.status.recentRuns[0]!
  const first = { ...feedbackFormOf(), completionFeeling: 'HARD' }
  await delivery.send({ trainResultId, answers: first, before: feedbackFormOf() }, 0)
  // Another device adds an answer to those that have arrived.
  await activityFeedbackApi.save(trainResultId, feedbackFromForm({ ...first, perceivedEffort: 9 }))

  // The feeling was the guide's own, so HARD becomes OK. The effort of 9 came from the other
  // device and beats the guide's 4, while the unanswered pain question takes the new no.
  const answers = { ...first, completionFeeling: 'OK', perceivedEffort: 4, painPresent: false }
  await delivery.send({ trainResultId, answers, before: first }, 0)
  expect((await activityFeedbackApi.get(trainResultId)).data).toMatchObject({
    completionFeeling: 'OK',
    perceivedEffort: 9,
    painPresent: false,
  })

  // Saving replaces the runner's separators between the places.
  const pain = { ...answers, painPresent: true, painPlaces: '左膝，右踝' }
  await delivery.send({ trainResultId, answers: pain, before: answers }, 0)
  // `before` still has the comma as typed, yet it must count as equal to the stored places.
  await delivery.send({ trainResultId, answers: { ...pain, painPlaces: '左膝' }, before: pain }, 0)
  const { data } = await activityFeedbackApi.get(trainResultId)
  expect(feedbackFormOf(data).painPlaces).toBe('左膝')
  await signPageOut()
})
