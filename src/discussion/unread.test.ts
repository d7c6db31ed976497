import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { clientFor } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import { signPageInAs, signPageOut } from '../../tests/support/client.ts'
import { discussionApi } from '@/lib/api/team-discussion'
import { openDiscussion } from './open'
import { cachedDiscussion, loadDiscussion } from './reading'
import { useDiscussion, type Discussion } from './useDiscussion'

const TEAM = 501
afterEach(signPageOut)

test('messages that arrive while the runner reads further up stay unread until the runner is back at the end', async () => {
  const service = await startService()
  await signPageInAs('runner')
  const captain = clientFor(service, 'captain')
  await captain('POST', '/sample/talk', { answers: false })
  // Nothing is new, so the discussion opens at its end.
  await discussionApi.markDiscussionRead(TEAM, (await loadDiscussion(TEAM)).data.reachedId)
  const frame = shallowRef({ isFollowing: true, followNewest() {} })
  let talk: Discussion
  mount({ setup: () => ((talk = useDiscussion(TEAM, frame)), () => null) })
  const say = (body: string) => captain('POST', `/team/${TEAM}/discussion/messages`, { body })
  const unread = async () => (await discussionApi.getDiscussionMessages(TEAM, { limit: 1 })).data.unreadCount
  const lastWords = () => cachedDiscussion(TEAM)?.messages.at(-1)?.body
  await expect.poll(() => cachedDiscussion(TEAM)).toBeDefined()
  await say('几点集合')
  await talk!.log.refetch()
  await expect.poll(unread).toBe(0)

  frame.value = { ...frame.value, isFollowing: false }
  await say('谁带水')
  await talk!.log.refetch()
  await say('我带')
  // By then, the first one would have been on the screen long enough.
  await expect.poll(lastWords).toBe('我带')
  expect(await unread()).toBe(2)
  frame.value = { ...frame.value, isFollowing: true }
  await expect.poll(unread).toBe(0)
})

test('a runner who opens the discussion at a certain message is taken to it, even if other messages are unread', async () => {
  const captain = clientFor(await startService(), 'captain')
  await signPageInAs('runner')
  await captain('POST', '/sample/talk', { answers: false })
  const say = async (body: string) =>
    (await captain<{ id: number }>('POST', `/team/${TEAM}/discussion/messages`, { body })).data.id
  await say('几点集合')
  const meant = await say('@林越 带水')
  await say('好')
  openDiscussion(TEAM, meant)
  const frame = shallowRef({ isFollowing: true, followNewest() {} })
  let talk: Discussion
  const setup = () => ((talk = useDiscussion(TEAM, frame)), () => null)
  mount({ setup })
  await expect.poll(() => talk.unread.firstNewId.value).toBeTruthy()
  // The discussion may be loaded again before it has scrolled to the message.
  await talk!.log.refetch()
  expect(talk!.unread.sought.value).toBe(String(meant))
  talk!.unread.led()
  openDiscussion(TEAM, meant + 1)
  await expect.poll(() => talk.unread.sought.value).toBe(String(meant + 1))
})
