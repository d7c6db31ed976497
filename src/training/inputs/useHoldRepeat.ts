import { onBeforeUnmount } from 'vue'
import { STEPPER_HOLD_DELAY_MS, STEPPER_SLOW_REPEATS } from './time-parts'

/** Listeners for a button that acts at once, and again and again while it is held: slowly at first, then fast. */
export function useHoldRepeat() {
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = () => clearTimeout(timer)
  onBeforeUnmount(stop)

  function start(act: () => void) {
    stop()
    let repeats = 0
    act()
    const repeat = () => {
      act()
      repeats += 1
      timer = setTimeout(repeat, repeats < STEPPER_SLOW_REPEATS ? 200 : 70)
    }
    timer = setTimeout(repeat, STEPPER_HOLD_DELAY_MS)
  }

  return (act: () => void) => ({
    pointerdown: ({ button }: PointerEvent) => button || start(act),
    pointerup: stop,
    pointerleave: stop,
    pointercancel: stop,
    contextmenu: (event: Event) => event.preventDefault(),
    /** Keys and screen readers click without a pointer: `detail` is 0. A pointer has already acted on `pointerdown`. */
    click: ({ detail }: MouseEvent) => detail || act(),
  })
}
