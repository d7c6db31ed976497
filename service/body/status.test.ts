import { expect, test } from 'vitest'
import type { BodyStatus } from '../../src/lib/api/status.ts'
import { callsOf } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'

test('whoever has recovered is no longer hurt, whatever was said before', async () => {
  const call = callsOf(await startService(), 'member')
  const status = async () => (await call<BodyStatus>('GET', '/status/me/body')).data!.status
  const { injuries, checkin } = await status()
  expect(checkin?.overall).toBe('HURT')
  const change = (to: string) => call('PUT', `/injuries/${injuries[0]!.id}/status`, { status: to })
  await change('REDUCED')
  expect((await status()).checkin?.overall).toBe('HURT')
  await change('RECOVERED')
  expect((await status()).checkin).toBeNull()
})
