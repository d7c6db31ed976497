/*
 * Checks a team's discussion from outside: each test starts its own service and sends requests as
 * sample people, mostly to team 501. Time is moved through `world.clockOffset` instead of by
 * waiting, and what has become due shows up with a later request. Two tests follow changes by
 * passing a `cursor` back as `updatedSince`. Refusals are recognised by the `msg` of the response,
 * so these codes are part of what is tested.
 */
import { expect, test } from 'vitest'
import type { InjuryRecord } from '../../src/lib/api/injuries.ts'
import type { DiscussionMessage, DiscussionPage } from '../../src/lib/api/team-discussion.ts'
import type { AppNotification } from '../../src/lib/api/notifications.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { people, sampleId, type SampleName } from '../people.ts'
import { diaryOf } from '../training/diary.ts'

const DAY = 86_400_000
const talk = '/team/501/discussion'

test('on every day of the week, the sample messages are in order and have no unfilled placeholders', async () => {
  const service = await startOwnService()
  for (let day = 0; day < 7; day += 1) {
    // Drops the state built for the day before, so that the samples are made anew for the shifted
    // clock. Otherwise the later rounds would go on with the discussion of the first.
    service.world.parts.clear()
    service.world.clockOffset = day * DAY
    const runner = clientFor(service, 'runner')
    const said: DiscussionMessage[] = []
    // Pages backwards. The first request has no `beforeId` and gets the newest messages; later
    // ones ask for those before the oldest so far, and `unshift` keeps the whole list oldest
    // first.
    for (let hasMore = true; hasMore;) {
      const before = said[0] ? `&beforeId=${said[0].id}` : ''
      const { data } = await runner<DiscussionPage>('GET', `${talk}/messages?limit=100${before}`)
      said.unshift(...data.items)
      hasMore = data.hasMoreBefore!
    }
    const times = said.map(({ createdAt }) => createdAt)
    // ISO times in UTC sort as text in the order of time, so a message out of place makes the list
    // differ from its sorted copy.
    expect(times).toEqual([...times].sort())
    expect(times.at(-1)! <= service.world.now().toISOString()).toBe(true)
    // Collects the offending texts instead of a yes or no, so that a failure prints them.
    expect(
      said.flatMap(({ body }) => (body?.includes('{') || body?.includes('undefined') ? body : [])),
    ).toEqual([])
    expect(said.filter(({ reference }) => reference?.available)).not.toHaveLength(0)
  }
})

test('a message sent twice is stored once, but the same request id from another person or to another team makes a new message', async () => {
  const service = await startOwnService()
  const say = async (person: SampleName, teamId: number, body: string) => {
    // The same id goes with each message here, so only the sender and the team can tell a new
    // message from a repeated one. The body plays no part in that.
    const message = { body, clientRequestId: 'the-same' }
    const path = `/team/${teamId}/discussion/messages`
    return (await clientFor(service, person)<DiscussionMessage>('POST', path, message)).data
  }
  const first = await say('runner', 501, '到了')
  expect((await say('runner', 501, '到了')).id).toBe(first.id)
  const others = [await say('captain', 501, '好'), await say('runner', 502, '我也到了')]
  expect(others.map(({ body }) => body)).toEqual(['好', '我也到了'])
  const { data } = await clientFor(service, 'member')<DiscussionPage>('GET', `${talk}/messages?limit=5`)
  expect(data.items.filter(({ body }) => body === '到了')).toHaveLength(1)
  expect(await clientFor(service, 'stranger')('GET', `${talk}/messages`)).toMatchObject({
    msg: 'member-not-in-team',
  })
})

test('a discussion on the screen shows a run, also in messages that quote it, only as long as the team may see it', async () => {
  const service = await startOwnService()
  const [runner, member, captain] = (['runner', 'member', 'captain'] as const).map((who) =>
    clientFor(service, who),
  )
  // The test has to begin with a run that the team may see, so the runner's sample diary must hold
  // one.
  const { id } = diaryOf(service.world, sampleId.runner).activities.find(
    ({ item }) => item.trainResult.visibility === 'TEAM',
  )!.item.trainResult
  const path = `${talk}/messages`
  const { data: said } = await runner!<DiscussionMessage>('POST', path, {
    reference: { kind: 'ACTIVITY', id },
  })
  const { data: reply } = await member!<DiscussionMessage>('POST', path, {
    body: '跑得好',
    replyToMessageId: said.id,
  })
  // Taken after both posts, so neither of them counts as a change yet.
  const { cursor } = (await member!<DiscussionPage>('GET', path)).data
  // Asks from the same cursor each time. Once something has touched the two messages, they keep
  // coming back, with whatever state they have at that moment.
  const changed = async () => {
    const { data } = await member!<DiscussionPage>('GET', `${path}?updatedSince=${cursor}`)
    // On some days, sample messages are about the same run.
    const sent = data.items.filter(({ id: messageId }) => [said.id, reply.id].includes(messageId))
    // The first message has the reference itself, the reply only through the message that it
    // quotes. Each gives one boolean, hence the pairs that are expected below.
    return sent.flatMap(
      ({ reference, quotedMessage }) => (reference ?? quotedMessage?.reference)?.available ?? [],
    )
  }
  expect(await changed()).toEqual([])
  // The runner needs this code to come back after leaving the team.
  const { code } = (await captain!<{ code: string }>('POST', '/team/501/invite-code')).data
  // The rows build on each other: each `true` undoes the `false` before it, so that every way of
  // hiding the run starts from a visible one. Deleting the run comes last because no later row
  // could restore it.
  const changes = [
    [false, 'PATCH', `/statistic/train/${id}/visibility`, { visibility: 'PRIVATE' }],
    [true, 'PATCH', `/statistic/train/${id}/visibility`, { visibility: 'TEAM' }],
    [false, 'PUT', '/user/team-sharing/501', { level: 'NONE' }],
    [true, 'PUT', '/user/team-sharing/501', { level: 'FULL' }],
    [false, 'DELETE', '/team/501/member', { userIds: [sampleId.runner] }],
    [true, 'POST', '/team/invite-code/join', { code }],
    [false, 'DELETE', `/statistic/train/${id}`],
  ] as const
  for (const [isShown, method, address, body] of changes) {
    expect(await runner!(method, address, body)).toMatchObject({ code: 200 })
    expect(await changed(), `${method} ${address}`).toEqual([isShown, isShown])
  }
})

test('the discussion on a teammate’s screen shows the health and the segment times of a runner only while they are in the team', async () => {
  const service = await startOwnService()
  const [runner, member, captain] = (['runner', 'member', 'captain'] as const).map((who) =>
    clientFor(service, who),
  )
  const path = `${talk}/messages`
  const post = async (call: typeof runner, fields: object) =>
    (await call!<DiscussionMessage>('POST', path, fields)).data
  const { data: known } = await runner!<InjuryRecord[]>('GET', '/injuries')
  // Copies a sample injury and changes only the site, which gives the new record a text to look
  // for on the card.
  const { data: injury } = await runner!<InjuryRecord>('POST', '/injuries', {
    ...known[0],
    bodySite: '左小腿',
  })
  const status = await post(runner, { kind: 'STATUS' })
  const time = await post(runner, { kind: 'SEGMENT_PB', segmentId: 1 })
  const others = await post(member, { kind: 'STATUS' })
  // Both cards must have something to lose. Otherwise the later checks for missing values could
  // pass on cards that were empty from the start.
  expect([JSON.stringify(status.statusCard), time.segmentPb!.bestMillis]).toEqual([
    expect.stringContaining('左小腿'),
    expect.any(Number),
  ])
  // `changed` moves this cursor on, so each call returns only what has happened since the call
  // before. The test above keeps its cursor fixed instead.
  let { cursor } = (await member!<DiscussionPage>('GET', path)).data
  const changed = async () => {
    const { data } = await member!<DiscussionPage>('GET', `${path}?updatedSince=${cursor}`)
    cursor = data.cursor
    return new Map(data.items.map((message) => [message.id, message]))
  }

  await runner!('DELETE', `/injuries/${injury.id}`)
  // The card was posted before the injury was deleted, so it has to follow the records: only the
  // injury known at the start is left on it.
  const sites = (await changed()).get(status.id)!.statusCard!.injuries.map(({ bodySite }) => bodySite)
  expect(sites).toEqual([known[0]!.bodySite])

  const { code } = (await captain!<{ code: string }>('POST', '/team/501/invite-code')).data
  await runner!('DELETE', '/team/501/member', { userIds: [sampleId.runner] })
  const afterLeaving = await changed()
  // After leaving, the status card is gone altogether, while the segment card keeps its segment
  // and loses the runner's time and rank.
  expect(afterLeaving.get(status.id)!.statusCard).toBeNull()
  expect(afterLeaving.get(time.id)!.segmentPb).toMatchObject({ segmentId: 1, bestMillis: null, rank: null })
  // The member's own status shows nothing of the runner, so it must not come back as changed.
  expect(afterLeaving.has(others.id)).toBe(false)

  // The card comes back on the old message, so its content was hidden and not lost.
  await runner!('POST', '/team/invite-code/join', { code })
  expect((await changed()).get(status.id)!.statusCard).toMatchObject({ userId: sampleId.runner })
})

test('whoever has blocked a teammate doesn’t see their pinned messages, and the others still do', async () => {
  const service = await startOwnService()
  const [runner, member, captain] = (['runner', 'member', 'captain'] as const).map((who) =>
    clientFor(service, who),
  )
  const { data: said } = await runner!<DiscussionMessage>('POST', `${talk}/messages`, { body: '周日改七点' })
  await captain!('PUT', `${talk}/messages/${said.id}/pin?pinned=true`)
  await member!('POST', `/users/${sampleId.runner}/block`)
  const pins = async (call: typeof runner) =>
    (await call!<DiscussionMessage[]>('GET', `${talk}/pins`)).data.map(({ id }) => id)
  expect(await pins(member)).not.toContain(said.id)
  // The captain has blocked nobody. This shows that the message is still pinned and merely hidden
  // from the member.
  expect(await pins(captain)).toContain(said.id)
})

test('a file can only be sent by the person who uploaded it', async () => {
  const service = await startOwnService()
  const [captain, member] = (['captain', 'member'] as const).map((who) => clientFor(service, who))
  const form = new FormData()
  form.set('file', new File(['x'], '路线.gpx'))
  const { data: file } = await captain!<{ id: number }>('POST', `${talk}/attachments`, form)
  const sent = { kind: 'FILE', attachmentIds: [file.id] }
  // The id exists but belongs to another uploader, for which `uploadsOf` returns null.
  expect(await member!('POST', `${talk}/messages`, sent)).toMatchObject({ msg: 'invalid-request' })
  // The same request succeeds for the uploader, so the refusal above was about the person and not
  // about the form of the message.
  expect(await captain!('POST', `${talk}/messages`, sent)).toMatchObject({ code: 200 })
})

test('a sample member replies when mentioned, but nobody replies in the name of a person who is signed in', async () => {
  const service = await startOwnService()
  const runner = clientFor(service, 'runner')
  const say = (fields: object) => runner<DiscussionMessage>('POST', `${talk}/messages`, fields)
  // Moves the clock on and then reads. The reading matters, because due replies are added while a
  // member's request is handled. The offsets add up: after 20 and then 60 seconds, the clock is 80
  // seconds ahead.
  const after = async (id: number, seconds: number) => {
    service.world.clockOffset += seconds * 1000
    const { data } = await runner<DiscussionPage>('GET', `${talk}/messages?afterId=${id}`)
    return data.items.filter(({ author }) => author.userId !== sampleId.runner)
  }
  const asked = (await say({ body: '周日几点 @高明', mentionUserIds: [sampleId.gaoming] })).data
  const [answer] = await after(asked.id, 20)
  expect(answer!.author.userId).toBe(sampleId.gaoming)

  // One request is enough for this person to count as signed in. What it returns doesn't matter.
  await clientFor(service, 'songzhixing')('GET', `${talk}/pins`)
  const hurt = (await say({ body: '跑完胸闷' })).data
  const answers = await after(hurt.id, 60)
  const names = answers.map(({ author }) => people(service.world).get(author.userId)!.name)
  // On Sunday mornings, others write about their run.
  expect(names).toContain('captain')
  expect(names).not.toContain('songzhixing')
})

test('a sign-up takes answers until its deadline, and shows strangers no names', async () => {
  const service = await startOwnService()
  const [captain, member, stranger] = (['captain', 'member', 'stranger'] as const).map((who) =>
    clientFor(service, who),
  )
  const inHours = (hours: number) => new Date(service.world.now().getTime() + hours * 3_600_000).toISOString()
  // Starts in 5 hours and closes in 2. The first attempt below moves the deadline to 6 hours,
  // which is after the start, and is refused.
  const fields = { kind: 'SIGNUP', title: '四桥', startAt: inHours(5), deadlineAt: inHours(2) }
  const groups = [{ name: '快组' }, { name: '慢组', pace: '7:00' }]
  expect(await captain!('POST', `${talk}/messages`, { ...fields, deadlineAt: inHours(6) })).toMatchObject({
    msg: 'signup-time-invalid',
  })
  const asked = await captain!<DiscussionMessage>('POST', `${talk}/messages`, {
    ...fields,
    paceGroups: groups,
  })
  const one = `${talk}/messages/${asked.data.id}`
  // The request names the groups without ids, so the id of the slower one has to be read from the
  // response.
  const slow = asked.data.signup!.paceGroups![1]!.id

  const answer = (response: string | null, paceGroup: number | null = null) =>
    member!<DiscussionMessage>('PUT', `${one}/signup`, { response, paceGroup })
  expect(await answer('GOING')).toMatchObject({ msg: 'signup-group-required' })
  expect((await answer('GOING', slow)).data.signup).toMatchObject({ mine: 'GOING', goingCount: 1 })
  // The member has just joined one of the groups, so the captain can't replace them now.
  expect(await captain!('PUT', `${one}/signup-groups`, { groups })).toMatchObject({
    msg: 'signup-group-not-empty',
  })

  // Without a code, somebody outside the team gets nothing. With the team's invite code, the same
  // person gets a preview.
  expect(await stranger!('GET', `${one}/signup-preview`)).toMatchObject({ msg: 'signup-members-only' })
  const { code } = (await captain!<{ code: string }>('POST', '/team/501/invite-code')).data
  const preview = await stranger!('GET', `${one}/signup-preview?code=${code}`)
  expect(preview.data).toMatchObject({ title: '四桥', goingCount: 1, member: false })
  // Searches the whole response as text, so the name would be found in whichever field it stood.
  expect(JSON.stringify(preview.data)).not.toContain('陈一鸣')

  // Three hours on, the deadline after 2 hours has passed but the start after 5 has not. So it is
  // the deadline that closes the sign-up, even for taking an answer back.
  service.world.clockOffset += 3 * 3_600_000
  expect(await answer(null)).toMatchObject({ msg: 'signup-closed' })
})

test('when a sign-up is deleted, a member who meant to come is notified, and the earlier notice about it is gone', async () => {
  const service = await startOwnService()
  const [captain, runner] = (['captain', 'runner'] as const).map((who) => clientFor(service, who))
  await captain!('POST', '/sample/talk', { answers: false })
  // A day ahead, so that the sign-up isn't over when it is deleted: `withdrawMessage` sends no
  // notice about one that is.
  const startAt = new Date(service.world.now().getTime() + DAY).toISOString()
  const { id } = (
    await captain!<DiscussionMessage>('POST', `${talk}/messages`, {
      kind: 'SIGNUP',
      title: '新桥来回',
      startAt,
    })
  ).data
  // This answer makes the runner one of the expected people, who are told about the deletion.
  await runner!('PUT', `${talk}/messages/${id}/signup`, { response: 'GOING' })
  // Keeps only notices with this title, so that others in the runner's list don't disturb the
  // exact comparisons.
  const told = async () =>
    (await runner!<{ records: AppNotification[] }>('GET', '/notification/list')).data.records
      .map(({ content }) => (content as { text?: string }).text ?? '')
      .filter((text) => text.includes('新桥来回'))
  expect(await told()).toEqual(['新桥来回 开始报名了'])
  await captain!('DELETE', `${talk}/messages/${id}`)
  // Comparing the whole list checks both halves: the new notice has come, and the one about the
  // start has been removed.
  expect(await told()).toEqual(['新桥来回 的报名已删除'])
})
