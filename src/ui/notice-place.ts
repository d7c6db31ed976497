import { computed, shallowReactive, watch, type Ref } from 'vue'

/**
 * Notices outlive the page that raised them. Over an open dialog they stand where there is room below or above it, and
 * never on its buttons.
 */

const GAP = 12
/** For a notice of two lines */
const ROOM = 64 + 2 * GAP

/** How far from the bottom of the screen notices begin, by dialog, the latest last */
const places = shallowReactive(new Map<HTMLElement, number | null>())
/** Null where they may stand as usual */
export const placeBesideDialog = computed(() => [...places.values()].at(-1) ?? null)

const keyboardHeight = () =>
  Number.parseFloat(document.documentElement.style.getPropertyValue('--app-keyboard-height')) || 0

/** Where it comes to rest, not where it slides in from; only what scrolls with the page doesn't know that. */
const topOf = (element: HTMLElement) =>
  element.offsetParent ? element.getBoundingClientRect().top : element.offsetTop
const placeAbove = (bar: HTMLElement) => innerHeight - topOf(bar) + GAP

function placeBeside(dialog: HTMLElement): number | null {
  const [top, height] = [topOf(dialog), dialog.offsetHeight]
  const keyboard = keyboardHeight()
  const below = innerHeight - keyboard - top - height
  if (below >= ROOM) return keyboard + GAP
  if (top >= ROOM) return placeAbove(dialog)
  const foot = dialog.querySelector<HTMLElement>('[data-foot], footer')
  return foot && innerHeight - top - foot.offsetTop + GAP
}

/** As long as the dialog is open; the answer ends it. */
export function keepClearOfNotices(dialog: HTMLElement, place = placeBeside): () => void {
  // On a view that waits in the background it takes no room.
  const measure = () => places.set(dialog, dialog.offsetHeight ? place(dialog) : null)
  const sizes = typeof ResizeObserver === 'undefined' ? null : new ResizeObserver(measure)
  // What is said above the buttons comes and goes in a dialog that keeps its size.
  for (const part of [dialog, ...dialog.children]) sizes?.observe(part)
  return () => {
    sizes?.disconnect()
    places.delete(dialog)
  }
}

/** For a bar of buttons that stands where notices would, as long as it is there */
export function useClearOfNotices(bar: Readonly<Ref<HTMLElement | null>>) {
  watch(
    bar,
    (element, _before, onCleanup) => {
      if (element) onCleanup(keepClearOfNotices(element, placeAbove))
    },
    { flush: 'post' },
  )
}
