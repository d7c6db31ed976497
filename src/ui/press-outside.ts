import { useEventListener } from '@vueuse/core'

/** The current tap clicks nothing. This ends with the next press, so that no other is lost. */
function ignoreTap() {
  const tap = new AbortController()
  const options = { capture: true, signal: tap.signal }
  function ignore(event: MouseEvent) {
    // Keys, screen readers and the program click without a pointer: `detail` is 0.
    if (!event.detail) return
    event.preventDefault()
    event.stopPropagation()
  }
  // It would focus a field.
  document.addEventListener('mousedown', ignore, options)
  document.addEventListener('click', ignore, options)
  document.addEventListener('pointerdown', () => tap.abort(), options)
}

/**
 * Calls `close` when something is pressed for which `isInside` is false. A tap does nothing else: when the element has
 * closed, another button may lie under the finger. Unlike with a `PopupBackdrop`, the finger can still scroll.
 */
export const useClosingPress = (isInside: (pressed: Element) => boolean | undefined, close: () => void) =>
  useEventListener(document, 'pointerdown', ({ target, pointerType }) => {
    if (isInside(target as Element)) return
    close()
    if (pointerType !== 'mouse') ignoreTap()
  })
