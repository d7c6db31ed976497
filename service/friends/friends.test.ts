/*
 * Checks over HTTP what two runners may read of each other's training and messages. Every test
 * calls `begin` for a service of its own, changes something as one person and reads the result as
 * another. Tests that need a particular run look up its id in the service's `world`; everything
 * else they learn comes from the answers. Many of them pass a page's `cursor` back as `since`,
 * which asks for what has changed after that page and also confirms that the page has arrived.
 */
import { expect, test } from 'vitest'
import type {
  DirectConversationPage,
  FriendPerson,
  FriendProfile,
  FriendsOverview,
} from '../../src/lib/api/friends.ts'
import type { AppNotification } from '../../src/lib/api/notifications.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import type { SegmentBoard, TrainingSegment } from '../../src/lib/api/segments.ts'
import type { DirectMessage } from '../../src/lib/api/talk.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { lastChange } from '../discussion/messages.ts'
import { people, sampleId, type SampleName } from '../people.ts'
import { teammatesOf } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'

/**
 * These are numeric ids for paths and comparisons. Clients are made from names instead, so
 * `friend` goes into a URL while `as('friend')` sends the request.
 */
const { runner, friend, captain, stranger, guozian } = sampleId

/**
 * Tests rename the returned `runner` client to `own`, because the plain name `runner` already
 * stands for the id in this module.
 */
async function begin() {
  const service = await startOwnService()
  const as = (name: SampleName) => clientFor(service, name)
  return { ...service, as, runner: as('runner') }
}
/**
 * Shared by all tests in this module, so that two calls of `text` don't produce the same request
 * id. The service would otherwise take the second message for a repeat of the first.
 */
let sent = 0
/**
 * `more` is spread last and can therefore replace the kind: `text('', { kind: 'STATUS' })` is a
 * status message with an empty body. To send the same message again, reuse the object instead of
 * calling this twice.
 */
const text = (body: string, more: object = {}) => ({
  kind: 'TEXT',
  body,
  clientRequestId: `request-${(sent += 1)}`,
  ...more,
})
/** The id of the runner's first activity with this visibility */
const runOf = (world: World, visibility: string) =>
  diaryOf(world, runner).activities.find(({ item }) => item.trainResult.visibility === visibility)!.item
    .trainResult.id
/**
 * The id is that of the other person, so one conversation has two paths: `chat(friend)` for the
 * runner and `chat(runner)` for the friend.
 */
const chat = (userId: number, query = '') => `/direct-messages/${userId}${query}`

test('a friend sees the runner’s training only once the runner allows it, and only as long as they are friends', async () => {
  const { as, runner: own, world } = await begin()
  const other = as('friend')
  const days = `dateFrom=${shiftDateKey(todayKey(), -20)}&dateTo=${todayKey()}`
  // The order of the two visibilities decides which id is which. The private run is kept for
  // checking that the setting doesn't open everything.
  const [shown, hidden] = ['TEAM', 'PRIVATE'].map((wanted) => runOf(world, wanted))
  const run = `activities/${shown}`
  // All of these have to open and close together. A new way to read a friend's training belongs in
  // this list, so that it is checked in each state below.
  const readings = [
    `load-trend?${days}`,
    `half-daily-loads?${days}`,
    `stamina-inputs?${days}`,
    'best-efforts',
    `best-efforts/history?distanceM=5000&${days}`,
    run,
    `${run}/proofs`,
    `${run}/notes`,
  ]
  const read = (who: typeof other, path: string) => who('GET', `/friends/${runner}/${path}`)
  // Gives one boolean for each path, in the order of `readings`, so a failed comparison shows by
  // its position which reading differs.
  const codes = (who: typeof other) =>
    Promise.all(readings.map(async (path) => (await read(who, path)).code === 200))
  // The list is checked apart from the other readings because it isn't judged by its code: without
  // permission, its total is 0.
  const listed = async (who: typeof other) =>
    ((await read(who, 'activities')).data as { total: number }).total

  expect(await codes(other)).toEqual(readings.map(() => false))
  expect(await listed(other)).toBe(0)
  await own('PUT', '/friends/settings', { friendsCanSeeTraining: true })
  expect(await codes(other)).toEqual(readings.map(() => true))
  expect(await listed(other)).toBeGreaterThan(100)
  // The setting doesn't override the visibility of a single run: a private one stays hidden even
  // from friends who may see the training.
  expect((await read(other, `activities/${hidden}`)).code).toBe(404)
  // Only friends see it, not everybody who knows the URL.
  expect(await codes(as('stranger'))).toEqual(readings.map(() => false))

  // The setting is still on here, so what closes the readings again is the end of the friendship
  // alone.
  await own('DELETE', `/friends/${friend}`)
  expect(await codes(other)).toEqual(readings.map(() => false))
  expect((await read(other, 'profile')).msg).toBe('friend-not-found')
})

test('a friend’s profile compares both runners’ weeks only if both share their training', async () => {
  const { runner: own } = await begin()
  const profile = async () => (await own<FriendProfile>('GET', `/friends/${friend}/profile`)).data
  // The friend already shares their training in the sample data. What is missing for a comparison
  // is the runner's own consent.
  expect(await profile()).toMatchObject({ trainingVisible: true, comparisonAvailable: false })
  // The field has to be absent; a null would fail this check, too.
  expect(await profile()).not.toHaveProperty('myWeekKm')
  await own('PUT', '/friends/settings', { friendsCanSeeTraining: true })
  expect(await profile()).toMatchObject({ comparisonAvailable: true, myWeekKm: expect.any(Number) })
})

test('a message sent twice is stored once, and doesn’t count as read until it has arrived in the friend’s open chat', async () => {
  const { as, runner: own } = await begin()
  const other = as('friend')
  const wanted = text('到桥头了')
  // Both requests carry the same `clientRequestId` and start without waiting for each other, as
  // when a client repeats a request before the first answer is there.
  const answers = await Promise.all([own, own].map((call) => call('POST', chat(friend), wanted)))
  const [first, second] = answers.map(({ data }) => data as DirectMessage)
  expect(second!.id).toBe(first!.id)

  const page = (await other<DirectConversationPage>('GET', chat(runner))).data
  expect(page.messages.filter(({ body }) => body === '到桥头了')).toHaveLength(1)
  // Reads the state as the sender sees it, from the last message of the chat. The friend's
  // requests are what change it.
  const readAt = async () =>
    (await own<DirectConversationPage>('GET', chat(friend))).data.messages.at(-1)!.readAt
  // A page that was only sent doesn't count as read, because it may never have arrived.
  expect(await readAt()).toBeNull()
  // Sending the cursor back shows that the friend's client has received the page, so messages
  // numbered up to that cursor become read.
  await other('GET', chat(runner, `?since=${page.cursor}`))
  expect(await readAt()).not.toBeNull()
  // A message that came after that page hasn't been seen.
  await own('POST', chat(friend), text('在桥洞下面'))
  // This repeats the old cursor. The second message has a higher number than that, so it must stay
  // unread although this very answer may deliver it.
  await other('GET', chat(runner, `?since=${page.cursor}`))
  expect(await readAt()).toBeNull()
  const latest = (await other<DirectConversationPage>('GET', chat(runner))).data
  // Confirming the newest page covers the second message as well, which brings the unread count in
  // the overview down to 0.
  await other('GET', chat(runner, `?since=${latest.cursor}`))
  const overview = (await other<FriendsOverview>('GET', '/friends')).data
  expect(overview.friends.find(({ person }) => person.user.id === runner)?.unread).toBe(0)
})

test('a teammate can write once before the other replies, and not at all once blocked', async () => {
  const { as, runner: own } = await begin()
  const mate = as('guozian')
  expect(await own('POST', chat(guozian), text('周日你也来吗'))).toMatchObject({ code: 200 })
  expect(await own('POST', chat(guozian), text('在吗'))).toMatchObject({ msg: 'waiting-for-reply' })
  // The runner is still waiting for a reply at this point, yet the answer names the missing
  // friendship: for this kind, that reason comes first.
  expect(await own('POST', chat(guozian), { ...text(''), kind: 'CHEER' })).toMatchObject({
    msg: 'friend-required',
  })
  const page = async () => (await own<DirectConversationPage>('GET', chat(guozian))).data
  expect((await page()).access).toMatchObject({ canSend: false, waitingForReply: true })
  // One reply lifts the limit on text. Other kinds still need a friendship, so `canSendRich` stays
  // false.
  await mate('POST', chat(runner), text('来'))
  expect((await page()).access).toMatchObject({ canSend: true, canSendRich: false })

  await mate('POST', `/users/${runner}/block`)
  expect(await own('POST', chat(guozian), text('几点'))).toMatchObject({ msg: 'chat-unavailable' })
  // To the blocked runner, the other person seems not to exist: a request gets the same kind of
  // answer as for an unknown user, and the search comes back empty.
  expect(await own('POST', `/friends/${guozian}/request`, {})).toMatchObject({ msg: 'user-not-found' })
  const found = async () => (await own<FriendPerson[]>('GET', '/friends/search?q=guozian')).data
  expect(await found()).toEqual([])
  await mate('DELETE', `/users/${runner}/block`)
  expect(await found()).toHaveLength(1)
  // Strangers can't write to each other.
  expect(await own('POST', chat(stranger), text('你好'))).toMatchObject({ msg: 'chat-unavailable' })
})

test('a friend who accepts a run more than once causes only one reminder', async () => {
  const { as, runner: own } = await begin()
  const inviteAt = new Date(Date.now() + 30 * 60_000).toISOString()
  const invite = text('', { kind: 'RUN_INVITE', inviteAt })
  const { id } = (await own<DirectMessage>('POST', chat(friend), invite)).data
  // The answers are sent one after another, because the result depends on their order: a repeat, a
  // change of mind and a return to the first answer.
  for (const response of ['GOING', 'GOING', 'DECLINED', 'GOING'])
    await as('friend')('POST', `/direct-messages/messages/${id}/invite-response`, { response })
  await own('GET', chat(friend))
  const { data } = await own<{ records: AppNotification[] }>('GET', '/notification/list?page=1&size=50')
  // Puts the event and the response of each notification from the friend into one flat list, so
  // the checks below can count either by its name.
  const events = data.records.flatMap(({ content }) =>
    isRecord(content) && content.fromUserId === friend ? [content.event, content.response] : [],
  )
  expect(events.filter((event) => event === 'RUN_INVITE_REMINDER')).toHaveLength(1)
  // Of the three times `GOING` is sent, the first and the one after `DECLINED` are reported. The
  // immediate repeat changes nothing and adds no notification.
  expect(events.filter((event) => event === 'GOING')).toHaveLength(2)
})

test('nobody can read, change or forward other people’s messages', async () => {
  const { as, runner: own } = await begin()
  const { data: said } = await own<DirectMessage>('POST', chat(friend), text('只跟你说'))
  const message = `/direct-messages/messages/${said.id}`
  const outsider = as('captain')
  // The captain may write to the runner, so the last two attempts can't fail for lack of a chat.
  // They have to fail because of the message that they refer to.
  const tries = [
    outsider('DELETE', message),
    outsider('PUT', `${message}/reaction`, { emoji: '👍' }),
    outsider('POST', `${message}/transcribe`),
    outsider('GET', `${message}/activity`),
    outsider('POST', chat(runner), { ...text(''), kind: 'FORWARD', forwardMessageId: said.id }),
    outsider('POST', chat(runner), text('回', { replyToMessageId: said.id })),
  ]
  expect((await Promise.all(tries)).map(({ code }) => code)).not.toContain(200)
  // The friend can't recall it either.
  expect(await as('friend')('DELETE', message)).toMatchObject({ msg: 'message-not-found' })
  // The sender can recall it since it is less than two minutes old. The message remains in the
  // chat as deleted, without its text.
  expect((await own<DirectMessage>('DELETE', message)).data).toMatchObject({ deleted: true, body: null })
})

test('a run in a message can be opened only as long as its runner lets the friend see it', async () => {
  const { as, runner: own, world } = await begin()
  const other = as('captain')
  // With sharing turned off in both teams, the captain's access depends on the message and the
  // friendship. Otherwise the run could stay open through a team after the friendship has ended.
  for (const team of [501, 502]) await own('PUT', `/user/team-sharing/${team}`, { level: 'NONE' })
  const id = runOf(world, 'TEAM')
  const shared = { ...text(''), kind: 'ACTIVITY', trainResultId: id }
  const { data: said } = await own<DirectMessage>('POST', chat(captain), shared)
  const read = () => other('GET', `/direct-messages/messages/${said.id}/activity`)
  // The card in the chat and the opened run are separate answers. Both are checked in every state,
  // so that a card doesn't offer a run that can't be opened, or the reverse.
  const cardFor = async (who: typeof other, partner: number) =>
    (await who<DirectConversationPage>('GET', chat(partner))).data.messages.find(
      (message) => message.id === said.id,
    )!.activity
  const expectOpen = async () => {
    expect(await read()).toMatchObject({ code: 200, data: { trainResult: { id } } })
    expect(await cardFor(other, runner)).toMatchObject({ activityId: id })
  }
  const expectClosed = async () => {
    expect(await read()).toMatchObject({ msg: 'training-activity-not-found', data: null })
    expect(await cardFor(other, runner)).toBeNull()
  }
  await expectOpen()
  /** The message, if it has changed since the chat was read last */
  const news = async () => {
    const { data } = await other<DirectConversationPage>('GET', chat(runner, `?since=${cursor}`))
    cursor = data.cursor
    return data.messages.find((message) => message.id === said.id)
  }
  // `news` uses this variable although it is declared further down. That works because `news`
  // isn't called before this line has run.
  let { cursor } = (await other<DirectConversationPage>('GET', chat(runner))).data
  // The first poll confirms the page and thereby marks the message as read. That is a change in
  // itself, so the message comes back once, and the second poll finds nothing.
  expect(await news()).toMatchObject({ readAt: expect.any(String) })
  expect(await news()).toBeUndefined()
  // The message itself isn't touched here. It has to arrive as news because the card in it now
  // looks different to the captain.
  await own('PATCH', `/statistic/train/${id}/visibility`, { visibility: 'PRIVATE' })
  await expectClosed()
  expect(await news()).toMatchObject({ activity: null })
  await own('PATCH', `/statistic/train/${id}/visibility`, { visibility: 'TEAM' })
  await expectOpen()
  expect(await news()).toMatchObject({ activity: { activityId: id } })
  await own('DELETE', `/friends/${captain}`)
  await expectClosed()
  expect(await news()).toMatchObject({ activity: null })
  // Becoming friends again reopens the run through the old message, without sending it a second
  // time.
  await own('POST', `/friends/${captain}/request`, {})
  await other('POST', `/friends/${runner}/accept`)
  expect(await news()).toMatchObject({ activity: { activityId: id } })
  expect(await cardFor(own, captain)).toMatchObject({ activityId: id })
  // Hiding a run leaves its owner's view alone, but a deleted run is gone for the owner, too.
  await own('DELETE', `/statistic/train/${id}`)
  expect(await cardFor(own, captain)).toBeNull()
})

test('once the runner cuts off the way home, nothing that they shared shows it to others', async () => {
  const { as, runner: own, world } = await begin()
  const id = runOf(world, 'TEAM')
  const discussion = '/team/501/discussion/messages'
  // The same stretch goes into the private chat and the team's discussion, next to a message with
  // the whole run. That makes three messages with a route.
  const part = { kind: 'SEGMENT', trainResultId: id, fromKm: 0.2, toKm: 0.8 }
  await own('POST', chat(captain), text('', { kind: 'ACTIVITY', trainResultId: id }))
  await own('POST', chat(captain), text('', part))
  await own('POST', discussion, text('', part))

  // Starting from zero makes the first reading return everything so far. The chat's position is a
  // string from its answer, the discussion's a number taken from the world.
  let [cursor, change] = ['0', 0]
  /** The routes in the messages that have changed since the last reading */
  const news = async () => {
    const paths = [chat(runner, `?since=${cursor}`), `${discussion}?updatedSince=${change}`]
    const answers = await Promise.all(paths.map((path) => as('captain')('GET', path)))
    cursor = (answers[0]!.data as DirectConversationPage).cursor!
    change = lastChange(world)
    // Searching the JSON text finds routes at any depth, including in places that a check of
    // single fields would miss. `match` gives null without a hit, hence the empty list.
    return JSON.stringify(answers).match(/"routePolyline":"[^"]+"/g) ?? []
  }
  const before = await news()
  // The messages now count as read, which is a change, too.
  await news()
  expect(await news()).toEqual([])
  // Keeps the first 600 seconds, that is ten minutes, and drops the rest.
  const cut = { keepFromSeconds: 0, keepToSeconds: 600 }
  expect(await own('POST', `/statistic/train/${id}/trim`, cut)).toMatchObject({ code: 200 })
  const after = await news()
  // All three messages must come back although nobody edited them, and all with one and the same
  // new route. A single old route among them would make the set larger than 1.
  expect(after).toHaveLength(3)
  expect(before).not.toContain(after[0])
  expect(new Set(after).size).toBe(1)
  const { data: page } = await as('captain')<DirectConversationPage>('GET', chat(runner))
  const { points, activity } = page.messages.find(({ kind }) => kind === 'SEGMENT')!.segment!
  // With a precision of 1, the two may differ by less than 0.05. The stretch has to end where the
  // distance on its card says.
  expect(points.at(-1)![0]).toBeCloseTo(activity!.distanceKm!, 1)
})

test('a status card in a chat or a discussion doesn’t name runs that the runner has hidden since', async () => {
  const { as, runner: own, world } = await begin()
  const discussion = '/team/501/discussion/messages'
  // This `sent` hides the module's counter within the test, but `text` goes on using the counter.
  const { data: sent } = await own<DirectMessage>('POST', chat(friend), text('', { kind: 'STATUS' }))
  await own('POST', discussion, text('', { kind: 'STATUS' }))
  const [run] = sent.statusCard!.runs
  const shown = async () => {
    const answers = [as('friend')('GET', chat(runner)), as('captain')('GET', discussion)]
    // Looks for the run's date anywhere in the answer, so the run may not turn up in another
    // field, either.
    return (await Promise.all(answers)).map((answer) => JSON.stringify(answer).includes(run!.date))
  }
  expect(await shown()).toEqual([true, true])
  // The run is matched by its date, because hiding it takes the id from the diary.
  const { item } = diaryOf(world, runner).activities.find((one) => one.item.trainResult.date === run!.date)!
  await own('PATCH', `/statistic/train/${item.trainResult.id}/visibility`, { visibility: 'PRIVATE' })
  expect(await shown()).toEqual([false, false])
})

test('the card of a segment doesn’t show times from runs that were hidden since', async () => {
  const { as, runner: own } = await begin()
  const { data: segments } = await own<TrainingSegment[]>('GET', '/segments?teamId=501')
  // Keeps segments on which the runner has a rank, since the card shows a personal best. The board
  // then needs a leader other than the runner, with a run that can be hidden.
  const boards = segments
    .filter(({ personalRank }) => personalRank)
    .map(async ({ id }) => (await own<SegmentBoard>('GET', `/segments/${id}/leaderboard?teamId=501`)).data)
  const { segment, entries } = (await Promise.all(boards)).find(
    (board) => board.entries[0]!.trainResultId && !board.entries[0]!.currentUser,
  )!
  const [first] = entries
  const { data: sent } = await own<DirectMessage>(
    'POST',
    '/team/501/discussion/messages',
    text('', { kind: 'SEGMENT_PB', segmentId: segment.id }),
  )
  expect(sent.segmentPb).toMatchObject({ leaderMillis: first!.elapsedMillis })
  // Clients are made from names, so this searches the sample ids backwards. It needs a leader who
  // is one of the sample people.
  const name = Object.entries(sampleId).find(([, id]) => id === first!.userId)![0] as SampleName
  await as(name)('PATCH', `/statistic/train/${first!.trainResultId}/visibility`, { visibility: 'PRIVATE' })
  const { data: now } = await as('captain')<DirectMessage>('GET', `/team/501/discussion/messages/${sent.id}`)
  // The sender's own time stays as it was. The leader's fields become empty rather than passing to
  // the next runner on the board.
  expect(now.segmentPb).toMatchObject({
    bestMillis: sent.segmentPb!.bestMillis,
    leaderName: null,
    leaderMillis: null,
  })
})

test('the card of a segment doesn’t tell a friend the names of the sender’s teammates', async () => {
  const { as, runner: own, world } = await begin()
  const known = teammatesOf(world, friend)
  // Everybody whom the friend doesn't know from a shared team, apart from the two in the chat.
  const strangers = [...people(world).values()].filter(
    ({ id }) => ![runner, friend].includes(id) && !known.has(id),
  )
  const { data: segments } = await own<TrainingSegment[]>('GET', '/segments')
  // Sends a card for each segment without checking the answers; what counts is which cards reach
  // the friend.
  for (const { id } of segments)
    await own('POST', chat(friend), text('', { kind: 'SEGMENT_PB', segmentId: id }))
  const { messages } = (await as('friend')<DirectConversationPage>('GET', chat(runner))).data
  const leaders = messages.flatMap(({ segmentPb }) => segmentPb?.leaderName ?? [])
  // Requires at least one shortened name, one character and two asterisks. Without it, the next
  // check could pass merely because no stranger leads a segment.
  expect(leaders).toContainEqual(expect.stringMatching(/^.\*\*$/))
  expect(strangers.filter(({ nickname }) => leaders.includes(nickname))).toEqual([])
})

test('a private reply shows a message of the team’s discussion as it is now, and nothing once it is withdrawn', async () => {
  const { as, runner: own } = await begin()
  const discussion = '/team/501/discussion/messages'
  const { data: said } = await as('captain')<{ id: number }>('POST', discussion, text('六点半'))
  await own('POST', chat(captain), text('好', { teamDiscussionMessageId: said.id }))
  // This cursor stays fixed. Each edit gives the reply a higher number, so the same `since`
  // returns it again with its new quote.
  const { cursor } = (await own<DirectConversationPage>('GET', chat(captain))).data
  const quote = async () =>
    (await own<DirectConversationPage>('GET', chat(captain, `?since=${cursor}`))).data.messages.at(-1)!
      .replyTo
  await as('captain')('PATCH', `${discussion}/${said.id}`, { body: '七点' })
  expect(await quote()).toMatchObject({ preview: '七点', deleted: false })
  await as('captain')('DELETE', `${discussion}/${said.id}`)
  expect(await quote()).toMatchObject({ preview: null, deleted: true })
})

test('a message with a team’s session shows later changes to the session, also in a chat that is already open', async () => {
  const { as, runner: own } = await begin()
  const leader = as('captain')
  const session = { teamId: 501, date: shiftDateKey(todayKey(), 3), engagedUsers: [runner] }
  const details = { activityType: 'RUN', name: '河边跑' }
  const { id } = (await leader<TrainSet>('POST', '/team/schedule/trainset', { ...session, details })).data
  const { data: message } = await leader<DirectMessage>('POST', chat(runner), {
    ...text(''),
    kind: 'PLAN',
    teamTrainSetId: id,
  })
  const { cursor } = (await own<DirectConversationPage>('GET', chat(captain))).data
  const news = async () => {
    const { data } = await own<DirectConversationPage>('GET', chat(captain, `?since=${cursor}`))
    return data.messages.find((one) => one.id === message.id)?.plan
  }
  const date = shiftDateKey(todayKey(), 4)
  // The message holds the session's id and not a copy, so moving the date from three to four days
  // ahead must show in the chat without a new message.
  await leader('PUT', `/team/schedule/trainset/${id}`, { ...session, date, details })
  expect(await news()).toMatchObject({ title: '河边跑', date, cancelled: false })
  // A withdrawn session keeps its card with the last date, marked as cancelled, instead of
  // vanishing from the message.
  await leader('DELETE', `/team/schedule/trainset/${id}`)
  expect(await news()).toMatchObject({ date, cancelled: true })
  // A former member no longer sees the session.
  await own('DELETE', '/team/501/member', { userIds: [runner] })
  // Null means that the message arrived with its session withheld. If the message hadn't come back
  // at all, `news` would give undefined and this would fail.
  expect(await news()).toBeNull()
})
