import { nextTick, watch, type Ref } from 'vue'
import type { useMessageLog } from './useMessageLog'

const SHOWN_MS = 4000

interface Options {
  area: Readonly<Ref<HTMLElement | null>>
  log: Pick<ReturnType<typeof useMessageLog>, 'data' | 'openAt'>
  /** Draws the message's row, because rows far from the screen may not be drawn yet. */
  draw: (messageId: string) => Promise<unknown> | undefined
  leadTo: (row: Element) => void
  led: (messageId: string) => void
}

/**
 * Scrolls to a message, wherever it is in the conversation, as soon as the conversation has loaded. What its row shows
 * above the message, such as the date, stays visible.
 */
export function useScrollToMessage(
  sought: Ref<string | undefined>,
  { area, log, draw, leadTo, led }: Options,
) {
  watch(
    [sought, log.data],
    async ([id, talk]) => {
      if (!id || !talk) return
      sought.value = undefined
      if (!(await log.openAt(id))) return
      await nextTick()
      await draw(id)
      const element = area.value?.querySelector(`[data-message-id="${CSS.escape(id)}"]`)
      if (!element) return
      leadTo(element.closest('[data-log-row]') ?? element)
      element.classList.add('ai-focus-flash')
      setTimeout(() => element.classList.remove('ai-focus-flash'), SHOWN_MS)
      led(id)
    },
    { immediate: true, flush: 'post' },
  )
}
