import { until } from '@vueuse/core'
import { ref, watch, type Ref } from 'vue'
import { businessCodeOf } from '@/lib/requests/envelope'
import type { Pages } from '@/lib/requests/read'
import { readSaved, saveForRunner } from '@/lib/runner-storage'
import { selectedChatId } from '../conversation/conversations'
import type { ConversationHead } from '../conversation/records'
import { LEFT_CHAT } from './ahead'

/** The page opens where the runner left it, else with the conversation that was spoken in last. */
export function useOpening(
  { entries, error }: Pages<ConversationHead>,
  /** Why the selected conversation can't be read */
  chatError: Readonly<Ref<unknown>>,
) {
  const left = readSaved(LEFT_CHAT)
  if (typeof left === 'number') selectedChatId.value ??= left
  // In time for whoever signs out: it is kept for who was here.
  watch(selectedChatId, (id) => saveForRunner(LEFT_CHAT, id), { flush: 'sync' })

  const isFinding = ref(selectedChatId.value === null && left !== null)
  const settle = () => {
    isFinding.value = false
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

  /** It was deleted on another device; perhaps that is known before the list is here. */
  watch(chatError, (failure) => {
    if (businessCodeOf(failure) !== 'conversation-not-found') return
    const gone = selectedChatId.value
    selectedChatId.value = entries.value?.find(({ id }) => id !== gone)?.id ?? null
    isFinding.value = entries.value === undefined
  })

  return {
    isFinding,
    /** The runner has chosen by themselves. */
    settle,
    /** Who is faster than the list goes on in the conversation that is about to open. */
    found: () => until(() => !isFinding.value || error.value !== null).toBe(true),
  }
}
