import { clamp } from '@/lib/checks'
import type { Motion } from './motion'

/** Draws at most once per frame: after `redraw` was called, and continuously while the map is in motion. */
export function createRedrawLoop(draw: () => void) {
  let waiting = 0
  let drawnAt = 0
  let motion: Motion | null = null

  function redraw() {
    waiting ||= requestAnimationFrame((now) => {
      waiting = 0
      // Keeps the map from jumping after the page was hidden
      const elapsed = clamp(now - drawnAt, 0, 50)
      drawnAt = now
      if (motion && !motion(elapsed)) motion = null
      draw()
      if (motion) redraw()
    })
  }

  return {
    redraw,
    /** Replaces the motion that is under way; null ends it */
    startMotion(next: Motion | null) {
      if (!motion) drawnAt = performance.now()
      motion = next
      redraw()
    },
    stop: () => cancelAnimationFrame(waiting),
  }
}
