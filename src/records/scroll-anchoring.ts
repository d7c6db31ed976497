import { onActivated, onBeforeUnmount, onDeactivated, onMounted, type Ref } from 'vue'
import { pageScrollY } from '@/lib/host/layers'
import { scrollPageBy } from '@/lib/host/viewport'

/** By how many pixels something is off its place on the screen; null when it is gone. */
export type MeasureOffset = () => number | null

/**
 * The heights on the screen at which to look for a row: first just below the pinned headers, then further down, if no
 * row is there
 */
const HEIGHTS = [140, 250, 400, 550, 700]

const positionOf = (element: Element) => element.getBoundingClientRect().top + pageScrollY()
/** The page became shorter, so the browser scrolled it up to its new end. */
const wasPushedUp = (from: number) =>
  window.scrollY < from && window.scrollY + window.innerHeight >= document.documentElement.scrollHeight - 1
/** An open dialog keeps the page from scrolling. */
const isPageHeld = () => pageScrollY() !== window.scrollY

/**
 * Keeps the page in place while parts of a long list load, unfold and are drawn. Until the runner scrolls, it holds
 * what they pressed last, or else what `hold` names; after that, the row in sight. Browsers' own scroll anchoring isn't
 * available everywhere, and fails if parts of a list change their own height.
 */
export function useScrollAnchoring(list: Readonly<Ref<HTMLElement | null>>, onLook: (at: Element) => void) {
  let goal: MeasureOffset | null = null
  let pressed: MeasureOffset | null = null
  let row: Element | null = null
  /** The row's position on the page, which scrolling doesn't change */
  let position = 0
  let settledAt = 0
  /** The app is restoring the page's scroll position; that isn't the runner's scrolling. */
  let isReturning = false

  /** A row, or whatever stands in its place while it loads */
  function elementInSight(): Element | null {
    const { left = 0, width = 0 } = list.value?.getBoundingClientRect() ?? {}
    let other: Element | null = null
    for (const height of HEIGHTS) {
      const element = document.elementFromPoint?.(left + width / 2, height)
      if (!element || element === list.value || !list.value?.contains(element)) continue
      const found = element.closest('li')
      if (found) return found
      other ??= element
    }
    return other
  }

  function settle() {
    if (!list.value || isPageHeld()) return
    const moved = pressed?.() ?? goal?.() ?? (row?.isConnected ? positionOf(row) - position : 0)
    if (Math.abs(moved) >= 1) scrollPageBy(moved)
    settledAt = window.scrollY
    row = elementInSight()
    if (!row) return
    position = positionOf(row)
    onLook(row)
  }

  function onScroll() {
    if (isReturning || isPageHeld()) return
    const isByHand = window.scrollY !== settledAt && !wasPushedUp(settledAt)
    if (isByHand) goal = pressed = null
    settle()
  }
  /** Keeps what was pressed under the finger, whatever the press does to the list. */
  function onPress({ target }: Event) {
    const element = target as Element
    const { top } = element.getBoundingClientRect()
    pressed = () => (element.isConnected ? element.getBoundingClientRect().top - top : null)
  }

  const sizes =
    typeof ResizeObserver === 'undefined'
      ? null
      : new ResizeObserver(() => {
          isReturning = false
          settle()
        })
  function start() {
    if (!list.value || !sizes) return
    isReturning = true
    document.body.style.setProperty('overflow-anchor', 'none')
    sizes.observe(list.value)
    list.value.addEventListener('click', onPress, { capture: true })
    list.value.addEventListener('click', settle)
    window.addEventListener('scroll', onScroll, { passive: true })
  }
  function stop() {
    document.body.style.removeProperty('overflow-anchor')
    sizes?.disconnect()
    window.removeEventListener('scroll', onScroll)
  }
  onMounted(start)
  onActivated(start)
  onDeactivated(stop)
  onBeforeUnmount(stop)

  return {
    hold(at: MeasureOffset) {
      goal = at
      pressed = null
      settle()
    },
  }
}
