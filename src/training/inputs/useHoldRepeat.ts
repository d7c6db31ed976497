import { onBeforeUnmount } from 'vue'
import { STEPPER_HOLD_DELAY_MS, STEPPER_SLOW_REPEATS } from './time-parts'

/** A finger that touches the button may be about to scroll, unless the button has `touch-action: none`. */
const mayScroll = ({ pointerType, currentTarget }: PointerEvent) =>
  pointerType !== 'mouse' && getComputedStyle(currentTarget as Element).touchAction !== 'none'

/**
 * Listeners for a button that acts at once, and again and again while it is held: slowly at first, then fast. Where a
 * finger may scroll, its tap acts only at the end.
 */
export function useHoldRepeat() {
  let timer: ReturnType<typeof setTimeout> | undefined
  let hasActed = false
  const stop = () => clearTimeout(timer)
  onBeforeUnmount(stop)

  function start(act: () => void, waits: boolean) {
    stop()
    let repeats = 0
    hasActed = !waits
    if (hasActed) act()
    const repeat = () => {
      hasActed = true
      act()
      repeats += 1
      timer = setTimeout(repeat, repeats < STEPPER_SLOW_REPEATS ? 200 : 70)
    }
    timer = setTimeout(repeat, STEPPER_HOLD_DELAY_MS)
  }

  return (act: () => void) => ({
    pointerdown: (event: PointerEvent) => event.button || start(act, mayScroll(event)),
    pointerup: stop,
    pointerleave: stop,
    pointercancel: stop,
    contextmenu: (event: Event) => event.preventDefault(),
    /** Keys and screen readers click without a pointer: `detail` is 0. */
    click: ({ detail }: MouseEvent) => (detail && hasActed) || act(),
  })
}
