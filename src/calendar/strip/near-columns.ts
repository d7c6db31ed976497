import { clamp } from '@/lib/checks'

/**
 * Chooses which columns of a long strip are in the page: those on the screen, and as many on either side as one drag can
 * reveal.
 */

export interface ColumnRange {
  first: number
  last: number
}

const nearest = (place: number, count: number) => clamp(place, 0, Math.max(0, count - 1))

export const columnsOnScreen = (front: number, visible: number, count: number): ColumnRange => ({
  first: nearest(front, count),
  last: nearest(front + visible - 1, count),
})

export const columnsWithinDrag = (front: number, visible: number, count: number): ColumnRange => ({
  first: nearest(front - visible, count),
  last: nearest(front + 2 * visible - 1, count),
})

export const containsColumns = (columns: ColumnRange, { first, last }: ColumnRange) =>
  columns.first <= first && columns.last >= last

/** More columns would make a frame late; fewer would need more frames, each of which paints the whole strip. */
const AT_ONCE = 3

/** Adds all columns on the screen at once. Others stay only if they adjoin these and are within reach. */
export function addVisibleColumns(now: ColumnRange, seen: ColumnRange, reach: ColumnRange): ColumnRange {
  const isElsewhere = now.first > seen.last + 1 || now.last < seen.first - 1
  const { first, last } = isElsewhere ? seen : now
  return {
    first: Math.max(Math.min(first, seen.first), reach.first),
    last: Math.min(Math.max(last, seen.last), reach.last),
  }
}

/** Adds the other columns within reach, a few at a time, so that frames aren't late. */
export function addNearbyColumns(now: ColumnRange, seen: ColumnRange, reach: ColumnRange): ColumnRange {
  const { first, last } = addVisibleColumns(now, seen, reach)
  if (last < reach.last) return { first, last: Math.min(last + AT_ONCE, reach.last) }
  return { first: Math.max(first - AT_ONCE, reach.first), last }
}
