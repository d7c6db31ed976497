import type { Point } from './geometry'

export interface Hop {
  from: Point
  to: Point
  controlY: number
}

/** A flight to the other edge that ends noticeably higher or lower than it began */
export function planBubbleHop(
  from: Point,
  toX: number,
  minY: number,
  maxY: number,
  random = Math.random,
): Hop {
  const range = Math.max(0, maxY - minY)
  let y = minY + range * random()
  if (Math.abs(y - from.y) < Math.min(40, range / 5)) y = from.y < (minY + maxY) / 2 ? maxY : minY
  const controlY = (from.y + y) / 2 + (random() - 0.5) * range * 0.65
  return { from, to: { x: toX, y }, controlY: Math.max(minY, Math.min(controlY, maxY)) }
}

/** `share`: how much of the flight's time has passed, from 0 to 1 */
export function bubbleHopPoint({ from, to, controlY }: Hop, share: number): Point {
  const done = (1 - Math.cos(Math.PI * Math.max(0, Math.min(1, share)))) / 2
  const remaining = 1 - done
  return {
    x: from.x * remaining + to.x * done,
    y: remaining ** 2 * from.y + 2 * remaining * done * controlY + done ** 2 * to.y,
  }
}
