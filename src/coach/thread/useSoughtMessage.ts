import { watch, type Ref } from 'vue'
import type { ChatMessage } from '@/lib/api/chat'

const SHOWN_MS = 4000

interface Thread {
  area: Readonly<Ref<HTMLElement | null>>
  list: Readonly<Ref<{ drawTurnOf: (messageId: string) => Promise<void> } | null>>
  messages: Readonly<Ref<readonly ChatMessage[]>>
  /** The page no longer follows what is said. */
  stay: () => void
}

/** Leads to a message, with its question above it, as soon as the conversation is there. */
export function useSoughtMessage(sought: Ref<string | undefined>, { area, list, messages, stay }: Thread) {
  watch(
    [sought, messages, list],
    async () => {
      const id = sought.value
      if (!id || !list.value || !messages.value.some((message) => message.id === id)) return
      sought.value = undefined
      await list.value.drawTurnOf(id)
      const place = area.value?.querySelector(`[data-message-id="${CSS.escape(id)}"]`)
      if (!place) return
      stay()
      place.closest('article')?.scrollIntoView({ block: 'start' })
      place.classList.add('ai-focus-flash')
      setTimeout(() => place.classList.remove('ai-focus-flash'), SHOWN_MS)
    },
    { immediate: true, flush: 'post' },
  )
}
