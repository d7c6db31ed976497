import { nextTick, watch, type Ref } from 'vue'
import type { useLog } from './useLog'

const SHOWN_MS = 4000

interface Place {
  area: Readonly<Ref<HTMLElement | null>>
  log: Pick<ReturnType<typeof useLog>, 'data' | 'openAt'>
  /** Rows far from the screen aren't drawn. */
  draw: (messageId: string) => Promise<unknown> | undefined
  /** The page no longer follows what is said. */
  stay: () => void
  /** What stands there now is what is read. */
  hold: () => unknown
  led: (messageId: string) => void
}

/** Only here: the page around it stays where it is. */
function lead(area: HTMLElement, row: Element) {
  const margin = Number.parseFloat(getComputedStyle(row).scrollMarginTop) || 0
  area.scrollTop += row.getBoundingClientRect().top - area.getBoundingClientRect().top - margin
}

/** Leads to a message, with what it stands under, as soon as the conversation is there, wherever the message is in it. */
export function useSoughtMessage(
  sought: Ref<string | undefined>,
  { area, log, draw, stay, hold, led }: Place,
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
      const place = area.value?.querySelector(`[data-message-id="${CSS.escape(id)}"]`)
      if (!place) return
      const row = place.closest('[data-log-row]') ?? place
      // What stands above takes its real height only when it comes near.
      for (let tries = 0; tries < 3; tries += 1) {
        lead(area.value!, row)
        hold()
        await new Promise(requestAnimationFrame)
      }
      place.classList.add('ai-focus-flash')
      setTimeout(() => place.classList.remove('ai-focus-flash'), SHOWN_MS)
      led(id)
    },
    { immediate: true, flush: 'post' },
  )
}
