import { nextTick, watch, type Ref } from 'vue'
import type { useMessageLog } from './useMessageLog'

const SHOWN_MS = 4000

interface Options {
  area: Readonly<Ref<HTMLElement | null>>
  log: Pick<ReturnType<typeof useMessageLog>, 'data' | 'openAt'>
  /** Draws the message's row, because rows far from the screen may not be drawn yet. */
  draw: (messageId: string) => Promise<unknown> | undefined
  /** Stops following new messages. */
  stay: () => void
  /** Remembers what is on the screen as what the runner reads. */
  hold: () => unknown
  led: (messageId: string) => void
}

/** `scrollIntoView` would also scroll the page around the conversation. */
function scrollToRow(area: HTMLElement, row: Element) {
  const margin = Number.parseFloat(getComputedStyle(row).scrollMarginTop) || 0
  area.scrollTop += row.getBoundingClientRect().top - area.getBoundingClientRect().top - margin
}

/**
 * Scrolls to a message, wherever it is in the conversation, as soon as the conversation has loaded. What its row shows
 * above the message, such as the date, stays visible.
 */
export function useScrollToMessage(
  sought: Ref<string | undefined>,
  { area, log, draw, stay, hold, led }: Options,
) {
  watch(
    [sought, log.data],
    async ([id, talk]) => {
      if (!id || !talk) return
      sought.value = undefined
      if (!(await log.openAt(id))) return
      stay()
      await nextTick()
      await draw(id)
      const element = area.value?.querySelector(`[data-message-id="${CSS.escape(id)}"]`)
      if (!element) return
      const row = element.closest('[data-log-row]') ?? element
      // The rows above get their real height only when they come near the screen, so this is repeated.
      for (let tries = 0; tries < 3; tries += 1) {
        scrollToRow(area.value!, row)
        hold()
        await new Promise(requestAnimationFrame)
      }
      element.classList.add('ai-focus-flash')
      setTimeout(() => element.classList.remove('ai-focus-flash'), SHOWN_MS)
      led(id)
    },
    { immediate: true, flush: 'post' },
  )
}
