// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { removeSaved, saveForRunner } from '@/lib/runner-storage'
import { RefusedError } from '@/lib/requests/envelope'
import type { Pages } from '@/lib/requests/read'
import { selectedChatId } from '../conversation/conversations'
import { normalizeConversation, type ConversationHead } from '../conversation/records'
import { LAST_CHAT_KEY } from './preload'
import { useInitialChat } from './useInitialChat'

test('if the conversation that was open last was deleted, the newest one opens as soon as the list is loaded', async () => {
  // The stored id is a number, so it is selected at once, and nothing waits for the list.
  saveForRunner(LAST_CHAT_KEY, 7)
  const entries = shallowRef<readonly ConversationHead[]>()
  const failure = ref<unknown>(null)
  const scope = effectScope()
  const { isFinding } = scope.run(() =>
    useInitialChat({ entries, error: ref(null) } as unknown as Pages<ConversationHead>, failure),
  )!
  expect([selectedChatId.value, isFinding.value]).toEqual([7, false])

  // `entries` is still undefined here, so no other conversation can take the place of 7: the
  // selection becomes null and the search starts again.
  failure.value = new RefusedError('conversation-not-found')
  // The watchers of the failure and of the list aren't synchronous, so their effects show only
  // after a tick.
  await nextTick()
  expect([selectedChatId.value, isFinding.value]).toEqual([null, true])

  entries.value = [normalizeConversation({ id: 3 } as never)]
  await nextTick()
  expect([selectedChatId.value, isFinding.value]).toEqual([3, false])
  scope.stop()
})

test('a new conversation that was begun before the list had loaded is still open after a reload', () => {
  // The selection is shared by the whole module and is still 3 after the test above. With an id
  // selected, `isFinding` would be false from the start.
  selectedChatId.value = null
  removeSaved(LAST_CHAT_KEY)
  const scope = effectScope()
  // Each call sets the composable up again, as a reload would, and reads what is stored by then.
  const open = () =>
    scope.run(() =>
      useInitialChat({ entries: ref(), error: ref(null) } as unknown as Pages<ConversationHead>, ref(null)),
    )!
  const { isFinding, settle } = open()
  expect(isFinding.value).toBe(true)
  // This stores null. The second call therefore finds null instead of nothing, which stands for a
  // new conversation, and doesn't wait for the list.
  settle()
  expect(open().isFinding.value).toBe(false)
  scope.stop()
})
