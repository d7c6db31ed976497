import { onActivated, onBeforeUnmount, onDeactivated, onMounted, type Ref } from 'vue'
import { pageScrollY } from '@/lib/host/layers'
import { shiftPage } from '@/lib/host/viewport'

/** By how many pixels something is off its place on the screen; null when it is gone. */
export type Distance = () => number | null

/** Where to look for a row: below what stays at the top first, further down where nothing is loaded yet */
const HEIGHTS = [140, 250, 400, 550, 700]

const placeOf = (element: Element) => element.getBoundingClientRect().top + pageScrollY()
/** At the end, though it was farther down before: the page has become shorter. */
const wasPushedUp = (from: number) =>
  window.scrollY < from && window.scrollY + window.innerHeight >= document.documentElement.scrollHeight - 1
/** An open dialog holds the page. */
const isPageHeld = () => pageScrollY() !== window.scrollY

/**
 * Holds the page of a long list while the list loads, unfolds and is drawn around it: at what `hold` names or the runner
 * pressed, until the next scrolling by hand, and from then on at the row that is looked at. Browsers do this too, but not
 * all of them, and not where the parts of a list change their own height.
 */
export function useHeldPlace(list: Readonly<Ref<HTMLElement | null>>, onLook: (at: Element) => void) {
  let goal: Distance | null = null
  let pressed: Distance | null = null
  let row: Element | null = null
  /** Where it stood on the page, which scrolling doesn't change */
  let place = 0
  let settledAt = 0
  /** The page is being put back, which scrolls it without anybody's hand. */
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
    const moved = pressed?.() ?? goal?.() ?? (row?.isConnected ? placeOf(row) - place : 0)
    if (Math.abs(moved) >= 1) shiftPage(moved)
    settledAt = window.scrollY
    row = elementInSight()
    if (!row) return
    place = placeOf(row)
    onLook(row)
  }

  function onScroll() {
    if (isReturning || isPageHeld()) return
    const isByHand = window.scrollY !== settledAt && !wasPushedUp(settledAt)
    if (isByHand) goal = pressed = null
    settle()
  }
  /** What was pressed stays under the finger, whatever it does to the list. */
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
    hold(at: Distance) {
      goal = at
      pressed = null
      settle()
    },
  }
}
