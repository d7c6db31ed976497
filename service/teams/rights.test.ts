/*
 * Checks through the API who may do what in a team, and what happens to those rights when roles or
 * membership change. A table of requests is tried with four people from captain to stranger, and
 * the other tests play through handovers, requests to join, remarks, injuries and hidden groups.
 * Each test, and each row of the table, calls begin() for its own service, so changes don't reach
 * the next one. Inside a test the order of the requests matters, because later ones rely on what
 * earlier ones changed.
 */
import { expect, test } from 'vitest'
import type { HealthAccessGrant, InjuryRecord, TeamInjuryBoard } from '../../src/lib/api/injuries.ts'
import type { MemberStatusBoard } from '../../src/lib/api/status.ts'
import type { JoinRequest, TeamInviteCode } from '../../src/lib/api/team.ts'
import type { TrainingGroups } from '../../src/lib/api/training-groups.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { sampleId, type SampleName } from '../people.ts'

const TEAM = '/team/501'
/**
 * Ordered from the highest role down to none. The table test cuts this list at the lowest allowed
 * role, so a different order would break its expectation.
 */
const everybody = ['captain', 'admin', 'member', 'stranger'] as const

/**
 * Gives a client for each of the four under their own name, and as() for anybody else among the
 * sample people.
 */
async function begin() {
  const service = await startOwnService()
  const as = (name: SampleName) => clientFor(service, name)
  return { as, ...Object.fromEntries(everybody.map((name) => [name, as(name)])) } as Record<
    (typeof everybody)[number],
    ReturnType<typeof as>
  > & { as: typeof as }
}

const details = { name: '江湾跑团', description: '周三见' }
const notice = { open: true, pitch: '来', city: '青江市', contact: '周遥', tags: [] }
/**
 * Names somebody outside the four, so that making her an admin doesn't change the role of a person
 * who is still to be tried in the same row.
 */
const privilege = { ids: [{ id: sampleId.hanxue, privilege: 'ADMIN' }] }

test.each<[method: string, path: string, body: unknown, lowest: 'captain' | 'admin' | 'member']>([
  ['GET', TEAM, undefined, 'member'],
  ['GET', `${TEAM}/members`, undefined, 'member'],
  ['GET', `${TEAM}/photos`, undefined, 'member'],
  ['GET', `${TEAM}/member-status`, undefined, 'member'],
  ['GET', `${TEAM}/training-groups`, undefined, 'member'],
  ['PUT', TEAM, details, 'admin'],
  ['GET', `${TEAM}/recruitment`, undefined, 'admin'],
  ['PUT', `${TEAM}/recruitment`, notice, 'admin'],
  ['GET', `${TEAM}/join-requests`, undefined, 'admin'],
  ['GET', `${TEAM}/invite-code`, undefined, 'admin'],
  ['POST', `${TEAM}/invite-code`, undefined, 'admin'],
  ['GET', `${TEAM}/invitations`, undefined, 'admin'],
  ['GET', `${TEAM}/member-remarks`, undefined, 'admin'],
  ['PUT', `${TEAM}/members/${sampleId.member}/remark`, { remark: '周三组' }, 'admin'],
  ['PUT', `${TEAM}/training-groups/visibility`, { visibleToMembers: false }, 'admin'],
  ['GET', '/teams/501/qq-bot', undefined, 'admin'],
  ['GET', `${TEAM}/health-access`, undefined, 'captain'],
  ['PUT', `${TEAM}/member/privilege`, privilege, 'admin'],
])(
  '%s %s is allowed from the role $3 upwards, and refused to everybody else',
  async (method, path, body, lowest) => {
    const people = await begin()
    const may = []
    // The four try the same request one after another on one service, so a row must be something
    // that can be repeated: the admin sends it after the captain has already succeeded. The code
    // is read from the answer's body.
    for (const name of everybody) if ((await people[name](method, path, body)).code === 200) may.push(name)
    // For 'admin' the index is 1, so slice(0, 2) expects the captain and the admin. This fails
    // both if somebody is wrongly refused and if somebody is wrongly let in.
    expect(may).toEqual(everybody.slice(0, everybody.indexOf(lowest) + 1))
  },
)

test('a captain can only leave after handing over the team, and managers can only remove members with a lower role', async () => {
  const { captain, admin, member, as } = await begin()
  // A tuple of method, path and body, which can be spread into the call of whichever client tries
  // the removal.
  const remove = (...names: SampleName[]) =>
    ['DELETE', `${TEAM}/member`, { userIds: names.map((name) => sampleId[name]) }] as const
  // The refused attempts come before the successful one, while hanxue is still in the team, so the
  // refusals are about the role of whoever asks.
  expect(await member(...remove('hanxue'))).toMatchObject({ msg: 'not-authorized' })
  expect(await admin(...remove('captain'))).toMatchObject({ msg: 'not-authorized' })
  expect(await admin(...remove('hanxue'))).toMatchObject({ code: 200 })
  expect(await captain(...remove('captain'))).toMatchObject({ msg: 'owner-cannot-delete-self' })
  // Neither deleting the team nor deleting the account gets the captain around the handover while
  // others are still in the team.
  expect(await captain('DELETE', TEAM)).toMatchObject({ msg: 'team-not-empty' })
  expect(await captain('DELETE', `/user/${sampleId.captain}`)).toMatchObject({ msg: 'owned-team-not-empty' })

  expect(await admin('PUT', `${TEAM}/owner`, { userId: sampleId.admin })).toMatchObject({
    msg: 'not-authorized',
  })
  expect(await captain('PUT', `${TEAM}/owner`, { userId: sampleId.member })).toMatchObject({ code: 200 })
  // The handover counts at once: the former captain can't take the team back.
  expect(await as('captain')('PUT', `${TEAM}/owner`, { userId: sampleId.captain })).toMatchObject({
    msg: 'not-authorized',
  })
  // The same request that was refused above now succeeds, because the captain no longer owns the
  // team. The next one shows that access ends with it.
  expect(await captain(...remove('captain'))).toMatchObject({ code: 200 })
  expect(await captain('GET', `${TEAM}/members`)).toMatchObject({ msg: 'member-not-in-team' })
})

test('a new admin reads what the managers call the other members, but not what they call the admin', async () => {
  const { captain, member } = await begin()
  const remark = (who: SampleName, text: string) =>
    captain('PUT', `${TEAM}/members/${sampleId[who]}/remark`, { remark: text })
  await remark('member', '老迟到')
  await remark('hanxue', '周三组')
  await captain('PUT', `${TEAM}/member/privilege`, { ids: [{ id: sampleId.member, privilege: 'ADMIN' }] })
  const others = { userId: sampleId.hanxue, remark: '周三组' }
  // The array must match in length, too, so this also proves that the new admin's own remark is
  // missing, although the captain still sees both.
  expect(await member('GET', `${TEAM}/member-remarks`)).toMatchObject({ code: 200, data: [others] })
  expect((await captain('GET', `${TEAM}/member-remarks`)).data).toHaveLength(2)
})

test('a team that is handed over to two members at once still has only one captain', async () => {
  const { captain, member } = await begin()
  const to = (name: SampleName, note = '') =>
    captain('PUT', `${TEAM}/owner`, { userId: sampleId[name], note })
  await captain('GET', TEAM)
  // The service is still reading the first request when the second is done.
  const answers = await Promise.all([to('member', 'x'.repeat(20_000_000)), to('hanxue')])
  // Whichever handover comes second must be refused, because by then the captain no longer owns
  // the team. Sorting the codes keeps the test from depending on which one wins.
  expect(answers.map(({ code }) => code).sort()).toEqual([200, 400])
  const { data } = await member<{ content: { role: string }[] }>('GET', `${TEAM}/members`)
  expect(data.content.filter(({ role }) => role === 'OWNER')).toHaveLength(1)
})

test('a team that isn’t recruiting takes no requests to join', async () => {
  const { captain, stranger } = await begin()
  const ask = () => stranger('POST', `${TEAM}/join-requests`, { intro: '周三有空' })
  await captain('PUT', `${TEAM}/recruitment`, { ...notice, open: false })
  expect(await ask()).toMatchObject({ msg: 'team-join-requests-closed' })
  await captain('PUT', `${TEAM}/recruitment`, notice)
  // This also shows that the refused request wasn't stored, as it would otherwise be pending now
  // and block this one.
  expect(await ask()).toMatchObject({ code: 200 })
})

test('only a manager can decide on a request to join, and only once; while it is pending, it can’t be sent again', async () => {
  const { captain, admin, member, stranger } = await begin()
  const ask = () => stranger('POST', `${TEAM}/join-requests`, { intro: '周三有空', note: '' })
  expect(await ask()).toMatchObject({ code: 200 })
  expect(await ask()).toMatchObject({ msg: 'join-request-pending' })
  const { data: waiting } = await admin<JoinRequest[]>('GET', `${TEAM}/join-requests`)
  const { id } = waiting.find(({ requesterId }) => requesterId === sampleId.stranger)!
  const approve = `/team/join-request/${id}/approve`
  // The two refusals differ: a member learns that the role is missing, while somebody outside the
  // team isn't even told that the request exists.
  expect(await member('PATCH', approve)).toMatchObject({ msg: 'team-admin-required' })
  expect(await stranger('PATCH', approve)).toMatchObject({ msg: 'join-request-not-found' })
  expect(await admin('PATCH', approve)).toMatchObject({ code: 200 })
  // The captain has the right to decide, so only the earlier approval can be the reason for this
  // refusal.
  expect(await captain('PATCH', approve)).toMatchObject({ msg: 'join-request-not-pending' })
  // The approval made the stranger a member, so the team's page now opens.
  expect(await stranger('GET', TEAM)).toMatchObject({ code: 200 })

  // An invite code no longer works once there is a new one.
  const code = async () => (await captain<TeamInviteCode>('POST', `${TEAM}/invite-code`)).data.code
  const old = await code()
  // The result isn't needed. Making a second code is what replaces the first.
  await code()
  expect(await stranger('POST', '/team/invite-code/preview', { code: old })).toMatchObject({
    msg: 'invite-code-invalid',
  })
})

test('an admin sees the list of injuries as long as the captain allows it, and former members aren’t on it', async () => {
  const { captain, admin, member, stranger } = await begin()
  // Fetches the list anew on each call, so the same admin can be compared before and after the
  // captain withdraws access.
  const board = async () => (await admin<TeamInjuryBoard>('GET', `${TEAM}/injuries`)).data
  const shown = await board()
  const hurt = shown.items.find(({ injury }) => injury.userId === sampleId.member)!
  expect(hurt.injury).toMatchObject({ awaitingResponse: true, canRespond: true })
  // Members see what is shared with the whole team, but can't respond to it.
  const { data: seen } = await member<TeamInjuryBoard>('GET', `${TEAM}/injuries`)
  // The member's list contains just the injury of the runner, while the admin's list above also
  // has the member's own.
  expect(seen.items.map(({ injury }) => [injury.userId, injury.canRespond])).toEqual([
    [sampleId.runner, false],
  ])

  const grant = `${TEAM}/health-access/${sampleId.admin}`
  const { data: grants } = await captain<HealthAccessGrant[]>('PUT', `${grant}?allowed=false`)
  expect(grants.find(({ userId }) => userId === sampleId.admin)).toMatchObject({ allowed: false })
  expect(await board()).toMatchObject({ canView: false, items: [] })
  // Uses the injury's id from before access was withdrawn. An empty list alone wouldn't prove
  // much, as somebody who remembers the id could still try to respond.
  const note = await admin<InjuryRecord>('POST', `/injuries/${hurt.injury.id}/notes`, { text: '歇着' })
  expect(note).toMatchObject({ msg: 'injury-view-only' })

  const statuses = async () => (await captain<MemberStatusBoard>('GET', `${TEAM}/member-status`)).data
  expect((await statuses()).members.some(({ userId }) => userId === sampleId.member)).toBe(true)
  // Members can remove themselves, although they can't remove others. The status is checked before
  // and after, so that the absence is known to come from leaving.
  await member('DELETE', `${TEAM}/member`, { userIds: [sampleId.member] })
  expect((await statuses()).members.some(({ userId }) => userId === sampleId.member)).toBe(false)
  const left = (await captain<TeamInjuryBoard>('GET', `${TEAM}/injuries`)).data
  expect(left.items.some(({ injury }) => injury.userId === sampleId.member)).toBe(false)
  expect(await stranger('GET', `/status/users/${sampleId.member}/analysis`)).toMatchObject({
    msg: 'status-not-shared',
  })
})

test('if a team’s groups are hidden, a member sees only their own group, with nobody else in it', async () => {
  const { admin, member } = await begin()
  await admin('PUT', `${TEAM}/training-groups/visibility`, { visibleToMembers: false })
  const { data } = await member<TrainingGroups>('GET', `${TEAM}/training-groups`)
  // Arrays are compared in full, so a second group or another person in the group would fail the
  // test, as would anybody listed as ungrouped.
  expect(data).toMatchObject({
    canManage: false,
    ungroupedUserIds: [],
    groups: [{ name: '中组', userIds: [sampleId.member] }],
  })
})
