import type { Ref } from 'vue'

/** So far a finger must go, and so much more to the side than up or down. */
const SHORTEST = 56
const SLOPE = 1.5
/** The page follows, and holds back: there is nothing beside it yet. */
const RELUCTANCE = 0.4

/** Whether a stroke takes the next week, the last one, or none */
function weeksOfSwipe(dx: number, dy: number): 1 | -1 | 0 {
  if (Math.abs(dx) < SHORTEST || Math.abs(dx) < SLOPE * Math.abs(dy)) return 0
  return dx < 0 ? 1 : -1
}

/** To be bound to what is stroked. `page` answers false where there is no such week. */
export function useWeekSwipe(element: Readonly<Ref<HTMLElement | null>>, page: (weeks: 1 | -1) => unknown) {
  let start: { x: number; y: number } | null = null

  function place(x: number, animation?: Keyframe[]) {
    const { value: list } = element
    if (!list) return
    list.style.transform = x ? `translateX(${x}px)` : ''
    if (animation) list.animate?.(animation, { duration: 180, easing: 'cubic-bezier(0.2, 0.7, 0.2, 1)' })
  }
  const strokeOf = ({ clientX, clientY }: Touch) => ({ dx: clientX - start!.x, dy: clientY - start!.y })
  return {
    touchstart({ touches }: TouchEvent) {
      const [finger] = touches
      start = touches.length === 1 && finger ? { x: finger.clientX, y: finger.clientY } : null
    },
    touchmove({ touches }: TouchEvent) {
      if (!start || !touches[0]) return
      const { dx, dy } = strokeOf(touches[0])
      if (Math.abs(dx) > SLOPE * Math.abs(dy)) place(dx * RELUCTANCE)
    },
    touchend({ changedTouches }: TouchEvent) {
      if (!start || !changedTouches[0]) return
      const { dx, dy } = strokeOf(changedTouches[0])
      start = null
      const weeks = weeksOfSwipe(dx, dy)
      const isTurned = weeks !== 0 && page(weeks) !== false
      const from = isTurned ? weeks * 48 : dx * RELUCTANCE
      if (dx) place(0, [{ transform: `translateX(${from}px)`, opacity: isTurned ? 0 : 1 }, {}])
    },
    touchcancel() {
      start = null
      place(0)
    },
  }
}
