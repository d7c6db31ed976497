/*
 * Runs the storing of a draft against the sample service to check that retries neither duplicate a
 * healed injury nor leave it open. Creating and healing are two requests, and the second is made
 * to fail once.
 */
import { expect, test } from 'vitest'
import { injuryApi } from '@/lib/api/injuries'
import { dataOf } from '@/lib/requests/envelope'
import { post } from '@/lib/requests/requests'
import { todayKey } from '@/lib/time'
import { signPageInAs, signPageOut } from '../../../../tests/support/client.ts'
import { startService } from '../../../../tests/support/service.ts'
import { readToolResult } from '../../process/tool-result'
import { readInjuryDraft } from './injury-draft'
import { storeInjuryDraft } from './recording'

test('an injury that is drafted as healed is stored once and as healed, even if the first attempt breaks off', async () => {
  await startService()
  await signPageInAs('friend')
  const changes = { bodySite: '左跟腱', status: 'RECOVERED', startedOn: todayKey() }
  const drafted = { status: 'draft', draftKind: 'injury', draftId: 'healed', action: 'CREATE', changes }
  const draft = readInjuryDraft(readToolResult(JSON.stringify(drafted)), 'recordMyInjury')!
  // The ids from before let the test pick out its own injury among those the account already has.
  const before = (await dataOf(injuryApi.listMine())).map(({ id }) => id)

  // Only the status request is refused, so the first attempt has already created the injury when
  // it fails.
  await post('/sample/refuse', { path: '/injuries/*/status', status: 500, times: 1 })
  expect(await storeInjuryDraft(draft).catch(() => 'refused')).toBe('refused')
  await storeInjuryDraft(draft)
  // As on another device, where the card doesn't know that it was saved.
  await storeInjuryDraft(draft)
  const added = (await dataOf(injuryApi.listMine())).filter(({ id }) => !before.includes(id))
  // A single entry shows that the second attempt only finished the healing and the third stored
  // nothing.
  expect(added.map(({ status }) => status)).toEqual(['RECOVERED'])
  await signPageOut()
})
