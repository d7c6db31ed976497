/*
 * Tests thoughts from posting to removal, mostly over the HTTP API, as several sample people with
 * different teams and friends. `begin` gives each test its own service, with `as` to act as a
 * person and `post` to send a thought on a fixed passage. Where the API offers no short way, the
 * tests reach into the `world` of the same service, for example to make someone leave a team.
 * Several expectations depend on the sample data, such as who is in team 501 and which books
 * exist.
 */
import { expect, test } from 'vitest'
import type { DiscussionPage } from '../../../src/lib/api/team-discussion.ts'
import type {
  ArenaTopic,
  BookThoughts,
  LibraryThought,
  ThoughtFeedPage,
} from '../../../src/lib/api/thoughts.ts'
import { startOwnService } from '../../../tests/support/own-service.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { inboxOf } from '../../notices.ts'
import { sampleId, type SampleName } from '../../people.ts'
import { leaveTeam, teams } from '../../teams/teams.ts'
import { passageIn } from '../explain.ts'
import { thoughtsFor, publicThoughts } from './thoughts.ts'

const RIVER = 501
/**
 * Valid except that it has no audience, so a test must add a team, a friend or `isPublic`. The
 * quote has to occur in chapter 0, or posting fails with 'quote-not-in-analysis'.
 */
const passage = {
  source: 'LIBRARY',
  anchor: 'PASSAGE',
  title: '三十二公里以后',
  chapter: 0,
  quote: '包括一个扮成恐龙的',
  body: '我就是那只恐龙',
  teamIds: [] as number[],
  friendIds: [] as number[],
}

async function begin() {
  const service = await startOwnService()
  const as = (name: SampleName) => clientFor(service, name)
  // Fields in `more` replace those of `passage`, so a test names only what differs.
  const post = async (from: SampleName, more: object) =>
    as(from)<LibraryThought>('POST', '/library/thoughts', { ...passage, ...more })
  return { ...service, as, post }
}

test('besides its author, only recipients see a thought, and only as long as they are in the team or friends with the author', async () => {
  const { world, as, post } = await begin()
  // One team and one friend at once, so that each way of losing access can be tested on the same
  // thought.
  const { data: thought } = await post('runner', { teamIds: [RIVER], friendIds: [sampleId.friend] })
  const one = `/library/thoughts/${thought.id}`
  const readers: SampleName[] = ['runner', 'captain', 'member', 'friend', 'stranger', 'veteran']
  // Asks as everybody at once and keeps the names that got code 200. The names stay in the order
  // of `readers`, which the expected lists must follow.
  const whoSees = async () => {
    const answers = await Promise.all(readers.map((name) => as(name)('GET', one)))
    return readers.filter((_, place) => answers[place]!.code === 200)
  }
  expect(await whoSees()).toEqual(['runner', 'captain', 'member', 'friend'])
  // The refusal says 'thought-not-found', so it doesn't tell an outsider that the thought exists.
  expect(await as('stranger')('POST', `${one}/comments`, { body: '你好' })).toMatchObject({
    msg: 'thought-not-found',
  })

  const river = teams(world).find(({ id }) => id === RIVER)!
  // The member must comment before leaving: this is the comment answered below, and after leaving
  // it couldn't be written. It is the first in the list because the stranger's was refused.
  await as('member')('POST', `${one}/comments`, { body: '我是香蕉' })
  leaveTeam(world, river, sampleId.member)
  await as('runner')('DELETE', `/friends/${sampleId.friend}`)
  expect(await whoSees()).toEqual(['runner', 'captain'])
  // Former members are no longer notified of replies to their comments, either.
  const { data } = await as('runner')<LibraryThought>('GET', one)
  // An answer to the former member's comment, which would be the occasion for a notice. The inbox
  // is searched as text, so it doesn't matter in which field the words would appear.
  await as('captain')('POST', `${one}/comments`, { body: '周日见', replyToId: data.comments[0]!.id })
  expect(JSON.stringify(inboxOf(world, sampleId.member).notices)).not.toContain('周日见')
  // An author who has left the team can still delete the thought.
  leaveTeam(world, river, sampleId.runner)
  expect(await as('captain')('POST', `${one}/remove`)).toMatchObject({ msg: 'thought-not-found' })
  expect(await as('runner')('POST', `${one}/remove`)).toMatchObject({ code: 200 })
  // The author is among the readers asked, so an empty list shows that the thought is gone for the
  // author too.
  expect(await whoSees()).toEqual([])
})

test('thoughts on an uploaded book stay among the teams that may read it', async () => {
  const { as, post } = await begin()
  const [owner, mate] = [as('captain'), as('runner')]
  const quote = '手套比帽子要紧'
  // `quote` replaces the one in `passage`, which comes from another book. The title in `passage`
  // is still sent, but isn't read for an upload.
  const onPage = { source: 'UPLOAD', uploadId: 2, part: 'original', chapter: 1, quote }
  expect(await post('stranger', { ...onPage, teamIds: [503] })).toMatchObject({ code: 400 })
  // Each of these adds one audience that can't read the upload. The runner must be in team 502 and
  // a friend of `friend`, because membership and friendship are checked earlier and would give
  // other errors.
  for (const further of [{ isPublic: true }, { teamIds: [502] }, { friendIds: [sampleId.friend] }])
    expect(await post('runner', { ...onPage, ...further })).toMatchObject({ msg: 'upload-share-teams-only' })

  const { data: thought } = await post('runner', { ...onPage, teamIds: [RIVER] })
  // The target joins the upload's id 2 and chapter 1; the original text adds no name of a part.
  expect(thought).toMatchObject({ source: 'UPLOAD', uploadId: 2, target: 'upload:2:1', quote })
  const said = async () =>
    (await mate<BookThoughts>('GET', '/library/thoughts/book?uploadId=2')).data.thoughts!.map(({ id }) => id)
  expect(await said()).toEqual([thought.id])
  // Access follows the teams that the upload has now, not those it had when the thought was
  // posted, so the thought disappears for the teammate without being changed itself.
  await owner('PUT', '/library/uploads/2/teams', { teamIds: [] })
  expect(await said()).toEqual([])
  expect(await mate('GET', `/library/thoughts/${thought.id}`)).toMatchObject({ msg: 'thought-not-found' })
})

test('a thought sent to a team appears in its discussion, and is shown there as deleted once the author removes it', async () => {
  const { as, post } = await begin()
  const { data: thought } = await post('runner', { teamIds: [RIVER] })
  // Takes the last message that carries a thought, read as another member of the team, since the
  // author could see the thought in any case.
  const lastCard = async () => {
    const { data } = await as('captain')<DiscussionPage>('GET', `/team/${RIVER}/discussion/messages`)
    return data.items.filter(({ kind }) => kind === 'THOUGHT').at(-1)!.thought
  }
  expect(await lastCard()).toMatchObject({ thoughtId: thought.id, canOpen: true, body: passage.body })
  await as('runner')('POST', `/library/thoughts/${thought.id}/remove`)
  // `toEqual` and not `toMatchObject`, so that the test fails if the card still carries the body
  // or the title.
  expect(await lastCard()).toEqual({ thoughtId: thought.id, available: false, canOpen: false })
})

// Each row changes the valid passage in one respect, or adds an audience so that a later check is
// reached. The 21 team ids also include teams the runner isn't in, which shows that the number is
// checked before membership. 1001 characters are one over the limit.
test.each([
  [{}, 'thought-audience-required'],
  [{ teamIds: [503] }, 'not-team-member'],
  [{ friendIds: [sampleId.stranger] }, 'friend-required'],
  [{ teamIds: Array.from({ length: 21 }, (_, place) => place + 1) }, 'too-many-audiences'],
  [{ isPublic: true, quote: '书里没有这句' }, 'quote-not-in-analysis'],
  [{ isPublic: true, anchor: 'EXPLAIN' }, 'explanation-not-found'],
  [{ isPublic: true, body: '长'.repeat(1001) }, 'message-too-long'],
])('a thought sent with $0 is refused: $1', async (more, refusal) => {
  const { post } = await begin()
  // `data` must be null, so a refusal doesn't return a half-built thought.
  expect(await post('runner', more)).toMatchObject({ msg: refusal, data: null })
})

test('a shared explanation by the coach can be forwarded by those who see it, and by nobody else', async () => {
  const { as, post } = await begin()
  const explanation = { anchor: 'EXPLAIN', chapter: 0, quote: passage.quote }
  // Makes the explanation that the captain then shares; without it the captain's own post would be
  // refused. The runner never asks for one and so has to get it from the shared thought.
  await as('captain')('POST', '/reading/explain', { book: passage.title, chapter: 0, quote: passage.quote })
  const { data: shared } = await post('captain', { ...explanation, teamIds: [RIVER] })
  const { data: forwarded } = await post('runner', { ...explanation, friendIds: [sampleId.friend] })
  expect(forwarded.explanation).toBe(shared.explanation)
  // The stranger has neither an explanation of their own nor a thought that contains one. Being
  // public doesn't help, since the text must be found before the thought is stored.
  expect(await post('stranger', { ...explanation, isPublic: true })).toMatchObject({
    msg: 'explanation-not-found',
  })
})

test('only public thoughts can be read without an account', async () => {
  const { url, as, post } = await begin()
  const { data: own } = await post('runner', { teamIds: [RIVER] })
  // The spaces around the badge are there to be trimmed, as the expected value below shows.
  const { data: open } = await post('runner', { isPublic: true, paceBadge: ' 半马 1:30 ' })
  // Uses plain `fetch` and not `as`, so the request isn't sent as any of the sample people.
  const read = async (id: number) => (await fetch(`${url}/api/library/thoughts/public/${id}`)).json()
  expect(await read(own.id)).toMatchObject({ msg: 'thought-not-found', data: null })
  expect(await read(open.id)).toMatchObject({
    data: { paceBadge: '半马 1:30', chapterTitle: '前十公里要慢' },
  })
  const { data } = await as('stranger')<BookThoughts>('GET', `/library/thoughts/book?title=${passage.title}`)
  expect(data.thoughts!.map(({ id }) => id)).toContain(open.id)
  // Sent in two ways, the thought names both in `via`, the team before the public. `audiences`
  // lists them the other way round.
  const { data: both } = await post('runner', { isPublic: true, teamIds: [RIVER] })
  expect(await as('captain')('GET', `/library/thoughts/${both.id}`)).toMatchObject({
    data: { via: '江湾跑团、全站公开' },
  })
})

test('the feed of thoughts can be read to its end, and a runner who changes sides in a debate counts only on the new side', async () => {
  const { as, post } = await begin()
  const ids: number[] = []
  // Null asks for the first page; after that, each page gives the id from which the next one
  // continues. The loop ends when there is none.
  let before: number | null = null
  do {
    const from: string = before ? `&before=${before}` : ''
    const { data } = await as('runner')<ThoughtFeedPage>('GET', `/library/thoughts?scope=public${from}`)
    ids.push(...data.items.map(({ id }) => id))
    before = data.nextBefore
  } while (before)
  // Compares the ids with themselves, without duplicates and in falling order, so a thought that
  // appears on two pages or out of order fails the test. The comparator is needed because `sort`
  // would otherwise compare numbers as text.
  expect(ids).toEqual([...new Set(ids)].sort((one, other) => other - one))
  // Guards against a feed that ends too early, and needs more than 60 public thoughts in the
  // sample data.
  expect(ids.length).toBeGreaterThan(60)

  const countsOf = async () => {
    const { data } = await as('runner')<ArenaTopic[]>('GET', '/library/thoughts/arena')
    return data.find(({ topicKey }) => topicKey === 'wall')!
  }
  // The counts are taken before posting, so the test doesn't fix the numbers in the sample data.
  const { stanceACount, stanceBCount, totalCount } = await countsOf()
  const side = { anchor: 'TOPIC', topicKey: 'wall', isPublic: true }
  await post('runner', { ...side, stance: 'A' })
  // After A and then B, A is back at its first count, while B and the total are each up by 1, not
  // 2. This holds only if the runner had no public stance on this topic before.
  const { data: changed } = await post('runner', { ...side, stance: 'B' })
  expect(changed.stanceLabel).toMatch(/^支持观点 B：身体存的糖/)
  expect(await countsOf()).toMatchObject({
    stanceACount,
    stanceBCount: stanceBCount + 1,
    totalCount: totalCount + 1,
  })
})

test('every passage quoted in the sample thoughts occurs in the book', async () => {
  const { world } = await begin()
  // A Set, because the same thought can be public and also be listed for one of the two people.
  const all = new Set([
    ...publicThoughts(world),
    ...thoughtsFor(world, sampleId.runner),
    ...thoughtsFor(world, sampleId.baiye),
  ])
  // A quote implies a book, but the chapter may be null for the overview. Listing the lost quotes,
  // not counting them, makes a failure show which text to look for.
  const lost = [...all].filter(({ book, chapter, quote }) => quote && !passageIn(book!, chapter, quote))
  expect(lost.map(({ quote }) => quote)).toEqual([])
})
