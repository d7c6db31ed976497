import { computed, nextTick, ref, watch } from 'vue'

/** As many as fill a screen, so that a long conversation opens like a short one */
const AT_FIRST = 4
const MORE = 8

interface Row {
  key: string
}

/** The newest rows are drawn at once, older ones when somebody comes near them. */
export function useDrawnRows(rows: () => readonly Row[]) {
  const placeOf = (key: string | undefined) => rows().findIndex((row) => row.key === key)

  /** The oldest one drawn */
  const first = ref<string>()
  /** The last one that was there when the conversation was opened */
  const last = ref<string>()
  watch(
    rows,
    (now) => {
      if (placeOf(first.value) >= 0) return
      first.value = now[Math.max(0, now.length - AT_FIRST)]?.key
      last.value = now.at(-1)?.key
    },
    { immediate: true, flush: 'sync' },
  )

  /** How many of the oldest wait */
  const waiting = computed(() => Math.max(0, placeOf(first.value)))
  const drawFrom = (place: number) => {
    first.value = rows()[Math.max(0, place)]?.key
  }
  return {
    waiting,
    isNew: (place: number) => place > placeOf(last.value),
    drawMore: () => drawFrom(waiting.value - MORE),
    async drawRow(place: number) {
      if (place >= 0 && place < waiting.value) drawFrom(place)
      await nextTick()
    },
  }
}
