/*
 * Checks that the words for days in a conversation row follow the clock while the list stays
 * mounted. The clock is set by hand, so the real date has no influence.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { FriendEntry } from '@/lib/api/friends'
import ConversationRows from './ConversationRows.vue'

test('in a list that is open overnight, tomorrow’s run is today’s in the morning', async () => {
  vi.setSystemTime('2026-12-23T21:00+08:00')
  const [createdAt, inviteAt] = ['2026-12-23T20:00+08:00', '2026-12-24T19:30+08:00']
  const entry: FriendEntry = {
    person: { user: { id: 1, name: 'nanxing', nickname: '沈南星' } },
    unread: 0,
    lastMessage: { id: 9, mine: false, kind: 'RUN_INVITE', createdAt, inviteAt },
  }
  const list = mount(ConversationRows, { props: { entries: [entry], openId: null } })
  expect(list.text()).toMatch(/20:00.*明天 19:30/)
  vi.setSystemTime('2026-12-24T07:00+08:00')
  // Moving the clock triggers nothing by itself. The focus event makes the list look at the date
  // again, and `nextTick` lets Vue render the change.
  window.dispatchEvent(new Event('focus'))
  await nextTick()
  expect(list.text()).toMatch(/昨天.*今天 19:30/)
  vi.useRealTimers()
})
