/** Which columns of a long strip exist: those on the screen, and as many on either side as a finger can bring there. */
export interface Columns {
  first: number
  last: number
}

const clamp = (place: number, count: number) => Math.max(0, Math.min(count - 1, place))

export const inSight = (front: number, visible: number, count: number): Columns => ({
  first: clamp(front, count),
  last: clamp(front + visible - 1, count),
})

export const inReach = (front: number, visible: number, count: number): Columns => ({
  first: clamp(front - visible, count),
  last: clamp(front + 2 * visible - 1, count),
})

export const holds = (columns: Columns, { first, last }: Columns) =>
  columns.first <= first && columns.last >= last

/** What is to be seen must be there at once; the rest follows one column at a time, so that no frame waits for it. */
export function grow(now: Columns, seen: Columns, reach: Columns): Columns {
  const isElsewhere = now.first > seen.last + 1 || now.last < seen.first - 1
  const { first, last } = isElsewhere ? seen : now
  const needed = { first: Math.min(first, seen.first), last: Math.max(last, seen.last) }
  if (needed.last < reach.last) needed.last += 1
  else if (needed.first > reach.first) needed.first -= 1
  return { first: Math.max(needed.first, reach.first), last: Math.min(needed.last, reach.last) }
}
