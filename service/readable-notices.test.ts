/*
 * Checks through the service's own routes that notices vanish from a reader's list once their
 * subject is gone or no longer shared. Each test begins a service of its own and then changes it
 * step by step, so the order of the steps matters within a test.
 */
import { expect, test } from 'vitest'
import type { InjuryRecord } from '../src/lib/api/injuries.ts'
import type { AppNotification } from '../src/lib/api/notifications.ts'
import type { LibraryThought, ThoughtComment } from '../src/lib/api/thoughts.ts'
import { startOwnService } from '../tests/support/own-service.ts'
import { clientFor } from '../tests/support/people.ts'
import { sampleId } from './people.ts'

type Call = ReturnType<typeof clientFor>

async function begin() {
  const service = await startOwnService()
  const [runner, captain, member] = (['runner', 'captain', 'member'] as const).map((who) =>
    clientFor(service, who),
  ) as [Call, Call, Call]
  return { runner, captain, member }
}

/**
 * Turned into text, so that a test can look for a phrase wherever a notice holds it.
 */
const noticesOf = async (call: Call) =>
  JSON.stringify((await call<{ records: AppNotification[] }>('GET', '/notification/list?size=99')).data)

test('the captain reads of an injury only as long as it exists and its runner shares injuries or health with a common team', async () => {
  const { runner, captain } = await begin()
  const { data: known } = await runner<InjuryRecord[]>('GET', '/injuries')
  const report = { ...known[0], bodySite: '左小腿', status: 'STOPPED' }
  const { data: injury } = await runner<InjuryRecord>('POST', '/injuries', report)
  const isTold = async () => (await noticesOf(captain)).includes('林越 左小腿：停练')
  // Fetched while the runner is still in the team; the runner needs it below to join again.
  const { code } = (await captain<{ code: string }>('POST', '/team/501/invite-code')).data
  // Each step builds on the one before, and its first value tells whether the notice is readable
  // afterwards. Either kind of sharing is enough: without the team's health sharing the notice
  // stays, and without the member status, too, it goes. Joining again doesn't bring it back until
  // the member status is shared.
  const changes = [
    [true, 'PUT', '/team/501/health-sharing?shared=false'],
    [false, 'PUT', '/user/member-status-sharing', { memberStatusShared: false }],
    [true, 'PUT', '/team/501/health-sharing?shared=true'],
    [false, 'DELETE', '/team/501/member', { userIds: [sampleId.runner] }],
    [false, 'POST', '/team/invite-code/join', { code }],
    [true, 'PUT', '/user/member-status-sharing', { memberStatusShared: true }],
    [false, 'DELETE', `/injuries/${injury.id}`],
  ] as const
  expect(await isTold()).toBe(true)
  for (const [expected, method, path, body] of changes) {
    // A refusal can arrive with HTTP 200, so the code in the envelope is checked.
    expect(await runner(method, path, body)).toMatchObject({ code: 200 })
    expect(await isTold(), `${method} ${path}`).toBe(expected)
  }
  // A notice about another injury is still there, so the list wasn't simply emptied.
  expect(await noticesOf(captain)).toContain('陈一鸣 右小腿')
})

test('a notice about a comment disappears when the comment is deleted, or when its reader blocks the author', async () => {
  const { runner, captain, member } = await begin()
  const about = { source: 'LIBRARY', anchor: 'BOOK', title: '先跑慢', teamIds: [501] }
  const { data: thought } = await captain<LibraryThought>('POST', '/library/thoughts', about)
  const comment = async (call: Call, body: string) =>
    (await call<ThoughtComment>('POST', `/library/thoughts/${thought.id}/comments`, { body })).data
  const regretted = await comment(runner, '说错了')
  // Outlives the deletion of the first comment, and goes only with the block.
  await comment(runner, '写得真好')
  await comment(member, '我也是')
  expect(await noticesOf(captain)).toContain('林越 回了你的想法：说错了')
  await runner('POST', `/library/thoughts/comments/${regretted.id}/remove`, {})
  expect(await noticesOf(captain)).not.toContain('说错了')
  expect(await noticesOf(captain)).toContain('写得真好')
  await captain('POST', `/users/${sampleId.runner}/block`)
  expect(await noticesOf(captain)).not.toContain('写得真好')
  expect(await noticesOf(captain)).toContain('我也是')
})
