/*
 * Counts the calls of a spied `authApi.getUser`, which still reach the started service, to show
 * which names `getUserDisplayName` keeps.
 */
import { expect, test, vi } from 'vitest'
import { sampleId } from '../../../service/people.ts'
import { signPageInAs } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { markSignedOut } from '../session'
import { authApi, getUserDisplayName } from './account'

test('a person’s name is requested once until the account changes, a missing person’s every time', async () => {
  await startService()
  await signPageInAs('runner')
  vi.spyOn(console, 'warn').mockReturnValue()
  const getUser = vi.spyOn(authApi, 'getUser')
  const namesOf = async (...ids: number[]) => {
    for (const id of ids) await getUserDisplayName(id)
    return getUser.mock.calls.splice(0).map(([id]) => id)
  }

  expect([await getUserDisplayName(sampleId.veteran), await getUserDisplayName(7)]).toEqual([
    '程远山',
    '用户7',
  ])
  // The first two ids are the calls of the expectation above, which `splice` hadn't removed yet.
  // After them, the veteran's name is already kept, and only 7 is requested, twice.
  expect(await namesOf(sampleId.veteran, 7, 7)).toEqual([sampleId.veteran, 7, 7, 7])
  markSignedOut()
  expect(await namesOf(sampleId.veteran)).toEqual([sampleId.veteran])
})
