type Greet = (size: number) => void

const awaited = new WeakMap<Element, Greet>()
const USUAL_SIZE = 240
let observer: IntersectionObserver | null = null

/**
 * Calls `greet` once, when the element comes near the screen; at once if the browser can't tell. `greet` gets the
 * element's shorter side in pixels, or `USUAL_SIZE` if that isn't known. Returns a function that stops waiting.
 */
export function whenNearScreen(element: Element, greet: Greet): () => void {
  if (typeof IntersectionObserver === 'undefined') {
    greet(USUAL_SIZE)
    return () => {}
  }
  observer ??= new IntersectionObserver(
    (changes) => {
      for (const { target, isIntersecting, boundingClientRect: box } of changes) {
        if (!isIntersecting) continue
        observer?.unobserve(target)
        awaited.get(target)?.(Math.min(box.width, box.height) || USUAL_SIZE)
      }
    },
    { rootMargin: '240px' },
  )
  awaited.set(element, greet)
  observer.observe(element)
  return () => observer?.unobserve(element)
}
