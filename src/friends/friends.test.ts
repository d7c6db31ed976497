/*
 * Tests chats and friendships against a started sample service. The page is signed in as the
 * runner, while a second client acts as the friend or the admin, so one test can drive both sides.
 * Composables run in the setup of components that render nothing, and `expect.poll` waits for what
 * arrives in its own time. The page is signed out after each test, so the next one signs in
 * afresh.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { ref, watch } from 'vue'
import { sampleId } from '../../service/people.ts'
import { clientFor } from '../../tests/support/people.ts'
import { watchRequests } from '../../tests/support/requests.ts'
import { startService } from '../../tests/support/service.ts'
import { signPageInAs, signPageOut } from '../../tests/support/client.ts'
import { friendsApi, type DirectConversationPage, type FriendPerson } from '@/lib/api/friends'
import type { DirectMessage } from '@/lib/api/talk'
import { dataOf } from '@/lib/requests/envelope'
import { useLoadedChat } from './chat/loaded-chat'
import { delivery } from './chat/delivery'
import FriendsHome from './home/FriendsHome.vue'
import { chatOnScreen, useFriends } from './reading'
import { useFriendship } from './useFriendship'

const { friend, runner } = sampleId
afterEach(signPageOut)

/**
 * Starts the service first, because signing in and the friend's client both depend on it. `write`
 * uses the body as the request id too, so the messages within a test need different bodies to have
 * different ids.
 */
async function begin() {
  const service = await startService()
  await signPageInAs('runner')
  const other = clientFor(service, 'friend')
  const chat = `/direct-messages/${runner}`
  return {
    other,
    write: (body: string) =>
      other<DirectMessage>('POST', chat, { kind: 'TEXT', body, clientRequestId: body }),
    /** Whether the friend is told that their last message was read */
    isRead: async () =>
      Boolean((await other<DirectConversationPage>('GET', chat)).data.messages.at(-1)!.readAt),
  }
}

/**
 * `isAtEnd` tells the chat whether its end is on screen; a test that passes its own ref can leave
 * the end and come back. `setup` runs during `mount`, so `chat` is assigned before it is returned.
 */
function openChat(isAtEnd = ref(true)) {
  let chat!: ReturnType<typeof useLoadedChat>
  mount({
    setup() {
      chat = useLoadedChat(
        () => friend,
        () => isAtEnd.value,
      )
      return () => null
    },
  })
  return chat
}

test('a friend’s message counts as read once it has been on the runner’s screen', async () => {
  const { write, isRead } = await begin()
  const isAtEnd = ref(true)
  const chat = openChat(isAtEnd)
  await expect.poll(() => chat.data.value).toBeDefined()
  // The end is left before the message is written, so the chat loads it without the runner seeing
  // it.
  isAtEnd.value = false
  await write('明早六点')
  // Loading three times gives a receipt that is sent too early the chance to show up before
  // `isRead` is checked.
  for (let looks = 0; looks < 3; looks += 1) await chat.refetch()
  expect(chat.messages.value.at(-1)!.body).toBe('明早六点')
  expect(await isRead()).toBe(false)
  isAtEnd.value = true
  await expect.poll(isRead).toBe(true)
})

test('an older message that gets a reaction before it is loaded appears in the right order, with the reaction', async () => {
  const { write, other } = await begin()
  // Sixty later messages push the first one out of what the chat loads at first, so it has to come
  // through `older.load()`.
  const laps = Array.from({ length: 60 }, (_, lap) => `第 ${lap} 圈`)
  const { data: old } = await write('出发')
  for (const lap of laps) await write(lap)
  const chat = openChat()
  await expect.poll(() => chat.data.value).toBeDefined()
  const firstId = chat.messages.value[0]!.id
  // Keeps the older page from before the reaction. The chat hears of the reaction in the refetch,
  // and is then given this outdated page when it loads older messages. The reaction must survive
  // that.
  const asItWas = await friendsApi.messages(friend, firstId)
  await other('PUT', `/direct-messages/messages/${old.id}/reaction`, { emoji: '👍' })
  await chat.refetch()
  // The refetch alone must not put the old message at the top, where it would stand next to
  // messages that it doesn't adjoin.
  expect(chat.messages.value[0]!.id).toBe(firstId)
  watchRequests((line) => (line.includes(String(firstId)) ? Response.json(asItWas) : undefined))
  await chat.older.load()
  // Takes the last 61 messages, the old one and the 60 laps, so whatever the sample chat held
  // before them doesn't matter.
  const [first, ...later] = chat.messages.value.slice(-1 - laps.length)
  expect(first).toMatchObject({ id: old.id, reactions: [{ emoji: '👍' }] })
  expect(later.map(({ body }) => body)).toEqual(laps)
})

test('a message that the runner sends before the chat has loaded stays visible afterwards', async () => {
  const { write, other } = await begin()
  await write('到桥头了')
  // The service answers late, with the messages that it had when it was asked.
  await other('POST', '/sample/delay', { path: `/direct-messages/${friend}`, method: 'GET', ms: 500 })
  const chat = openChat()
  const { data: said } = await friendsApi.send(friend, {
    kind: 'TEXT',
    body: '马上来',
    clientRequestId: 'own',
  })
  // Reports the sent message while the first load is still under way; the delayed answer won't
  // contain it.
  delivery.onArrived(friend, said)
  const shown: (string | null | undefined)[][] = []
  // A synchronous watcher records every change of the list, so even a brief state without 马上来 is
  // caught. Polling could miss it.
  watch(chat.messages, (messages) => shown.push(messages.slice(-2).map(({ body }) => body)), {
    immediate: true,
    flush: 'sync',
  })
  await expect.poll(() => shown.at(-1)).toEqual(['到桥头了', '马上来'])
  expect(shown.filter((words) => !words.includes('马上来'))).toEqual([])
})

test('an open chat is empty while the friend blocks the runner, and complete again afterwards', async () => {
  const { write, other } = await begin()
  await write('到桥头了')
  const chat = openChat()
  // Undefined once the chat has no messages, which is what the poll waits for during the block.
  const last = () => chat.messages.value.at(-1)?.body
  await expect.poll(last).toBe('到桥头了')
  await other('POST', `/users/${runner}/block`)
  void chat.refetch()
  await expect.poll(last).toBeUndefined()
  await other('DELETE', `/users/${runner}/block`)
  void chat.refetch()
  await expect.poll(last).toBe('到桥头了')
})

test('messages in the open chat don’t count as unread', async () => {
  const { write } = await begin()
  let friends!: ReturnType<typeof useFriends>
  // The comma expression keeps the composable's result and returns a render function that shows
  // nothing.
  mount({ setup: () => ((friends = useFriends()), () => null) })
  await write('到桥头了')
  await friends.refetch()
  const unread = () => friends.overview.value!.friends.find(({ person }) => person.user.id === friend)!.unread
  // Both counts are taken before the chat is on screen, because the total must fall by exactly
  // this friend's share: of 5 unread with 2 from the friend, 3 remain.
  const before = friends.overview.value!.unreadTotal
  const inChat = unread()
  expect(inChat).toBeGreaterThan(0)
  chatOnScreen.value = friend
  expect([unread(), friends.overview.value!.unreadTotal]).toEqual([0, before - inChat])
})

test('a friend request that was accepted meanwhile can’t be withdrawn, so the two stay friends', async () => {
  const admin = clientFor(await startService(), 'admin')
  await signPageInAs('runner')
  const userId = sampleId.admin
  let friendship!: ReturnType<typeof useFriendship>
  mount({
    setup() {
      friendship = useFriendship()
      return () => null
    },
  })
  // Asks the service afresh each time, so the result doesn't depend on what the page has cached.
  // Null means neither a friend nor an outgoing request.
  const relation = async () => {
    const { friends, outgoing } = await dataOf(friendsApi.overview())
    const isIn = (people: readonly FriendPerson[]) => people.some(({ user }) => user.id === userId)
    return isIn(friends.map(({ person }) => person)) ? 'FRIEND' : isIn(outgoing) ? 'OUTGOING' : null
  }

  await friendsApi.request(userId)
  // Read while the first request is pending and used again after the second was accepted, so the
  // last `withdraw` works from outdated data, as a list that is still on screen would.
  const person = (await dataOf(friendsApi.overview())).outgoing.find(({ user }) => user.id === userId)!
  await friendship.withdraw(person)
  expect(await relation()).toBeNull()

  await friendsApi.request(userId)
  await admin('POST', `/friends/${runner}/accept`)
  await friendship.withdraw(person)
  expect(await relation()).toBe('FRIEND')
})

test('runs with friends stand above the list of friends, or below it if they load later, until the runner returns', async () => {
  await begin()
  let answer = () => {}
  // Holds back the runs until `answer()` is called, while other requests pass. `ask` is the
  // `fetch` from before `watchRequests`, so the held request doesn't come back to this handler.
  const isFree = new Promise<void>((resolve) => (answer = resolve))
  const ask = globalThis.fetch
  watchRequests((line, request) =>
    line === 'GET /friends/run-together'
      ? isFree.then(() => ask('/api/friends/run-together', request))
      : undefined,
  )
  const open = () => mount(FriendsHome, { props: { openId: null } })
  const home = open()
  await expect.poll(() => home.text()).toContain('发消息')
  // The list is already visible without the runs, so their place is settled, and they must now
  // appear below it.
  answer()
  await expect.poll(() => home.text()).toMatch(/发消息.*最近一起跑过/s)
  // Mounting again stands for the runner's return: the runs are loaded by then and can take the
  // upper place.
  const again = open()
  await expect.poll(() => again.text()).toMatch(/最近一起跑过.*发消息/s)
})
