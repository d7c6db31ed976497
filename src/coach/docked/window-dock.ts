import { useElementSize, useWindowSize } from '@vueuse/core'
import { computed } from 'vue'

const DOCK_REM = 28
const LARGEST_SHARE = 0.4
/** The page needs at least this width. */
const MIN_PAGE_REM = 36
const USUAL_REM = 16

/** The coach is beside the page if both fit, otherwise in a sheet over it. Larger text needs more room. */
export function windowDock(windowWidth: number, rem: number) {
  const dockWidthPx = Math.round(Math.min(DOCK_REM * rem, LARGEST_SHARE * windowWidth))
  const mode = windowWidth - dockWidthPx >= MIN_PAGE_REM * rem ? 'docked' : 'sheet'
  return { mode, dockWidthPx } as const
}

const MIN_BESIDE_PANEL_REM = 24
const WIDEST_BESIDE_PANEL_REM = 40

/** The coach is to the left of a panel if there is room, otherwise in a sheet over it. */
export function panelDock(windowWidth: number, panelWidth: number, rem: number) {
  const room = Math.max(0, windowWidth - panelWidth)
  const hasRoom = panelWidth > 0 && room >= MIN_BESIDE_PANEL_REM * rem
  return {
    mode: hasRoom ? 'docked' : 'sheet',
    dockWidthPx: Math.min(room, WIDEST_BESIDE_PANEL_REM * rem),
  } as const
}

export function useDock(panel: () => HTMLElement | null) {
  const { width } = useWindowSize()
  const { width: panelWidth } = useElementSize(panel, undefined, { box: 'border-box' })
  const dock = computed(() => {
    const rem = parseFloat(getComputedStyle(document.documentElement).fontSize) || USUAL_REM
    return panel() ? panelDock(width.value, panelWidth.value, rem) : windowDock(width.value, rem)
  })
  return {
    mode: computed(() => dock.value.mode),
    dockWidthPx: computed(() => dock.value.dockWidthPx),
    panelWidthPx: panelWidth,
  }
}
