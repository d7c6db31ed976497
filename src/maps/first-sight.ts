type Greet = (size: number) => void

const awaited = new WeakMap<Element, Greet>()
const USUAL_SIZE = 240
let observer: IntersectionObserver | null = null

/** Tells once that an element comes near the screen, and its smaller side there. The answer stops waiting for it. */
export function onFirstSight(element: Element, greet: Greet): () => void {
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
