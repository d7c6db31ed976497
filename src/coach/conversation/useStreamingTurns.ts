import { shallowRef } from 'vue'
import { clamp } from '@/lib/checks'
import type { StreamingTurn } from './turn'

/** Each update lays out the page again; updates that come faster than anybody reads only cost battery. */
const MIN_PAUSE_MS = 120
/** On slow phones, the pause between updates is this many times the rendering time, up to `MAX_PAUSE_MS`. */
const DRAWINGS_APART = 3
const MAX_PAUSE_MS = 500

/** The answers that are being streamed, by conversation. Views get new text at intervals, not with every event. */
export function useStreamingTurns() {
  const turns = shallowRef<ReadonlyMap<number, StreamingTurn>>(new Map())
  const grown = new Map<number, StreamingTurn>()
  let nextDrawing: ReturnType<typeof setTimeout> | undefined
  let pauseMs = MIN_PAUSE_MS

  function showGrown() {
    nextDrawing = undefined
    turns.value = new Map([...turns.value, ...grown])
    grown.clear()
    const startedAt = performance.now()
    whenDrawn(() => {
      pauseMs = clamp(DRAWINGS_APART * (performance.now() - startedAt), MIN_PAUSE_MS, MAX_PAUSE_MS)
    })
  }

  return {
    turns,
    turnOf: (chatId: number) => grown.get(chatId) ?? turns.value.get(chatId),
    grow(chatId: number, turn: StreamingTurn) {
      grown.set(chatId, turn)
      nextDrawing ??= setTimeout(showGrown, pauseMs)
    },
    /** Shows the turn without waiting for the next interval; null removes it. */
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

/** Calls back after the next paint: a timeout that is set in a frame's callback runs once that frame is painted. */
const whenDrawn = (then: () => void) => globalThis.requestAnimationFrame?.(() => setTimeout(then))
