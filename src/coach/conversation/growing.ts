import { shallowRef } from 'vue'
import type { StreamingTurn } from './turn'

/** The answers that are being given, by conversation. What grows reaches the views at most once a frame. */
export function useGrowingTurns() {
  const turns = shallowRef<ReadonlyMap<number, StreamingTurn>>(new Map())
  const grown = new Map<number, StreamingTurn>()
  let frame = 0

  function showGrown() {
    frame = 0
    turns.value = new Map([...turns.value, ...grown])
    grown.clear()
  }

  return {
    turns,
    turnOf: (chatId: number) => grown.get(chatId) ?? turns.value.get(chatId),
    grow(chatId: number, turn: StreamingTurn) {
      grown.set(chatId, turn)
      frame ||= requestAnimationFrame(showGrown)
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
