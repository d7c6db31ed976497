import { onAccountChange } from '@/lib/session'

/** The maps that are alive on the page, each by what takes it down. A browser has only so many canvases to give. */
export const liveMaps = new Set<() => void>()
export const MOST_LIVE_MAPS = 12

/** What a map has drawn stays a picture: who turns back to that week needs no map for it. */
const drawn = new Map<string, HTMLCanvasElement>()
const MOST_DRAWN = 60
onAccountChange(() => drawn.clear())

export function keepDrawn(key: string, picture: HTMLCanvasElement) {
  drawn.set(key, picture)
  if (drawn.size > MOST_DRAWN) drawn.delete(drawn.keys().next().value!)
}

/** A canvas stands in one place at a time. */
export function takeDrawn(key: string): HTMLCanvasElement | undefined {
  const picture = drawn.get(key)
  drawn.delete(key)
  return picture
}

const PATIENCE = 350
const waiting = new Set<() => void>()
let timer: ReturnType<typeof setTimeout> | undefined

/** Maps neither come nor go while a strip moves, and then all at once: the page around them is painted once. */
export function onceAtRest(follow: () => void) {
  waiting.add(follow)
  clearTimeout(timer)
  timer = setTimeout(() => {
    if (document.querySelector('[data-strip][data-moving]')) return onceAtRest(follow)
    const all = [...waiting]
    waiting.clear()
    for (const each of all) each()
  }, PATIENCE)
}
export const dontWait = (follow: () => void) => waiting.delete(follow)
