import { computed, nextTick, onDeactivated, ref, watch } from 'vue'

interface Row {
  key: string
}

/** The newest rows, as many as fill a screen, are drawn at once, older ones when the runner scrolls near them. */
export function useDrawnRows(rows: () => readonly Row[], onScreen: number) {
  const indexOf = (key: string | undefined) => rows().findIndex((row) => row.key === key)

  /** The key of the oldest row that is drawn */
  const first = ref<string>()
  /** The key of the newest row when the conversation was opened or hidden; only rows after it are animated. */
  const last = ref<string>()
  watch(
    rows,
    (now) => {
      if (indexOf(first.value) >= 0) return
      first.value = now[Math.max(0, now.length - onScreen)]?.key
      last.value = now.at(-1)?.key
    },
    { immediate: true, flush: 'sync' },
  )

  // Rows that have appeared once aren't animated again when the runner returns.
  onDeactivated(() => {
    last.value = rows().at(-1)?.key
  })

  /** Computed once, because every row needs it */
  const lastIndex = computed(() => indexOf(last.value))
  /** How many of the oldest rows aren't drawn yet */
  const waiting = computed(() => Math.max(0, indexOf(first.value)))
  const drawFrom = (index: number) => {
    first.value = rows()[Math.max(0, index)]?.key
  }
  return {
    waiting,
    isNew: (index: number) => index > lastIndex.value,
    drawMore: () => drawFrom(waiting.value - 2 * onScreen),
    async drawRow(index: number) {
      // Also draws some rows before it: if it were the first one drawn, rows added above it later would push it down.
      if (index >= 0 && index < waiting.value + onScreen) drawFrom(index - onScreen)
      await nextTick()
    },
  }
}
