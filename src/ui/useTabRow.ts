import { useEventListener, useResizeObserver } from '@vueuse/core'
import { nextTick, onMounted, onUpdated, watch } from 'vue'

/**
 * For a row of tabs that may be wider than its place: it fades out on a side where more tabs follow, and brings the
 * chosen tab into sight, or the one reached by keyboard. The row is its tabs' `offsetParent`.
 */
export function useTabRow(
  row: () => HTMLElement | null | undefined,
  chosen: () => string,
  count: () => number,
) {
  function fade() {
    const element = row()
    if (!element) return
    const { scrollLeft, scrollWidth, clientWidth } = element
    const before = `min(2rem, ${scrollLeft}px)`
    const after = `min(2rem, ${scrollWidth - clientWidth - scrollLeft}px)`
    // The oldest supported browsers only know this name.
    element.style.webkitMaskImage =
      scrollWidth > clientWidth
        ? `linear-gradient(to right, transparent, black ${before}, black calc(100% - ${after}), transparent)`
        : ''
  }
  useEventListener(row, 'scroll', fade, { passive: true })
  useResizeObserver(row, fade)
  // Tabs came or went, or their labels changed.
  onUpdated(fade)

  function show(tab: HTMLElement) {
    row()!.scrollLeft = tab.offsetLeft - (row()!.clientWidth - tab.offsetWidth) / 2
  }
  async function showChosen() {
    await nextTick()
    const tab = row()?.querySelector<HTMLElement>('[aria-selected="true"]')
    if (tab) show(tab)
  }
  onMounted(showChosen)
  watch([chosen, count], showChosen)
  useEventListener(row, 'keyup', ({ target }) => show(target as HTMLElement))
}
