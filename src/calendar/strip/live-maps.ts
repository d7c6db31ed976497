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
