import { shallowRef } from 'vue'
import type { StreamingTurn } from './turn'

/** Each drawing lays the page out anew: more often than one reads, it only costs battery. */
const DRAWN_EVERY_MS = 120

/** The answers that are being given, by conversation. What grows reaches the views in pieces. */
export function useGrowingTurns() {
  const turns = shallowRef<ReadonlyMap<number, StreamingTurn>>(new Map())
  const grown = new Map<number, StreamingTurn>()
  let nextDrawing: ReturnType<typeof setTimeout> | undefined

  function showGrown() {
    nextDrawing = undefined
    turns.value = new Map([...turns.value, ...grown])
    grown.clear()
  }

  return {
    turns,
    turnOf: (chatId: number) => grown.get(chatId) ?? turns.value.get(chatId),
    grow(chatId: number, turn: StreamingTurn) {
      grown.set(chatId, turn)
      nextDrawing ??= setTimeout(showGrown, DRAWN_EVERY_MS)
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
