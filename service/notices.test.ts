/*
 * Checks through the service's API who gets which notice, when it counts as read and when it
 * disappears. Each test starts its own service and signs in several sample people, so that one
 * person's action can be followed into another's inbox. The steps within a test build on each
 * other, since notices pile up in the same inboxes.
 */
import { expect, test } from 'vitest'
import type { AppNotification } from '../src/lib/api/notifications.ts'
import { clientFor } from '../tests/support/people.ts'
import { startOwnService } from '../tests/support/own-service.ts'
import { sampleId } from './people.ts'

/**
 * Returns a function that fetches one page of that person's inbox. With the defaults, a test sees
 * only the first 50 notices.
 */
const inboxOf =
  (call: ReturnType<typeof clientFor>) =>
  async (page = 1, size = 50) =>
    (await call<{ records: AppNotification[] }>('GET', `/notification/list?page=${page}&size=${size}`)).data
      .records

test('an invitation stays on top and unread until the invited runner joins, and a join request stays unread until a manager decides on it', async () => {
  const service = await startOwnService()
  const [stranger, captain, admin] = [
    clientFor(service, 'stranger'),
    clientFor(service, 'captain'),
    clientFor(service, 'admin'),
  ]
  const notices = inboxOf(stranger)
  await captain('POST', '/team/501/invitations', { content: [{ invitee: sampleId.stranger }] })
  // Sixty newer notices are more than a default page holds, so the invitation would be out of
  // sight if the list went by date alone.
  for (let count = 0; count < 60; count += 1)
    await captain('POST', '/sample/notify', {
      person: 'stranger',
      type: 'PLAN_READY',
      title: '训练计划排好了',
    })
  // Reading everything skips notices that wait for an answer, which is why the unread count below
  // is 1 and not 0.
  await stranger('POST', '/notification/read-all', {})
  const [invitation, newest] = await notices(1, 2)
  expect(invitation).toMatchObject({
    type: 'TEAM_INVITATION',
    isRead: false,
    content: { teamName: '江湾跑团' },
  })
  expect(newest).toMatchObject({ type: 'PLAN_READY', isRead: true })
  expect((await stranger('GET', '/notification/unread-count')).data).toBe(1)

  // Joining by an invite code answers the invitation as well.
  const { data } = await captain<{ code: string }>('POST', '/team/501/invite-code')
  await stranger('POST', '/team/invite-code/join', { code: data.code })
  expect((await stranger('GET', '/notification/unread-count')).data).toBe(0)

  const requests = async (call: typeof admin) =>
    (await inboxOf(call)()).filter(({ type, isRead }) => type === 'TEAM_JOIN_REQUEST' && !isRead)
  const [first, ...others] = await requests(captain)
  // The admin decides, but the check looks at the captain's inbox: a settled request must count as
  // read for every manager, leaving one fewer open there.
  await admin('PATCH', `/team/join-request/${(first!.content as { requestId: number }).requestId}/reject`)
  expect(await requests(captain)).toHaveLength(others.length)
  // The invitation is in the stranger's inbox, so the captain can't mark it, even with the right
  // id.
  expect(await captain('POST', `/notification/${invitation!.id}/read`, {})).toMatchObject({
    msg: 'notification-not-found',
  })
})

test('people get notices about what others have done, but not about what they have done themselves', async () => {
  const service = await startOwnService()
  const [runner, captain, member] = [
    clientFor(service, 'runner'),
    clientFor(service, 'captain'),
    clientFor(service, 'member'),
  ]
  // Sorts by id because the list itself puts notices that wait for an answer first; the highest id
  // is the one created last.
  const newestOf = async (call: typeof runner) =>
    (await inboxOf(call)()).sort((one, other) => other.id - one.id)[0]!
  await captain('PUT', '/team/501/member/privilege', { ids: [{ id: sampleId.member, privilege: 'ADMIN' }] })
  expect(await newestOf(member)).toMatchObject({ content: { text: '你现在是「江湾跑团」的管理员' } })

  const { data: injuries } = await runner<{ id: number }[]>('GET', '/injuries')
  const injuryId = injuries[0]!.id
  await captain('POST', `/injuries/${injuryId}/notes`, { text: '先停两天' })
  expect(await newestOf(runner)).toMatchObject({ content: { injuryId, text: '周遥 留言：先停两天' } })
  // The runner's own note must add nothing, so the newest notice is still the one about the
  // captain's note.
  await runner('POST', `/injuries/${injuryId}/notes`, { text: '好' })
  expect(await newestOf(runner)).toMatchObject({ content: { text: '周遥 留言：先停两天' } })

  // The captain is a member too, so the last check of this test shows that planning a session for
  // oneself gives no notice.
  const session = { teamId: 501, by: 'captain', members: ['member', 'captain'], date: '2030-01-02' }
  const { data } = await captain<object>('POST', '/sample/team-session', { ...session, name: '绿道慢跑' })
  expect(await newestOf(member)).toMatchObject({ type: 'TEAM_PLAN_JOINED' })
  // The answer to the first call is spread in so that this one changes the same session; `session`
  // follows again so that its own fields win over those of the answer.
  await captain('POST', '/sample/team-session', { ...session, ...data, ...session, name: '两桥往返' })
  expect(await newestOf(member)).toMatchObject({
    content: { athleteName: '周遥', originalPlanName: '绿道慢跑', planName: '两桥往返' },
  })
  expect((await inboxOf(captain)()).filter(({ type }) => type === 'TEAM_PLAN_JOINED')).toEqual([])
})

test('the captain and admins get a notice when a member declines a team’s session', async () => {
  const service = await startOwnService()
  const [member, captain, admin] = [
    clientFor(service, 'member'),
    clientFor(service, 'captain'),
    clientFor(service, 'admin'),
  ]
  const session = { teamId: 501, by: 'captain', members: ['member', 'admin', 'hemiao'], date: '2030-01-02' }
  const { data } = await captain<{ id: number }>('POST', '/sample/team-session', {
    ...session,
    name: '绿道慢跑',
  })
  // Compares the session's id as well, so that notices about other sessions don't count.
  const declinedBy = async (call: typeof member) =>
    (await inboxOf(call)()).filter(
      ({ type, content }) =>
        type === 'TEAM_PLAN_DECLINED' && (content as { trainSetId?: number }).trainSetId === data.id,
    )
  await member('PUT', `/team/trainset/${data.id}/leave`)
  for (const keeper of [captain, admin])
    expect(await declinedBy(keeper)).toMatchObject([
      { content: { userId: sampleId.member, date: session.date, planName: '绿道慢跑' } },
    ])
  // An admin gets no notice about their own refusal.
  await admin('PUT', `/team/trainset/${data.id}/leave`)
  // The captain hears of both refusals, the admin only of the member's, and the member of neither.
  // `length` is compared alone, whatever the notices contain.
  expect(await Promise.all([captain, admin, member].map(declinedBy))).toMatchObject([
    { length: 2 },
    { length: 1 },
    { length: 0 },
  ])

  // Members are no longer asked whether they come once they have declined or the session was deleted.
  const isAsked = async (call: typeof member) =>
    (await inboxOf(call)()).some(({ type, isRead }) => type === 'TEAM_PLAN_JOINED' && !isRead)
  const hemiao = clientFor(service, 'hemiao')
  // Only the member has declined; the other runner is still asked, until the session is deleted.
  expect([await isAsked(member), await isAsked(hemiao)]).toEqual([false, true])
  await captain('DELETE', `/team/schedule/trainset/${data.id}`)
  expect(await isAsked(hemiao)).toBe(false)
})

test('notices about a runner disappear when the runner deletes their account', async () => {
  const service = await startOwnService()
  const [captain, runner] = [clientFor(service, 'captain'), clientFor(service, 'runner')]
  // Turns the notices into one text, so that a name is found in whichever field it appears.
  const told = async (type: string) =>
    JSON.stringify((await inboxOf(captain)()).filter((notice) => notice.type === type))
  expect(await told('TEAM_INJURY')).toContain('林越')
  expect(await runner('DELETE', `/user/${sampleId.runner}`)).toMatchObject({ code: 200 })
  expect(await told('TEAM_INJURY')).not.toContain('林越')
  // Another runner's injury is still there, so the deletion removed only what concerned the
  // deleted account.
  expect(await told('TEAM_INJURY')).toContain('陈一鸣')

  // Without this check first, the one after the deletion would also pass if the notice had never
  // existed.
  expect(await told('TEAM_STATUS')).toContain('昨天的课很吃力')
  await clientFor(service, 'weilai')('DELETE', `/user/${sampleId.weilai}`)
  expect(await told('TEAM_STATUS')).not.toContain('昨天的课很吃力')
})
