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

function placeBeside(dialog: HTMLElement): number | null {
  // Where it comes to rest, not where it slides in from.
  const { offsetTop: top, offsetHeight: height } = dialog
  const keyboard = keyboardHeight()
  const below = innerHeight - keyboard - top - height
  if (below >= ROOM) return keyboard + GAP
  if (top >= ROOM) return innerHeight - top + GAP
  const buttons = dialog.querySelector('footer')
  return buttons && innerHeight - top - buttons.offsetTop + GAP
}

/** As long as the dialog is open; the answer ends it. */
export function keepClearOfNotices(dialog: HTMLElement): () => void {
  const measure = () => places.set(dialog, placeBeside(dialog))
  const sizes = typeof ResizeObserver === 'undefined' ? null : new ResizeObserver(measure)
  sizes?.observe(dialog)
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
      if (element) onCleanup(keepClearOfNotices(element))
    },
    { flush: 'post' },
  )
}
