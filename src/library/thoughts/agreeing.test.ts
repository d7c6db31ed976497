/*
 * Runs the toggle against a started service, first with three presses in one go and then with a
 * refused one, and compares what the page shows with what the service has stored.
 */
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { thoughtApi } from '@/lib/api/thoughts'
import { post } from '@/lib/requests/requests'
import { agreementOf, toggleThoughtAgree } from './agreeing'

test('of several quick presses on 赞同 the last one counts, and a press that the service refuses is undone', async () => {
  await startService()
  await signPageInAs('runner')
  const thought = (await thoughtApi.feed('public')).data!.items.find(({ agreed }) => !agreed)!
  const stored = async () => (await thoughtApi.detail(thought.id)).data
  const before = { isAgreed: false, count: thought.agreeCount }

  await post('/sample/delay', { path: '*/agree', ms: 150, times: 1 })
  // From not agreed, the presses go true, false, true before any answer arrives. Only the first
  // call sends; the other two find the id running and return.
  const presses = [1, 2, 3].map(() => toggleThoughtAgree(thought, 'feed'))
  expect(agreementOf(thought)).toEqual({ isAgreed: true, count: thought.agreeCount + 1 })
  await Promise.all(presses)
  expect(await stored()).toMatchObject({ agreed: true, agreeCount: thought.agreeCount + 1 })

  // Read anew, because `thought` still holds the old values: a press on this one takes the
  // agreement back.
  const agreed = (await stored())!
  await post('/sample/refuse', { path: '*/agree', msg: 'thought-not-found', times: 1 })
  const taken = toggleThoughtAgree(agreed, 'feed')
  expect(agreementOf(agreed)).toEqual(before)
  await taken
  expect(agreementOf(agreed)).toEqual({ isAgreed: true, count: agreed.agreeCount })
  await signPageOut()
})
