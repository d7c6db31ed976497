import { until } from '@vueuse/core'
import { ref, watch, type Ref } from 'vue'
import { businessCodeOf } from '@/lib/requests/envelope'
import type { Pages } from '@/lib/requests/read'
import { readSaved, saveForRunner } from '@/lib/runner-storage'
import { selectedChatId } from '../conversation/conversations'
import type { ConversationHead } from '../conversation/records'
import { LAST_CHAT_KEY } from './preload'

/**
 * Opens the page with the conversation that was open last, which may be a new one. If that isn't known, the first in
 * the list opens.
 */
export function useInitialChat(
  { entries, error }: Pages<ConversationHead>,
  /** Why the selected conversation can't be read */
  chatError: Readonly<Ref<unknown>>,
) {
  const left = readSaved(LAST_CHAT_KEY)
  if (typeof left === 'number') selectedChatId.value ??= left
  // Synchronous, so that the reset after a change of account isn't stored for the next runner
  watch(selectedChatId, (id) => saveForRunner(LAST_CHAT_KEY, id), { flush: 'sync' })

  const isFinding = ref(selectedChatId.value === null && left !== null)
  const settle = () => {
    isFinding.value = false
    // If a new conversation is begun before the list has loaded, the id stays null, so the watcher doesn't store it.
    saveForRunner(LAST_CHAT_KEY, selectedChatId.value)
  }
  watch(
    entries,
    (list) => {
      if (!list || !isFinding.value) return
      selectedChatId.value ??= list[0]?.id ?? null
      settle()
    },
    { immediate: true },
  )

  /** If the conversation was deleted elsewhere, another one opens as soon as the list is loaded. */
  watch(chatError, (failure) => {
    if (businessCodeOf(failure) !== 'conversation-not-found') return
    const gone = selectedChatId.value
    selectedChatId.value = entries.value?.find(({ id }) => id !== gone)?.id ?? null
    isFinding.value = entries.value === undefined
  })

  return {
    isFinding,
    /** Stops waiting for the list, for example because the runner has chosen a conversation */
    settle,
    /** Waits until it is known which conversation opens, or until the list has failed to load. */
    found: () => until(() => !isFinding.value || error.value !== null).toBe(true),
  }
}
