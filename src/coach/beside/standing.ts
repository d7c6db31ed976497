import type { Bounds } from './geometry'

/**
 * Where the coach stands by himself: at an edge, on a line of the page, clear of whatever is read or pressed there. Where
 * the page leaves him no room he only looks in from its margin.
 */
export interface Stand {
  /** The lower end of his place */
  bottom: number
  /** What the page leaves him beside its edge, in pixels; null where there is room for all of him */
  room: number | null
  isOnLine: boolean
}

const STEP = 8
/** How far up the page he looks for a place */
const REACH_UP = 260
/** From the edge: wide enough for all of him, as he stands there half turned away */
const COLUMNS = [10, 26, 42, 56]
/** The page's own margin, which is always his */
export const LEAST_ROOM = 18
/** Between his feet and the lower end of his tail */
const TAIL = 14

function hasTextAt(element: Element, x: number, y: number): boolean {
  const range = document.createRange()
  return [...element.childNodes].some((node) => {
    if (node.nodeType !== Node.TEXT_NODE || !node.nodeValue?.trim()) return false
    range.selectNodeContents(node)
    return [...range.getClientRects()].some(
      ({ left, right, top, bottom }) =>
        x > left - STEP && x < right + STEP && y > top - STEP / 2 && y < bottom + STEP / 2,
    )
  })
}

/** His own place is free for him, and the top element is found many times faster than all that lie there. */
function lookingPastHim<T>(look: () => T): T {
  const own = document.querySelector<HTMLElement>('[data-coach-bubble] > span')
  own?.style.setProperty('pointer-events', 'none')
  try {
    return look()
  } finally {
    own?.style.removeProperty('pointer-events')
  }
}

/** A row that is pressed as a whole can be pressed beside him. */
function isTaken(element: Element, x: number, y: number): boolean {
  if (element.closest('svg, canvas, img, video, input, textarea')) return true
  const pressed = element.closest('button, a, label, summary')
  if (pressed && pressed.clientWidth < innerWidth / 2) return true
  const isDrawn = !element.childElementCount && !element.textContent?.trim() && element.clientHeight < 200
  return isDrawn || hasTextAt(element, x, y)
}

/** As large as his longest note */
const NOTE = { width: 78, height: 27 }

/** Where a note of his hides nothing: over his head, else beside him; null where it would. */
export function findNotePlace(
  side: 'left' | 'right',
  body: { left: number; right: number; top: number; bottom: number },
): 'above' | 'beside' | null {
  function isFree(x: number, y: number) {
    for (let down = 0; down <= NOTE.height; down += STEP)
      for (let across = 0; across <= NOTE.width; across += 2 * STEP) {
        const element = document.elementFromPoint(x + across, y + down)
        if (element && element !== document.documentElement && isTaken(element, x + across, y + down))
          return false
      }
    return true
  }
  const isLeft = side === 'left'
  const above = isLeft ? body.left : body.right - NOTE.width
  const beside = isLeft ? body.right : body.left - NOTE.width
  return lookingPastHim(() => {
    if (isFree(above, body.top - NOTE.height)) return 'above'
    return isFree(beside, body.bottom - TAIL - NOTE.height) ? 'beside' : null
  })
}

function* linesOf(element: Element | null) {
  for (let around = element; around && around !== document.body; around = around.parentElement) {
    const { borderTopWidth, borderBottomWidth } = getComputedStyle(around)
    const { top, bottom } = around.getBoundingClientRect()
    if (borderTopWidth !== '0px') yield top
    if (borderBottomWidth !== '0px') yield bottom
  }
}

/** Where he stands he can stay: a quicker look than for a new place. */
export function canStay(
  side: 'left' | 'right',
  { bottom, room, isOnLine }: Stand,
  height: number,
  bounds: Bounds,
) {
  if (room !== null) return false
  const now = findStand(side, bottom, height, bounds, 0)
  return now.room === null && now.isOnLine === isOnLine
}

/** `lowest` is the lower end of his place, as high as he is. Looks at the page once, so not while it moves. */
export function findStand(
  side: 'left' | 'right',
  lowest: number,
  height: number,
  { top, left, right }: Bounds,
  reachUp = REACH_UP,
): Stand {
  const lines = new Set<number>()
  /** How far from the edge the first thing stands at that height; null if far enough */
  function roomAt(y: number): number | null {
    for (const [place, column] of COLUMNS.entries()) {
      const x = side === 'left' ? left + column : right - column
      const element = document.elementFromPoint(x, y)
      if (element && element !== document.documentElement && isTaken(element, x, y))
        return Math.max(LEAST_ROOM, COLUMNS[place - 1] ?? 0)
      if (column === COLUMNS.at(-1)) for (const line of linesOf(element)) lines.add(line)
    }
    return null
  }

  const highest = Math.max(top, lowest - reachUp - height)
  /** Where a free stretch that is high enough for him ends */
  const ends: number[] = []
  let freeFrom = highest
  let least = Infinity
  lookingPastHim(() => {
    for (let y = highest; y <= lowest; y += STEP) {
      const room = roomAt(y)
      if (room !== null) freeFrom = y + STEP
      else if (y - freeFrom >= height - TAIL) ends.push(y)
      if (y > lowest - height) least = Math.min(least, room ?? Infinity)
    }
  })
  const onLine = [...lines]
    .filter((line) => ends.some((end) => Math.abs(end - line) <= STEP))
    .sort((one, other) => other - one)[0]
  if (onLine !== undefined) return { bottom: onLine + TAIL, room: null, isOnLine: true }
  const end = ends.at(-1)
  return end === undefined
    ? { bottom: lowest, room: Math.min(least, height / 2), isOnLine: false }
    : { bottom: end, room: null, isOnLine: false }
}
