import { computed, shallowReactive } from 'vue'

/**
 * Notices outlive the page that raised them. Over an open dialog they stand where there is room below or above it, and
 * never on its buttons.
 */

/** Of a notice with two lines, and the space around it */
const ROOM = 112
const GAP = 12

/** From the bottom of the screen to where notices may begin, by dialog, the latest last */
const clearances = shallowReactive(new Map<HTMLElement, number>())
export const noticeClearance = computed(() => [...clearances.values()].at(-1) ?? 0)

function clearanceOf(panel: HTMLElement): number {
  // Where it comes to rest, not where it slides in from.
  const top = panel.offsetTop
  const below = innerHeight - top - panel.offsetHeight
  if (below >= ROOM) return 0
  if (top >= ROOM) return innerHeight - top + GAP
  const buttons = panel.querySelector('footer')
  return buttons ? below + panel.offsetHeight - buttons.offsetTop + GAP : 0
}

/** As long as the dialog is open; the answer ends it. */
export function keepClearOfNotices(panel: HTMLElement): () => void {
  const measure = () => clearances.set(panel, clearanceOf(panel))
  measure()
  if (typeof ResizeObserver === 'undefined') return () => clearances.delete(panel)
  const sizes = new ResizeObserver(measure)
  sizes.observe(panel)
  return () => {
    sizes.disconnect()
    clearances.delete(panel)
  }
}
