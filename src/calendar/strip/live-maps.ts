import { onAccountChange } from '@/lib/session'

/** The strip's maps, each as the function that removes it */
export const liveMaps = new Set<() => void>()
export const MAX_LIVE_MAPS = 12

/** The drawings of removed maps, to be used again when their week is shown again */
const drawn = new Map<string, HTMLCanvasElement>()
const MAX_DRAWN = 60
onAccountChange(() => drawn.clear())

export function cacheMapPicture(key: string, picture: HTMLCanvasElement) {
  drawn.set(key, picture)
  if (drawn.size > MAX_DRAWN) drawn.delete(drawn.keys().next().value!)
}

/** Takes the picture out of the cache, because a canvas can only be in one place of the page. */
export function takeMapPicture(key: string): HTMLCanvasElement | undefined {
  const picture = drawn.get(key)
  drawn.delete(key)
  return picture
}

const PATIENCE_MS = 350
const waiting = new Set<() => void>()
let timer: ReturnType<typeof setTimeout> | undefined

/**
 * Waits until no strip is moving. All maps are then added and removed together, so that the page is painted less often.
 */
export function runOnceStripsRest(follow: () => void) {
  waiting.add(follow)
  clearTimeout(timer)
  timer = setTimeout(() => {
    if (document.querySelector('[data-strip][data-moving]')) return runOnceStripsRest(follow)
    const all = [...waiting]
    waiting.clear()
    for (const each of all) each()
  }, PATIENCE_MS)
}
export const cancelStripWait = (follow: () => void) => waiting.delete(follow)
