/**
 * Event handlers for an element that can be swiped sideways and also pressed. The element needs the class
 * `touch-pan-y`, so that vertical swipes still scroll the page. `begin` is called when a pointer goes down, and returns
 * a function that then gets the distance swiped so far.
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
    /** The click at the end of a swipe isn't a press. */
    onClickCapture(event: MouseEvent) {
      if (isSwiping) event.stopPropagation()
      isSwiping = false
    },
  }
}
