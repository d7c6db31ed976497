import { expect, test } from 'vitest'
import { callsOf } from '../tests/support/people.ts'
import { startOwnService } from '../tests/support/own-service.ts'

test('notices arrive, are counted, and wait where they need an answer', async () => {
  const service = await startOwnService()
  const [runner, captain] = [callsOf(service, 'runner'), callsOf(service, 'captain')]
  const unread = async () => (await runner('GET', '/notification/unread-count')).data
  expect(await unread()).toBe(1)
  const notice = { type: 'TEAM_INVITATION', title: '团队邀请', content: { teamId: 1 } }
  await captain('POST', '/sample/notify', { person: 'runner', ...notice })
  expect(await unread()).toBe(2)
  expect(await runner('GET', '/notification/list?page=1&size=1')).toMatchObject({
    data: { records: [{ ...notice, isRead: false }] },
  })
  await runner('POST', '/notification/read-all', {})
  expect(await unread()).toBe(1)
  expect(await captain('POST', '/notification/1/read', {})).toMatchObject({ msg: 'notification-not-found' })
})
