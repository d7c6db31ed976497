import type { Bounds } from './geometry'
import { surroundingsIn } from './surroundings'

/**
 * Where the coach stands if the runner hasn't put him anywhere, or after a flight: at an edge, on a line of the page if
 * possible, and where he covers no text. If there is no room, he only looks in from the edge.
 */
export interface StandingPosition {
  /** The lower end of his drawing */
  bottom: number
  /** How far he may look in from the edge, in pixels; null if there is room for all of him */
  room: number | null
  isOnLine: boolean
}

const STEP = 8
/** How far above `lowest` he looks for a place */
const REACH_UP = 260
/** The distances from the edge that are examined; the last is about as far as he reaches. */
const COLUMNS = [10, 26, 42, 56]
/** At least so many px of the coach look in from the edge, because the page's margin always has room for them. */
export const MIN_ROOM = 18
/** Between his feet and the lower end of his tail */
const TAIL = 14

/** In rem; `inset` is the distance between a note above him and the edge of the screen. */
const NOTE = { width: 5.7, height: 1.8, inset: 0.25 }

/** Where his note would hide nothing: above his head, or else beside him; null if there is no such place */
export function findNoteSide(side: 'left' | 'right', body: Bounds): 'above' | 'beside' | null {
  const rem = parseFloat(getComputedStyle(document.documentElement).fontSize)
  const [width, height, inset] = [NOTE.width * rem, NOTE.height * rem, NOTE.inset * rem]
  const isFree = (left: number, bottom: number) =>
    !surroundingsIn({ left, bottom, right: left + width, top: bottom - height }).taken.length
  const isLeft = side === 'left'
  if (isFree(isLeft ? body.left + inset : body.right - inset - width, body.top)) return 'above'
  return isFree(isLeft ? body.right : body.left - width, body.bottom - TAIL) ? 'beside' : null
}

/**
 * Whether he has room where he is, and no line has appeared or vanished under his feet. Quicker than looking for a new
 * place.
 */
export function canStay(
  side: 'left' | 'right',
  { bottom, room, isOnLine }: StandingPosition,
  height: number,
  bounds: Bounds,
) {
  if (room !== null) return false
  const now = findStandingPosition(side, bottom, height, bounds, 0)
  return now.room === null && now.isOnLine === isOnLine
}

/**
 * `lowest` is the lower end of the area that is searched. Measures the page's layout, so it shouldn't be called while
 * the page scrolls.
 */
export function findStandingPosition(
  side: 'left' | 'right',
  lowest: number,
  height: number,
  { top, left, right }: Bounds,
  reachUp = REACH_UP,
): StandingPosition {
  const highest = Math.max(top, lowest - reachUp - height)
  const farthest = COLUMNS.at(-1)!
  const around = surroundingsIn({
    top: highest,
    bottom: lowest,
    left: side === 'left' ? left : right - farthest,
    right: side === 'left' ? left + farthest : right,
  })
  const xOf = (column: number) => (side === 'left' ? left + column : right - column)
  const spans = (x: number) => (thing: { left: number; right: number }) => thing.left <= x && thing.right >= x
  const things = COLUMNS.map((column) => around.taken.filter(spans(xOf(column))))

  /** How far he may look in at the height `y`; null if there is room for all of him */
  function roomAt(y: number): number | null {
    const first = things.findIndex((there) => there.some((thing) => thing.top <= y && thing.bottom >= y))
    return first < 0 ? null : Math.max(MIN_ROOM, COLUMNS[first - 1] ?? 0)
  }

  /** Where he could stand: the space above is free. */
  const ends: number[] = []
  let freeFrom = highest
  let least = Infinity
  for (let y = highest; y <= lowest; y += STEP) {
    const room = roomAt(y)
    if (room !== null) freeFrom = y + STEP
    else if (y - freeFrom >= height - TAIL) ends.push(y)
    if (y > lowest - height) least = Math.min(least, room ?? Infinity)
  }
  const onLine = around.lines
    .filter(spans(xOf(farthest)))
    .map(({ y }) => y)
    .filter((line) => ends.some((end) => Math.abs(end - line) <= STEP))
    .sort((one, other) => other - one)[0]
  if (onLine !== undefined) return { bottom: onLine + TAIL, room: null, isOnLine: true }
  const end = ends.at(-1)
  return end === undefined
    ? { bottom: lowest, room: Math.min(least, height / 2), isOnLine: false }
    : { bottom: end, room: null, isOnLine: false }
}
