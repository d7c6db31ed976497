import { useIntersectionObserver } from '@vueuse/core'
import { computed, nextTick, ref, watch, type Ref } from 'vue'
import { scrollerOf } from '@/lib/host/scroller'
import type { Turn } from './turns'

/** As many as fill a screen, so that a long conversation opens like a short one */
const AT_FIRST = 4
const MORE = 8
const NEAR = '1500px 0px'

/**
 * The newest turns are drawn at once, older ones when `edge` comes near the screen. It stands above the oldest one drawn,
 * a new element each time, so that its place is looked up again.
 */
export function useDrawnTurns(turns: () => readonly Turn[], edge: Readonly<Ref<HTMLElement | null>>) {
  /** How many of the oldest wait */
  const waiting = ref(0)
  /** How many there were when the conversation was opened */
  const opened = ref(0)
  watch(
    () => turns()[0]?.key,
    () => {
      opened.value = turns().length
      waiting.value = Math.max(0, opened.value - AT_FIRST)
    },
    { immediate: true },
  )

  const scroller = computed(() => edge.value && scrollerOf(edge.value))
  useIntersectionObserver(
    edge,
    (entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) {
        waiting.value = Math.max(0, waiting.value - MORE)
      }
    },
    { root: scroller, rootMargin: NEAR },
  )

  async function drawTurnOf(messageId: string) {
    const place = turns().findIndex(({ messages }) => messages.some(({ id }) => id === messageId))
    if (place >= 0) waiting.value = Math.min(waiting.value, place)
    await nextTick()
  }
  return { waiting, opened, drawTurnOf }
}
