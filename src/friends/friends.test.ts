import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { ref } from 'vue'
import { sampleId } from '../../service/people.ts'
import { callsOf } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import { signInPage, signOutPage } from '../../tests/support/client.ts'
import type { DirectConversationPage } from '@/lib/api/friends'
import { useConversation } from './chat/conversation'
import { chatOnScreen, useFriends } from './reading'

const { friend, runner } = sampleId
afterEach(signOutPage)

async function begin() {
  const service = await startService()
  await signInPage('runner')
  const other = callsOf(service, 'friend')
  const chat = `/direct-messages/${runner}`
  return {
    write: (body: string) => other('POST', chat, { kind: 'TEXT', body, clientRequestId: body }),
    /** Whether the friend is told that their last words were read */
    isRead: async () =>
      Boolean((await other<DirectConversationPage>('GET', chat)).data.messages.at(-1)!.readAt),
  }
}

test('a friend hears that their words were read once they have been on the screen', async () => {
  const { write, isRead } = await begin()
  const isAtEnd = ref(true)
  let chat!: ReturnType<typeof useConversation>
  mount({
    setup() {
      chat = useConversation(
        () => friend,
        () => isAtEnd.value,
      )
      return () => null
    },
  })
  await expect.poll(() => chat.data.value).toBeDefined()
  isAtEnd.value = false
  await write('明早六点')
  for (let looks = 0; looks < 3; looks += 1) await chat.refetch()
  expect(chat.messages.value.at(-1)!.body).toBe('明早六点')
  expect(await isRead()).toBe(false)
  isAtEnd.value = true
  await expect.poll(isRead).toBe(true)
})

test('nothing counts as unread in the chat that is open', async () => {
  const { write } = await begin()
  let friends!: ReturnType<typeof useFriends>
  mount({ setup: () => ((friends = useFriends()), () => null) })
  await write('到桥头了')
  await friends.refetch()
  const unread = () => friends.overview.value!.friends.find(({ person }) => person.user.id === friend)!.unread
  const before = friends.overview.value!.unreadTotal
  const inChat = unread()
  expect(inChat).toBeGreaterThan(0)
  chatOnScreen.value = friend
  expect([unread(), friends.overview.value!.unreadTotal]).toEqual([0, before - inChat])
})
