import type { LngLatPoint } from '../../coordinates'
import { lngLatToWorldPixel } from '../../world-pixels'
import type { MapMarker } from '../map'
import type { Box } from './camera'
import type { MapTheme } from './ink'
import { pointsAt, type Points } from './line'
import { lapMarkSize, markSizeOf } from './mark-looks'
import { distanceToSegment } from '../../thinning'
import type { Track } from './track'

type Direction = { x: number; y: number }

/** A marker or a text on the map */
export interface Mark {
  kind: MapMarker['kind'] | 'centre' | 'place'
  x: number
  y: number
  text: string
  color: string
}

/** `right` and `down` are the offset of its centre from its position, in pixels. */
export interface PlacedMark extends Mark {
  right: number
  down: number
  width: number
  height: number
}

export function toMark(kind: Mark['kind'], position: LngLatPoint, text = '', color = ''): Mark {
  const [x, y] = lngLatToWorldPixel(...position, 0)
  return { kind, x, y, text, color }
}

/** Marks are placed in this order. From `label` on, a mark that finds no free space is left out. */
const ORDER: Mark['kind'][] = ['start', 'end', 'centre', 'label', 'lap', 'km', 'place']
const BESIDE: Mark['kind'][] = ['label', 'km']
/** Pixels between a route and the text beside it */
const CLEARANCE = 5
/** The smallest distance between two kilometre numbers, in pixels */
const MIN_KM_GAP = 80

/**
 * Finds positions for the marks at this zoom. They stay valid while the map moves. The marks in `already` keep theirs,
 * and are returned as well.
 */
export function placeMarks(
  marks: Mark[],
  tracks: Track[],
  zoom: number,
  ink: MapTheme,
  pen: CanvasRenderingContext2D,
  already: readonly PlacedMark[] = [],
): PlacedMark[] {
  const scale = 2 ** zoom
  const lines = tracks.map(({ line }) => pointsAt(line, Math.min(16, zoom - 1)))
  const halfRoute = Math.max(0, ...tracks.map(({ width }) => width / 2))
  /** The discs of laps are wider than the line below them. */
  const halfLine = marks.some(({ kind }) => kind === 'lap') ? lapMarkSize(ink) / 2 : halfRoute
  const middle = middleOf(lines)
  const placed = [...already]
  const step = kmStep(
    marks.filter(({ kind }) => kind === 'km'),
    scale,
  )

  const boxOf = ({ x, y, right, down, width, height }: PlacedMark, room: number): Box => ({
    left: x + (right - width / 2 - room) / scale,
    right: x + (right + width / 2 + room) / scale,
    top: y + (down - height / 2 - room) / scale,
    bottom: y + (down + height / 2 + room) / scale,
  })
  const isFree = (mark: PlacedMark) =>
    placed.every((other) => !overlap(boxOf(mark, 1), boxOf(other, 1))) &&
    (mark.kind === 'lap' ||
      lines.every((line) => !crosses(line, boxOf(mark, halfRoute + (mark.kind === 'place' ? 8 : 0)))))

  for (const mark of ORDER.flatMap((kind) => marks.filter((mark) => mark.kind === kind))) {
    if (mark.kind === 'km' && Number(mark.text) % step) continue
    const [width, height] = markSizeOf(mark, ink, pen)
    const here = { ...mark, right: 0, down: 0, width, height }
    if (['start', 'end', 'centre'].includes(mark.kind)) {
      placed.push(here)
      continue
    }
    const ways = BESIDE.includes(mark.kind) ? sidesOf(mark, lines, middle) : [{ x: 0, y: 0 }]
    const spots = ways.map((way) => {
      const away = halfLine + CLEARANCE + Math.abs((way.x * width) / 2) + Math.abs((way.y * height) / 2)
      return { ...here, right: way.x * away, down: way.y * away }
    })
    const free = spots.find(isFree)
    if (free) placed.push(free)
  }
  return placed
}

/**
 * Which kilometres get a number: 1 for all, 2 for every second, 5 for every fifth, … Fewer get one if the numbers would
 * be too close to each other, also on laps and out-and-back routes.
 */
function kmStep(kilometres: Mark[], scale: number): number {
  const isRoomy = (step: number) => {
    const shown = kilometres.filter(({ text }) => Number(text) % step === 0)
    return shown.every((one, at) =>
      shown.slice(0, at).every((other) => Math.hypot(one.x - other.x, one.y - other.y) * scale > MIN_KM_GAP),
    )
  }
  return [1, 2, 5, 10, 20].find(isRoomy) ?? 50
}

function middleOf(lines: Points[]): Direction {
  let [left, right, top, bottom] = [Infinity, -Infinity, Infinity, -Infinity]
  for (const { x, y } of lines) {
    for (let at = 0; at < x.length; at++) {
      left = Math.min(left, x[at]!)
      right = Math.max(right, x[at]!)
      top = Math.min(top, y[at]!)
      bottom = Math.max(bottom, y[at]!)
    }
  }
  return { x: (left + right) / 2, y: (top + bottom) / 2 }
}

/**
 * Directions away from the route, the best first: at right angles and away from the route's centre, so that numbers are
 * outside a loop.
 */
function sidesOf(mark: Mark, lines: Points[], middle: Direction): Direction[] {
  let nearest = Infinity
  let along = { x: 1, y: 0 }
  for (const { x, y } of lines) {
    for (let at = 1; at < x.length; at++) {
      const distance = distanceToSegment(mark.x, mark.y, x[at - 1]!, y[at - 1]!, x[at]!, y[at]!)
      if (distance >= nearest) continue
      nearest = distance
      along = { x: x[at]! - x[at - 1]!, y: y[at]! - y[at - 1]! }
    }
  }
  const angle = Math.atan2(along.x, -along.y)
  const isOutward = (mark.x - middle.x) * Math.cos(angle) + (mark.y - middle.y) * Math.sin(angle) >= 0
  return [0, 180, 35, -35, 145, -145].map((turn) => {
    const direction = angle + ((turn + (isOutward ? 0 : 180)) * Math.PI) / 180
    return { x: Math.cos(direction), y: Math.sin(direction) }
  })
}

const overlap = (one: Box, other: Box) =>
  one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom

function crosses({ x, y }: Points, { left, top, right, bottom }: Box): boolean {
  for (let at = 1; at < x.length; at++) {
    const [fromX, fromY, toX, toY] = [x[at - 1]!, y[at - 1]!, x[at]!, y[at]!]
    if (Math.max(fromX, toX) < left || Math.min(fromX, toX) > right) continue
    if (Math.max(fromY, toY) < top || Math.min(fromY, toY) > bottom) continue
    const side = (cornerX: number, cornerY: number) =>
      Math.sign((toX - fromX) * (cornerY - fromY) - (toY - fromY) * (cornerX - fromX))
    const sides = [side(left, top), side(right, top), side(left, bottom), side(right, bottom)]
    if (!sides.every((value) => value === sides[0])) return true
  }
  return false
}
