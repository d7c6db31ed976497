/*
 * Follows one team session through the import to a Coros watch: the captain creates and moves it,
 * and the runner sends it and reads its status. It shows that the status depends on whether the
 * current date matches the one that was sent, not on whether the session was ever edited.
 */
import { expect, test } from 'vitest'
import type { CorosImportStatus } from '../../src/lib/api/coros.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId } from '../people.ts'

/**
 * Both dates the session takes, 2 and 3 days ahead, lie within this range, so `standing` can find
 * it after each move.
 */
const [from, to] = [todayKey(), shiftDateKey(todayKey(), 14)]

test('a session that was moved after it was sent to the watch has to be sent again, unless it is moved back', async () => {
  const service = await startOwnService()
  const [runner, captain] = [clientFor(service, 'runner'), clientFor(service, 'captain')]
  const session = {
    teamId: 501,
    date: shiftDateKey(from, 2),
    engagedUsers: [sampleId.runner],
    details: { activityType: 'RUN', name: '河边跑' },
  }
  const { id } = (await captain<TrainSet>('POST', '/team/schedule/trainset', session)).data
  const standing = async () => {
    const { data } = await runner<CorosImportStatus>('GET', `/coros/plan-import?from=${from}&to=${to}`)
    return data.items.find(({ trainSetId }) => trainSetId === id)
  }
  const move = (date: string) => captain('PUT', `/team/schedule/trainset/${id}`, { ...session, date })
  await runner('POST', '/coros/plan-import', { from, to, trainSetIds: [id] })
  // Moves the service's clock on by a minute, so the test needn't wait.
  service.world.clockOffset += 60_000
  expect(await standing()).toMatchObject({ status: 'sent' })

  await move(shiftDateKey(from, 3))
  expect(await standing()).toMatchObject({ date: shiftDateKey(from, 3), status: 'pending' })
  await move(session.date)
  expect(await standing()).toMatchObject({ status: 'sent' })
})
