import { clamp } from '@/lib/checks'
import type { Motion } from './motion'

/** Draws at most once a frame, only when something changed, and on and on while the map moves by itself. */
export function createFrames(draw: () => void) {
  let waiting = 0
  let drawnAt = 0
  let motion: Motion | null = null

  function redraw() {
    waiting ||= requestAnimationFrame((now) => {
      waiting = 0
      // A page that was hidden for a while doesn't leap.
      const elapsed = clamp(now - drawnAt, 0, 50)
      drawnAt = now
      if (motion && !motion(elapsed)) motion = null
      draw()
      if (motion) redraw()
    })
  }

  return {
    redraw,
    /** Whatever moved the map before ends. */
    ride(next: Motion | null) {
      if (!motion) drawnAt = performance.now()
      motion = next
      redraw()
    },
    stop: () => cancelAnimationFrame(waiting),
  }
}
