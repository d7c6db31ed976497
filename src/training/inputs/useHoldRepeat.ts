import { onBeforeUnmount } from 'vue'
import { STEPPER_HOLD_DELAY_MS, STEPPER_SLOW_REPEATS } from './time-parts'

/** Acts at once, and again and again while the button is held: slowly at first, then fast. */
export function useHoldRepeat() {
  let timer: ReturnType<typeof setTimeout> | undefined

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
  const stop = () => clearTimeout(timer)

  onBeforeUnmount(stop)
  return { start, stop }
}
