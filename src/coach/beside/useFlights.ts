/*
 * Sends the coach across the screen after a period of rest, again and again while flights are
 * wanted and the page is visible. A timer leads to a flight, the flight advances once per frame,
 * and its landing starts the timer again. `flight` is null except in the air, so callers can fall
 * back to his resting place.
 */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, shallowRef, watch } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'
import type { Point } from './geometry'
import { bubbleHopPoint, planBubbleHop } from './hop'

const REST_MS = 10_000
const FLIGHT_MS = 2400

interface Flight {
  from: Point
  toX: number
  minY: number
  maxY: number
}

/** Lets the coach fly to the other edge now and then. */
export function useFlights({
  isWanted,
  mayFly,
  plan,
  onLanded,
}: {
  isWanted: () => boolean
  mayFly: () => boolean
  plan: () => Flight
  onLanded: (position: Point) => void
}) {
  const flight = shallowRef<(Point & { facing: 'left' | 'right' }) | null>(null)
  let timer: ReturnType<typeof setTimeout> | undefined
  let frame = 0

  function stop() {
    clearTimeout(timer)
    cancelAnimationFrame(frame)
    flight.value = null
  }
  function waitForNext() {
    // Calling this again restarts the wait instead of adding a second timer.
    clearTimeout(timer)
    if (isWanted() && !document.hidden) timer = setTimeout(fly, REST_MS)
  }

  function fly() {
    // If he can't fly at this moment, he isn't sent off as soon as he can, but waits another full
    // REST_MS.
    if (!mayFly() || prefersReducedMotion()) return waitForNext()
    const { from, toX, minY, maxY } = plan()
    const hop = planBubbleHop(from, toX, minY, maxY)
    const facing = toX < from.x ? 'left' : 'right'
    const began = performance.now()
    const advance = () => {
      const share = (performance.now() - began) / FLIGHT_MS
      flight.value = { ...bubbleHopPoint(hop, share), facing }
      if (share < 1) {
        frame = requestAnimationFrame(advance)
        return
      }
      // Reported before stop() clears `flight`, so that the new resting place is known by the time
      // the flight no longer hides the old one.
      onLanded(hop.to)
      stop()
      waitForNext()
    }
    advance()
  }

  watch(isWanted, (wanted) => (wanted ? waitForNext() : stop()), { immediate: true })
  // A flight cut short by hiding the page never lands, so he is back where he started.
  useEventListener(document, 'visibilitychange', () => (document.hidden ? stop() : waitForNext()))
  onScopeDispose(stop)
  return { flight, stop, waitForNext }
}
