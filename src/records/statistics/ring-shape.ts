import type { RingCell } from './ring-calendar'

/** The geometry of the ring calendar, in a box of 340 × 340. */

export const RING_BOX = 340
const CENTRE = RING_BOX / 2
const INNER = 26
const OUTER = 132
const WEEKDAY_RADIUS = 150
const SECTOR = (2 * Math.PI) / 7

const point = (radius: number, angle: number): string =>
  `${(CENTRE + radius * Math.cos(angle)).toFixed(2)} ${(CENTRE + radius * Math.sin(angle)).toFixed(2)}`

/** The outline of a cell, or of its inner part if `share` is below 1 */
export function cellPath(
  { ring, weekday }: Pick<RingCell, 'ring' | 'weekday'>,
  rings: number,
  share = 1,
): string {
  const thickness = (OUTER - INNER) / rings
  const near = INNER + ring * thickness + 0.5
  const far = near + (thickness - 1) * share
  const from = weekday * SECTOR - Math.PI / 2 + 0.025
  const to = from + SECTOR - 0.05
  return `M ${point(far, from)} A ${far} ${far} 0 0 1 ${point(far, to)} L ${point(near, to)} A ${near} ${near} 0 0 0 ${point(near, from)} Z`
}

export function weekdayPosition(weekday: number): { x: number; y: number } {
  const angle = (weekday + 0.5) * SECTOR - Math.PI / 2
  return {
    x: CENTRE + WEEKDAY_RADIUS * Math.cos(angle),
    y: CENTRE + WEEKDAY_RADIUS * Math.sin(angle),
  }
}
