import { computed, nextTick, onDeactivated, ref, watch } from 'vue'

interface Row {
  key: string
}

/** The newest rows, as many as fill a screen, are drawn at once, older ones when somebody comes near them. */
export function useDrawnRows(rows: () => readonly Row[], onScreen: number) {
  const placeOf = (key: string | undefined) => rows().findIndex((row) => row.key === key)

  /** The oldest one drawn */
  const first = ref<string>()
  /** The last one that was there when the conversation was opened */
  const last = ref<string>()
  watch(
    rows,
    (now) => {
      if (placeOf(first.value) >= 0) return
      first.value = now[Math.max(0, now.length - onScreen)]?.key
      last.value = now.at(-1)?.key
    },
    { immediate: true, flush: 'sync' },
  )

  // What has arrived doesn't do so again on the way back.
  onDeactivated(() => {
    last.value = rows().at(-1)?.key
  })

  /** Every row asks for it. */
  const lastPlace = computed(() => placeOf(last.value))
  /** How many of the oldest wait */
  const waiting = computed(() => Math.max(0, placeOf(first.value)))
  const drawFrom = (place: number) => {
    first.value = rows()[Math.max(0, place)]?.key
  }
  return {
    waiting,
    isNew: (place: number) => place > lastPlace.value,
    drawMore: () => drawFrom(waiting.value - 2 * onScreen),
    async drawRow(place: number) {
      // With what stands before it: the first one would be pushed down by whatever is drawn above it.
      if (place >= 0 && place < waiting.value + onScreen) drawFrom(place - onScreen)
      await nextTick()
    },
  }
}
