import { onActivated, onBeforeUnmount, onDeactivated, onMounted, type Ref } from 'vue'
import { pageScrollY } from '@/lib/host/layers'
import { shiftPage } from '@/lib/host/viewport'

/** Where to look for a row: below the page's header first, further down where nothing is loaded yet */
const HEIGHTS = [100, 250, 400, 550, 700]

/**
 * Holds what the runner looks at in its place while a long list above it changes its height. Browsers do this too, but
 * not all of them, and not where the parts of the list change their own height.
 */
export function useKeptPlace(list: Readonly<Ref<HTMLElement | null>>) {
  let anchor: Element | null = null
  /** Where it stood on the page */
  let place = 0

  const placeOf = (element: Element) => element.getBoundingClientRect().top + pageScrollY()

  function rowInSight(): Element | null {
    const { left = 0, width = 0 } = list.value?.getBoundingClientRect() ?? {}
    for (const height of HEIGHTS) {
      const row = document.elementFromPoint?.(left + width / 2, height)?.closest('li')
      if (row && list.value?.contains(row)) return row
    }
    return null
  }

  /** Scrolling changes nobody's place on the page; whatever else does is made up for. */
  function hold() {
    const moved = anchor?.isConnected ? placeOf(anchor) - place : 0
    if (Math.abs(moved) >= 1) shiftPage(moved)

    anchor = rowInSight()
    place = anchor ? placeOf(anchor) : 0
  }

  const sizes = typeof ResizeObserver === 'undefined' ? null : new ResizeObserver(hold)
  function start() {
    if (!list.value || !sizes) return
    document.documentElement.style.setProperty('overflow-anchor', 'none')
    sizes.observe(list.value)
    window.addEventListener('scroll', hold, { passive: true })
  }
  function stop() {
    document.documentElement.style.removeProperty('overflow-anchor')
    sizes?.disconnect()
    window.removeEventListener('scroll', hold)
    anchor = null
  }
  onMounted(start)
  onActivated(start)
  onDeactivated(stop)
  onBeforeUnmount(stop)
}
