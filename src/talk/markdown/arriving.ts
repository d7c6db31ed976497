import { h, type VNodeArrayChildren } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'

const FADE_MS = 180
/** Only the opacity changes: moving the words would need a new layout in every frame. */
const FADE: Keyframe[] = [{ opacity: 0 }, { opacity: 1 }]

/** New words fade in. While they do, they have elements of their own; then they join the text before them. */
export function createArrivingWords() {
  let arrivals: { from: number; at: number }[] = []
  let written = 0

  /** Call this at the start of each render; the function that it returns renders the text piece by piece. */
  return () => {
    const now = performance.now()
    arrivals = arrivals.filter(({ at }) => now - at < FADE_MS)
    if (!prefersReducedMotion()) arrivals.push({ from: written, at: now })
    written = 0

    return (words: string): VNodeArrayChildren => {
      const start = written
      written += words.length
      const firstArriving = arrivals[0]?.from ?? Infinity
      if (written <= firstArriving) return [words]
      const settled = words.slice(0, Math.max(0, firstArriving - start))
      const arriving = arrivals.flatMap(({ from, at }, index) => {
        const first = Math.max(from, start)
        const piece = words.slice(first - start, Math.max(0, (arrivals[index + 1]?.from ?? Infinity) - start))
        return piece ? [fadeIn(piece, first, at)] : []
      })
      return settled ? [settled, ...arriving] : arriving
    }
  }
}

const fadeIn = (words: string, key: number, at: number) =>
  h('span', { key, onVnodeMounted: ({ el }) => playAnimation(el as HTMLElement, FADE, FADE_MS, at) }, words)

/** Words may be rendered again while they fade in. The animation then goes on as if it had begun at `at`. */
export function playAnimation(
  element: HTMLElement,
  frames: Keyframe[],
  duration: number,
  at = performance.now(),
) {
  const animation = element.animate?.(frames, { duration, easing: 'cubic-bezier(0.2, 0.7, 0.2, 1)' })
  if (animation) animation.currentTime = performance.now() - at
}
