import { lineThrough, type Points, type WorldLine } from './line'

/**
 * Water is drawn as on engraved maps, with lines that follow the shores, farther apart towards the middle. Zooming in
 * adds more of them.
 */
interface WaterLine {
  /** Calculated when it is first needed */
  line(): WorldLine
  /** 0 at the shore, 1 at the innermost line */
  depth: number
  /** The usual distance in world units to the nearest line that shows at a lower zoom; infinite at the shore */
  gap: number
}

export interface Water {
  outline: Points
  lines: WaterLine[]
}

const STEPS = 16

/** A line's distance from the shore, as a share of the distance to the middle */
const shareAt = (step: number) => 0.28 * (step / STEPS) + 0.58 * (step / STEPS) ** 2

/** No line is farther than `widest` from the shore, in world units. */
export function engraveWater(shores: Points[], widest: number): Water {
  const x: number[] = []
  const y: number[] = []
  const spans = shores.map((shore, index) => {
    const from = x.length
    // The second bank is reversed, so that both make one outline.
    x.push(...(index % 2 ? [...shore.x].reverse() : shore.x))
    y.push(...(index % 2 ? [...shore.y].reverse() : shore.y))
    return { from, to: x.length - 1 }
  })
  const outline = { x: Float64Array.from(x), y: Float64Array.from(y) }
  return { outline, lines: spans.flatMap(({ from, to }) => engraveShore(outline, from, to, widest)) }
}

function engraveShore(outline: Points, from: number, to: number, widest: number): WaterLine[] {
  const { x, y } = outline
  const turn = Math.sign(areaOf(outline))
  const isClosed = x[from] === x[to] && y[from] === y[to]
  const towardsMiddle = Array.from({ length: to - from + 1 }, (_, index) => {
    const at = from + index
    const before = at > from ? at - 1 : isClosed ? to - 1 : at
    const after = at < to ? at + 1 : isClosed ? from + 1 : at
    const [east, south] = [x[after]! - x[before]!, y[after]! - y[before]!]
    const length = Math.hypot(east, south) || 1
    const inward = { x: (-south / length) * turn, y: (east / length) * turn }
    const middle = Math.min(widest, roomFrom(outline, at, inward) / 2)
    return { x: inward.x * middle, y: inward.y * middle, middle }
  })
  const usual = towardsMiddle.map(({ middle }) => middle).sort((one, other) => one - other)[(to - from) >> 1]!
  return Array.from({ length: STEPS + 1 }, (_, step) => {
    const share = shareAt(step)
    // Lines appear in stages while the map is zoomed in: each stage puts one between every two that are there.
    const earlier = step - (step & -step)
    let line: WorldLine | undefined
    return {
      line: () =>
        (line ??= lineThrough({
          x: Float64Array.from(towardsMiddle, (way, index) => x[from + index]! + way.x * share),
          y: Float64Array.from(towardsMiddle, (way, index) => y[from + index]! + way.y * share),
        })),
      depth: step / STEPS,
      gap: step ? (share - shareAt(earlier)) * usual : Infinity,
    }
  })
}

/** The sign tells whether the outline runs clockwise. */
function areaOf({ x, y }: Points): number {
  let area = 0
  for (let index = 0, last = x.length - 1; index < x.length; last = index++) {
    area += x[last]! * y[index]! - x[index]! * y[last]!
  }
  return area
}

/**
 * The distance from a point of the outline across the water to the other side. Creates no arrays or objects, because the
 * loop runs for each pair of points.
 */
function roomFrom({ x, y }: Points, at: number, way: { x: number; y: number }): number {
  let nearest = Infinity
  for (let index = 0, last = x.length - 1; index < x.length; last = index++) {
    const edgeX = x[index]! - x[last]!
    const edgeY = y[index]! - y[last]!
    const toX = x[last]! - x[at]!
    const toY = y[last]! - y[at]!
    const slant = way.x * edgeY - way.y * edgeX
    const distance = (toX * edgeY - toY * edgeX) / slant
    const alongEdge = (toX * way.y - toY * way.x) / slant
    if (alongEdge >= 0 && alongEdge <= 1 && distance > 1e-7) nearest = Math.min(nearest, distance)
  }
  return nearest
}
