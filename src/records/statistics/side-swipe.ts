/**
 * Strokes to the side over an element that is pressed too; strokes up and down stay the page's. `begin` answers what
 * happens with the distance moved since. To be bound to the element.
 */
export function sideSwipe(begin: () => (distance: number) => void) {
  let startX = 0
  let move: ((distance: number) => void) | null = null
  let isSwiping = false

  function end() {
    move = null
  }
  return {
    onPointerdown(event: PointerEvent) {
      isSwiping = false
      if (!event.isPrimary || event.button) return
      startX = event.clientX
      move = begin()
    },
    onPointermove(event: PointerEvent) {
      const distance = event.clientX - startX
      if (!move || (!isSwiping && Math.abs(distance) <= 8)) return
      if (!isSwiping) (event.currentTarget as Element).setPointerCapture(event.pointerId)
      isSwiping = true
      move(distance)
    },
    onPointerup: end,
    onPointercancel: end,
    /** What a stroke ends on was not pressed. */
    onClickCapture(event: MouseEvent) {
      if (isSwiping) event.stopPropagation()
      isSwiping = false
    },
  }
}
