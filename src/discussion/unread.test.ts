import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { callsOf } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import { signInPage, signOutPage } from '../../tests/support/client.ts'
import { discussionApi } from '@/lib/api/team-discussion'
import { heldTalk, loadTalk } from './reading'
import { useDiscussion } from './useDiscussion'

const TEAM = 501
afterEach(signOutPage)

test('what comes while one reads further up is unread until one is back at the end', async () => {
  const service = await startService()
  await signInPage('runner')
  const captain = callsOf(service, 'captain')
  await captain('POST', '/sample/talk', { answers: false })
  // Nothing is new, so that it opens at its end.
  await discussionApi.markDiscussionRead(TEAM, (await loadTalk(TEAM)).data.reachedId)
  const frame = shallowRef({ isFollowing: true, followNewest() {} })
  mount({ setup: () => (useDiscussion(TEAM, frame), () => null) }, { global: { plugins: [createPinia()] } })
  const unread = async () => (await discussionApi.getDiscussionMessages(TEAM, { limit: 1 })).data.unreadCount
  const lastWords = () => heldTalk(TEAM)?.messages.at(-1)?.body
  await expect.poll(() => heldTalk(TEAM)).toBeDefined()
  await captain('POST', `/team/${TEAM}/discussion/messages`, { body: '几点集合' })
  await expect.poll(lastWords).toBe('几点集合')
  await expect.poll(unread).toBe(0)

  frame.value = { ...frame.value, isFollowing: false }
  await captain('POST', `/team/${TEAM}/discussion/messages`, { body: '谁带水' })
  await expect.poll(lastWords).toBe('谁带水')
  expect(await unread()).toBe(1)
  frame.value = { ...frame.value, isFollowing: true }
  await expect.poll(unread).toBe(0)
})
