import { onLongPress, useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

/** A long press there pastes text, or reads a chart. */
const HAS_OWN_PRESS = 'input, textarea, [role=slider]'
const ownsPress = ({ target }: Event) => (target as Element).closest(HAS_OWN_PRESS) !== null

/**
 * Calls `open` after a long press or a right click on a message. The tap that ends a long press does nothing else: a
 * photo under the finger stays closed.
 */
export function useMenuPress(message: Readonly<Ref<HTMLElement | null>>, open: () => void) {
  let wasHeld = false
  function hold() {
    // Phones also fire `contextmenu` during a long press.
    if (wasHeld) return
    wasHeld = true
    open()
  }
  // A mouse that is held selects text.
  const options = { delay: 450, distanceThreshold: 9 }
  onLongPress(message, (event) => event.pointerType === 'mouse' || ownsPress(event) || hold(), options)
  useEventListener(message, 'contextmenu', (event) => {
    if (ownsPress(event)) return
    event.preventDefault()
    hold()
  })

  useEventListener(message, ['pointerdown', 'keydown'], () => (wasHeld = false), { capture: true })
  function swallow(event: MouseEvent) {
    // Keys and screen readers click without a pointer: `detail` is 0.
    if (!wasHeld || !event.detail) return
    wasHeld = false
    event.preventDefault()
    event.stopPropagation()
  }
  useEventListener(message, 'click', swallow, { capture: true })
}
