import { useWindowSize } from '@vueuse/core'
import { computed } from 'vue'

const DOCK_REM = 28
const LARGEST_SHARE = 0.4
/** Less isn't a page any more. */
const LEAST_PAGE_REM = 36
const USUAL_REM = 16

/** Beside the page where both have room, else a sheet over it. Larger text needs more of it. */
export function windowDock(windowWidth: number, rem: number) {
  const dockWidthPx = Math.round(Math.min(DOCK_REM * rem, LARGEST_SHARE * windowWidth))
  const mode = windowWidth - dockWidthPx >= LEAST_PAGE_REM * rem ? 'docked' : 'sheet'
  return { mode, dockWidthPx } as const
}

export function useWindowDock() {
  const { width } = useWindowSize()
  const dock = computed(() =>
    windowDock(width.value, parseFloat(getComputedStyle(document.documentElement).fontSize) || USUAL_REM),
  )
  return { mode: computed(() => dock.value.mode), dockWidthPx: computed(() => dock.value.dockWidthPx) }
}
