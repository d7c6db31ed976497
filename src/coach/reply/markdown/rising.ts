import { h, type VNodeArrayChildren } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'

const RISE_MS = 180
const RISE: Keyframe[] = [
  { opacity: 0, top: '0.25em' },
  { opacity: 1, top: 0 },
]

/**
 * New words rise from the line where they are written. Only they stand in pieces of their own, for as long as they
 * rise; then they join the text before them.
 */
export function createRisingWords() {
  let arrivals: { from: number; at: number }[] = []
  let written = 0

  /** Begins a drawing of the text; the result writes its next words. */
  return () => {
    const now = performance.now()
    arrivals = arrivals.filter(({ at }) => now - at < RISE_MS)
    if (!prefersReducedMotion()) arrivals.push({ from: written, at: now })
    written = 0

    return (words: string): VNodeArrayChildren => {
      const start = written
      written += words.length
      const firstRising = arrivals[0]?.from ?? Infinity
      if (written <= firstRising) return [words]
      const risen = words.slice(0, Math.max(0, firstRising - start))
      const rising = arrivals.flatMap(({ from, at }, index) => {
        const first = Math.max(from, start)
        const piece = words.slice(first - start, Math.max(0, (arrivals[index + 1]?.from ?? Infinity) - start))
        return piece ? [rise(piece, first, at)] : []
      })
      return risen ? [risen, ...rising] : rising
    }
  }
}

const rise = (words: string, key: number, at: number) =>
  h(
    'span',
    { key, class: 'relative', onVnodeMounted: ({ el }) => play(el as HTMLElement, RISE, RISE_MS, at) },
    words,
  )

/** Words may be written anew while they move: what began `at` goes on from where it was. */
export function play(element: HTMLElement, frames: Keyframe[], duration: number, at = performance.now()) {
  const animation = element.animate?.(frames, { duration, easing: 'cubic-bezier(0.2, 0.7, 0.2, 1)' })
  if (animation) animation.currentTime = performance.now() - at
}
