import type { Ref } from 'vue'
import { useCalendar } from '../calendar'

/** A swipe is at least this long, in px. */
const SHORTEST = 56
/** A swipe moves at least this many times as far sideways as up or down. */
const SLOPE = 1.5
/** The list follows the finger only partly, because the next week isn't drawn beside it. */
const FOLLOWED_SHARE = 0.4

/** 1 for the next week, -1 for the previous one, 0 if it was no swipe */
function weeksOfSwipe(dx: number, dy: number): 1 | -1 | 0 {
  if (Math.abs(dx) < SHORTEST || Math.abs(dx) < SLOPE * Math.abs(dy)) return 0
  return dx < 0 ? 1 : -1
}

/** Returns touch listeners for the area in which a swipe shows the next or the previous week. */
export function useWeekSwipe(element: Readonly<Ref<HTMLElement | null>>) {
  const { canGoBack, canGoOn, pageBy } = useCalendar()
  let start: { x: number; y: number } | null = null

  function shift(x: number, animation?: Keyframe[]) {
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
      if (Math.abs(dx) > SLOPE * Math.abs(dy)) shift(dx * FOLLOWED_SHARE)
    },
    touchend({ changedTouches }: TouchEvent) {
      if (!start || !changedTouches[0]) return
      const { dx, dy } = strokeOf(changedTouches[0])
      start = null
      const weeks = weeksOfSwipe(dx, dy)
      const isTurned = weeks > 0 ? canGoOn.value : weeks < 0 && canGoBack.value
      if (isTurned) pageBy(weeks)
      const from = isTurned ? weeks * 48 : dx * FOLLOWED_SHARE
      if (dx) shift(0, [{ transform: `translateX(${from}px)`, opacity: isTurned ? 0 : 1 }, {}])
    },
    touchcancel() {
      start = null
      shift(0)
    },
  }
}
