/*
 * Checks, against a started service, that confirming a match also changes what another reader of
 * the same activity shows. One mounted component holds both the deciding and the reading side, and
 * it isn't mounted again in between, so the reader has to pick up the new session while it is in
 * use.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { activityPlanMatchApi } from '@/lib/api/plan-match'
import { useActivity } from '@/training/reading'
import { useMatchDecision } from './useMatchDecision'

test('once the runner confirms a match, other screens show the session of the run, too', async () => {
  const runner = clientFor(await startService(), 'runner')
  const { data } = await runner<{ activityId: number; sessionId: number }>('POST', '/sample/put-off-run')
  await signPageInAs('runner')
  const { data: match } = await activityPlanMatchApi.get(data.activityId)
  let decision!: ReturnType<typeof useMatchDecision>
  let elsewhere!: ReturnType<typeof useActivity>
  const setup = () => {
    decision = useMatchDecision(() => match!)
    elsewhere = useActivity(data.activityId)
    return () => null
  }
  const page = mount({ setup })
  const sessionOf = () => elsewhere.data.value?.trainResult.correspondingTrainSetId
  // The record has to arrive first; otherwise the next check would pass merely because nothing was
  // loaded.
  await expect.poll(() => elsewhere.data.value).toBeTruthy()
  expect(sessionOf()).toBeFalsy()
  expect(await decision.decide('CONFIRM', match!.plan!)).toBe(true)
  await expect.poll(sessionOf).toBe(data.sessionId)
  page.unmount()
  await signPageOut()
})
