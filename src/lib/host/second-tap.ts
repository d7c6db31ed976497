import { useEventListener } from '@vueuse/core'

const WITHIN_MS = 400
const WITHIN_PX = 24
/** Offsets of the points that are checked around a tap, so close together that no control fits in between */
const AROUND = [-WITHIN_PX, -12, 0, 12, WITHIN_PX]
/** `body > *` stands for a whole layer, such as a dialog or the scrim behind it. */
const CONTROL = 'a, button, input, select, textarea, label, summary, [tabindex], body > *'

/**
 * Drops the second tap of a hasty finger if it lands on a control that wasn't there at the first tap. Taps on the same
 * button and on its neighbours all count, and so do all clicks by mouse, keyboard or screen reader. A button that stays
 * while its meaning changes, such as 下一步, needs a `:key` that changes, too.
 */
export function useSecondTapGuard() {
  let first = { timeStamp: -Infinity, clientX: 0, clientY: 0 }
  let controls: unknown[] = []
  let isDropped = false

  function isSecond({ timeStamp, clientX, clientY, pointerType }: PointerEvent) {
    const isNear = Math.hypot(clientX - first.clientX, clientY - first.clientY) < WITHIN_PX
    return pointerType !== 'mouse' && isNear && timeStamp - first.timeStamp < WITHIN_MS
  }
  const controlAt = (x: number, y: number) => document.elementFromPoint(x, y)?.closest(CONTROL)

  const options = { capture: true }
  useEventListener(
    'pointerdown',
    (event) => {
      const { clientX: x, clientY: y } = event
      isDropped = isSecond(event) && !controls.includes(controlAt(x, y))
      if (isDropped) return
      first = event
      controls = AROUND.flatMap((right) => AROUND.map((down) => controlAt(x + right, y + down)))
    },
    options,
  )
  useEventListener(
    ['pointerdown', 'pointerup', 'mousedown', 'click'],
    (event) => {
      // Keys, screen readers and the program click without a pointer, and then `detail` is 0.
      if (!isDropped || (event.type === 'click' && !event.detail)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    options,
  )
}
