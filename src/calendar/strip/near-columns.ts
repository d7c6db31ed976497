import { clamp } from '@/lib/checks'

/** Which columns of a long strip exist: those on the screen, and as many on either side as a finger can bring there. */
export interface Columns {
  first: number
  last: number
}

const nearest = (place: number, count: number) => clamp(place, 0, Math.max(0, count - 1))

export const inSight = (front: number, visible: number, count: number): Columns => ({
  first: nearest(front, count),
  last: nearest(front + visible - 1, count),
})

export const inReach = (front: number, visible: number, count: number): Columns => ({
  first: nearest(front - visible, count),
  last: nearest(front + 2 * visible - 1, count),
})

export const holds = (columns: Columns, { first, last }: Columns) =>
  columns.first <= first && columns.last >= last

/** More than these would be felt in one frame; each further frame paints the whole strip. */
const AT_ONCE = 3

/** What is to be seen must be there at once; the rest follows a few columns at a time, so that no frame waits for it. */
export function grow(now: Columns, seen: Columns, reach: Columns): Columns {
  const isElsewhere = now.first > seen.last + 1 || now.last < seen.first - 1
  const { first, last } = isElsewhere ? seen : now
  const needed = { first: Math.min(first, seen.first), last: Math.max(last, seen.last) }
  if (needed.last < reach.last) needed.last += AT_ONCE
  else if (needed.first > reach.first) needed.first -= AT_ONCE
  return { first: Math.max(needed.first, reach.first), last: Math.min(needed.last, reach.last) }
}
