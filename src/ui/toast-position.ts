import { computed, shallowReactive, watch, type Ref } from 'vue'

/**
 * Where toasts appear. While a dialog is open, they are below or above it if there is room, and otherwise above its
 * footer, if it has one.
 */

const GAP = 12
/** Enough for a toast of two lines */
const ROOM = 64 + 2 * GAP

/**
 * How many px above the lower edge of the screen toasts begin, for each open dialog or bar, the latest last. Null: at
 * their usual position.
 */
const offsets = shallowReactive(new Map<HTMLElement, number | null>())
/** Null if toasts have their usual position */
export const toastOffset = computed(() => [...offsets.values()].at(-1) ?? null)

const rootPx = (name: string) => Number.parseFloat(document.documentElement.style.getPropertyValue(name)) || 0

/**
 * For a fixed element, `offsetTop` is where it ends up, without its opening animation. Other elements scroll with the
 * page, so their current position counts.
 */
const topOf = (element: HTMLElement) =>
  element.offsetParent ? element.getBoundingClientRect().top : element.offsetTop
const offsetAbove = (bar: HTMLElement) => innerHeight - topOf(bar) + GAP

function offsetBeside(dialog: HTMLElement): number | null {
  const [top, height] = [topOf(dialog), dialog.offsetHeight]
  const keyboard = rootPx('--app-keyboard-height')
  const below = innerHeight - keyboard - top - height
  if (below >= ROOM) return keyboard + GAP
  if (top - rootPx('--app-visual-viewport-top') >= ROOM) return offsetAbove(dialog)
  const foot = dialog.querySelector<HTMLElement>('[data-foot], footer')
  return foot && innerHeight - top - foot.offsetTop + GAP
}

/** Positions toasts for an open dialog or bar until the returned function is called. */
export function keepToastsOffButtons(dialog: HTMLElement, offsetOf = offsetBeside): () => void {
  // In a hidden view the dialog has no height, and doesn't count.
  const measure = () => (dialog.offsetHeight ? offsets.set(dialog, offsetOf(dialog)) : offsets.delete(dialog))
  const sizes = typeof ResizeObserver === 'undefined' ? null : new ResizeObserver(measure)
  // The area above the buttons can change its height in a dialog that keeps its size.
  for (const part of [dialog, ...dialog.children]) sizes?.observe(part)
  return () => {
    sizes?.disconnect()
    offsets.delete(dialog)
  }
}

/** Keeps toasts above a bar at the lower edge, as long as the bar exists. */
export function useToastsAboveBar(bar: Readonly<Ref<HTMLElement | null>>) {
  watch(
    bar,
    (element, _before, onCleanup) => {
      if (element) onCleanup(keepToastsOffButtons(element, offsetAbove))
    },
    { flush: 'post' },
  )
}
