/*
 * Tests the cached discussion against a running service: that loading closes gaps, that changes
 * reach older messages, and that the first unread message can be found after a long absence. A
 * second client, the captain, writes past the runner's cache, so the runner learns of it only
 * through the next load. Each test starts its own service and signs the runner in; the sign-out
 * runs after each.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { clientFor } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import { signPageInAs, signPageOut } from '../../tests/support/client.ts'
import { discussionApi, discussionKey, type DiscussionMessage } from '@/lib/api/team-discussion'
import { cacheAnswer } from '@/lib/requests/read'
import { cachedDiscussion, cacheMessage, loadDiscussion, loadDiscussionAt } from './reading'
import { useDiscussion, type Discussion } from './useDiscussion'

const TEAM = 501
afterEach(signPageOut)

/** Loads the discussion and caches it, as the view does. */
async function loadAndCache() {
  // The page is also returned, because the tests read its reachedId and unread count.
  const { data } = await loadDiscussion(TEAM)
  await cacheAnswer(data, ...discussionKey(TEAM))
  return data
}
const bodies = () => cachedDiscussion(TEAM)!.messages.map(({ body }) => body)
const path = `/team/${TEAM}/discussion/messages`

test('a message that somebody else sent just before the runner’s own still appears, once and in order', async () => {
  const service = await startService()
  await signPageInAs('runner')
  const captain = clientFor(service, 'captain')
  await captain('POST', '/sample/talk', { answers: false })
  await loadAndCache()

  // Posted after the load and through the captain's client, so the runner's cache doesn't have it
  // yet.
  const { data: asked } = await captain<DiscussionMessage>('POST', path, { body: '谁带水' })
  const own = await discussionApi.createDiscussionMessage(TEAM, { body: '我带', clientRequestId: 'a' })
  await cacheMessage(own.data)
  // Looks at the last message only: the captain's question before it is still unknown to the
  // cache.
  expect(bodies().slice(-1)).toEqual(['我带'])
  await loadAndCache()
  // The next load brings the question and must put it before the answer that was cached earlier.
  expect(bodies().slice(-2)).toEqual(['谁带水', '我带'])

  // An older message that changes keeps its position.
  await captain('PATCH', `${path}/${asked.id}`, { body: '谁带水和盐丸' })
  await captain('DELETE', `${path}/${asked.id}`)
  await loadAndCache()
  // A deleted message stays in the list as an entry with deletedAt, still second from the end.
  expect(cachedDiscussion(TEAM)!.messages.at(-2)).toMatchObject({
    id: asked.id,
    deletedAt: expect.any(String),
  })
  // A set drops repeated ids, so equal sizes prove that no message is there twice.
  expect(new Set(cachedDiscussion(TEAM)!.messages.map(({ id }) => id)).size).toBe(
    cachedDiscussion(TEAM)!.messages.length,
  )
})

test('a removed reaction disappears from an older message, even if it was added before the message was loaded', async () => {
  const service = await startService()
  await signPageInAs('runner')
  const captain = clientFor(service, 'captain')
  await captain('POST', '/sample/talk', { answers: false })
  let talk!: Discussion
  // Stands in for the view's frame; following the newest message does nothing here.
  const frame = shallowRef({ isFollowing: true, followNewest() {} })
  const setup = () => ((talk = useDiscussion(TEAM, frame)), () => null)
  mount({ setup })
  // Waits for the first page, since the next step needs the id of its oldest message.
  await expect.poll(() => talk.log.hasOlder.value).toBe(true)
  // Asked of the API directly and not through the log, so the message is known to the test but not
  // yet loaded in the discussion.
  const { items } = (
    await discussionApi.getDiscussionMessages(TEAM, { beforeId: talk.log.messages.value[0]!.id })
  ).data
  const { id } = items.at(-1)!
  // Undefined as long as the discussion has no row for the message.
  const shown = () =>
    talk.rows.value.find(({ item }) => item.type === 'message' && item.message.id === id)?.item
  // Sending the same emoji twice adds the reaction and then takes it away. The refetch lets the
  // log learn of the change each time.
  const like = async () => {
    await captain('PUT', `${path}/${id}/reaction`, { emoji: '🦆' })
    await talk.log.refetch()
  }
  await like()
  // The older page is loaded only after the reaction was added, which is the case that the test's
  // name describes.
  await talk.log.older.load()
  expect(JSON.stringify(shown())).toContain('🦆')
  await like()
  expect(JSON.stringify(shown())).not.toContain('🦆')
})

test('after 170 missed messages, the first unread one is known and can be loaded directly', async () => {
  const service = await startService()
  await signPageInAs('runner')
  const captain = clientFor(service, 'captain')
  await captain('POST', '/sample/talk', { answers: false })
  // Marks everything so far as read, so that exactly the messages posted below count as missed.
  await discussionApi.markDiscussionRead(TEAM, (await loadAndCache()).reachedId)
  const { data: first } = await captain<DiscussionMessage>('POST', path, { body: '第 0 条' })
  // Starts at 1 because number 0 is already posted. Each post is awaited, which keeps the numbers
  // in order.
  for (let count = 1; count < 170; count += 1) await captain('POST', path, { body: `第 ${count} 条` })
  await loadAndCache()
  expect(bodies().slice(-170)).toEqual(Array.from({ length: 170 }, (_, count) => `第 ${count} 条`))
  await signPageOut()
  await signPageInAs('runner')

  const talk = await loadAndCache()
  expect(talk).toMatchObject({ unreadCount: 170, firstUnreadId: first.id, hasOlder: true })
  // A page around the first unread message has neighbours on both sides that aren't loaded, hence
  // both flags.
  const { data } = await loadDiscussionAt(TEAM, { around: String(first.id) })
  expect(data).toMatchObject({ hasOlder: true, hasNewer: true })
  const ids = data.messages.map(({ id }) => id)
  expect(ids).toContain(first.id)
  // Equal to its own sorted set, the list has neither repeated nor misplaced ids. The comparison
  // function is needed because the default sort compares numbers as text and would put 10 before
  // 9.
  expect(ids).toEqual([...new Set(ids)].sort((one, other) => one - other))

  // Reacting to an older message doesn't add it to the newest ones in the cache: those in between are missing.
  const { data: liked } = await discussionApi.reactDiscussionMessage(TEAM, first.id, '👍')
  await cacheMessage(liked)
  // The oldest cached message is still the same, so the liked one wasn't put in front of it.
  expect(cachedDiscussion(TEAM)!.messages[0]!.id).toBe(talk.messages[0]!.id)
  // The new copy is kept by id in changed instead, where it can be found although the message
  // isn't in the list.
  expect(cachedDiscussion(TEAM)!.changed!.get(first.id)!.reactions).toHaveLength(1)
})
