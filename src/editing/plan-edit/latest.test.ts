/*
 * Moves a session through a second client after it was opened, then checks that `rereadSession`
 * returns it with its new date, although it only has the old one to search from.
 */
import { expect, onTestFinished, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { TrainSet } from '@/lib/api/records'
import { shiftDateKey, todayKey } from '@/lib/time'
import { rereadSession } from './latest'

test('a session that another device has moved by two months is found on its new day', async () => {
  const call = clientFor(await startService(), 'newcomer')
  await signPageInAs('newcomer')
  onTestFinished(signPageOut)
  const details = { name: '慢跑', activityType: 'RUN' }
  const { data: opened } = await call<TrainSet>('POST', '/schedule/trainset', { date: todayKey(), details })
  // 60 days is outside the first search of 14 days either way but inside the second of 183, so the
  // session is only found if the search widens.
  const date = shiftDateKey(todayKey(), 60)
  await call('PUT', `/schedule/trainset/${opened.id}`, { ...opened, date })
  expect(await rereadSession(opened)).toMatchObject({ id: opened.id, date })
})
