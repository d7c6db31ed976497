import { shallowRef } from 'vue'
import { clamp } from '@/lib/checks'
import type { StreamingTurn } from './turn'

/** Each drawing lays the page out anew: more often than one reads, it only costs battery. */
const DRAWN_EVERY_MS = 120
/** A slow phone draws for no more than a third of the time, and yet nobody waits for words that are here. */
const DRAWINGS_APART = 3
const AT_LEAST_EVERY_MS = 500

/** The answers that are being given, by conversation. What grows reaches the views in pieces. */
export function useGrowingTurns() {
  const turns = shallowRef<ReadonlyMap<number, StreamingTurn>>(new Map())
  const grown = new Map<number, StreamingTurn>()
  let nextDrawing: ReturnType<typeof setTimeout> | undefined
  let pauseMs = DRAWN_EVERY_MS

  function showGrown() {
    nextDrawing = undefined
    turns.value = new Map([...turns.value, ...grown])
    grown.clear()
    const startedAt = performance.now()
    whenDrawn(() => {
      pauseMs = clamp(DRAWINGS_APART * (performance.now() - startedAt), DRAWN_EVERY_MS, AT_LEAST_EVERY_MS)
    })
  }

  return {
    turns,
    turnOf: (chatId: number) => grown.get(chatId) ?? turns.value.get(chatId),
    grow(chatId: number, turn: StreamingTurn) {
      grown.set(chatId, turn)
      nextDrawing ??= setTimeout(showGrown, pauseMs)
    },
    /** At once; null takes it away. */
    show(chatId: number, turn: StreamingTurn | null) {
      grown.delete(chatId)
      const shown = new Map(turns.value)
      if (turn) shown.set(chatId, turn)
      else shown.delete(chatId)
      turns.value = shown
    },
    clear() {
      grown.clear()
      turns.value = new Map()
    },
  }
}

/** The page is laid out and painted between the frame's callbacks and the next task. */
const whenDrawn = (then: () => void) => globalThis.requestAnimationFrame?.(() => setTimeout(then))
