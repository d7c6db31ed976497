import type { LngLatPoint } from '../../coordinates'
import { lngLatToWorldPixel } from '../../world-pixels'
import { viewportOf, type Box, type Camera } from './camera'
import { pointWeights } from '../../thinning'

/**
 * A line in world units. Because a ten-hour run has up to 36,000 points, each zoom draws only those that make a visible
 * difference. The points' weights, which decide that, are calculated when they are first needed.
 */
export interface WorldLine extends Points {
  box: Box
  weights?: Float64Array
  thinned: Map<number, Points>
}

export interface Points {
  x: Float64Array
  y: Float64Array
}

/** A point that moves the line by less than this many pixels is left out. */
const INVISIBLE = 0.5

/** In degrees, about two metres: samples closer than that are within the error of a watch. */
const CLOSE = 2e-5

export function toWorldLine(points: readonly LngLatPoint[]): WorldLine {
  const x = new Float64Array(points.length)
  const y = new Float64Array(points.length)
  let count = 0
  let kept: LngLatPoint | undefined
  for (let index = 0; index < points.length; index++) {
    const point = points[index]!
    const isClose = kept && Math.abs(point[0] - kept[0]) < CLOSE && Math.abs(point[1] - kept[1]) < CLOSE
    if (isClose && index < points.length - 1) continue
    kept = point
    const place = lngLatToWorldPixel(point[0], point[1], 0)
    x[count] = place[0]
    y[count++] = place[1]
  }
  return lineThrough({ x: x.subarray(0, count), y: y.subarray(0, count) })
}

export function lineThrough({ x, y }: Points): WorldLine {
  const box = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }
  for (let at = 0; at < x.length; at++) {
    box.left = Math.min(box.left, x[at]!)
    box.right = Math.max(box.right, x[at]!)
    box.top = Math.min(box.top, y[at]!)
    box.bottom = Math.max(box.bottom, y[at]!)
  }
  return { x, y, box, thinned: new Map() }
}

export function pointsAt(line: WorldLine, zoom: number): Points {
  const level = Math.ceil(zoom)
  const known = line.thinned.get(level)
  if (known) return known
  const least = INVISIBLE / 2 ** level
  const weights = (line.weights ??= pointWeights(line.x, line.y))
  const isSeen = (_: number, index: number) => weights[index]! >= least
  const points = { x: line.x.filter(isSeen), y: line.y.filter(isSeen) }
  line.thinned.set(level, points)
  return points
}

/** In pixels; more than half the widest line */
const MARGIN = 24
/** Long lines are drawn in pieces of this many points, because the time for one stroke grows faster than its length. */
const PIECE = 150

export function isInView({ box }: { box: Box }, camera: Camera): boolean {
  const { scale, left, top } = viewportOf(camera)
  return (
    (box.right - left) * scale > -MARGIN &&
    (box.left - left) * scale < camera.width + MARGIN &&
    (box.bottom - top) * scale > -MARGIN &&
    (box.top - top) * scale < camera.height + MARGIN
  )
}

/** Draws the visible parts of the lines with the pen's current colour and width. */
export function strokeLines(pen: CanvasRenderingContext2D, lines: WorldLine[], camera: Camera) {
  const { width, height } = camera
  const { scale, left, top } = viewportOf(camera)
  let drawn = 0
  pen.beginPath()
  for (const line of lines) {
    if (!isInView(line, camera)) continue
    const { x, y } = pointsAt(line, camera.zoom)
    let beforeX = 0
    let beforeY = 0
    let fromX = 0
    let fromY = 0
    let fromSide = 0
    let isDown = false
    if (drawn > PIECE) {
      pen.stroke()
      pen.beginPath()
      drawn = 0
    }
    for (let index = 0; index < x.length; index++) {
      const toX = (x[index]! - left) * scale
      const toY = (y[index]! - top) * scale
      const side =
        (toX < -MARGIN ? 1 : toX > width + MARGIN ? 2 : 0) |
        (toY < -MARGIN ? 4 : toY > height + MARGIN ? 8 : 0)
      // A section that is entirely beyond one edge can't be visible.
      if (index && !(side & fromSide)) {
        if (!isDown) pen.moveTo(fromX, fromY)
        else if (drawn > PIECE) {
          pen.stroke()
          pen.beginPath()
          // Starts one point earlier, so that the pieces join smoothly.
          pen.moveTo(beforeX, beforeY)
          pen.lineTo(fromX, fromY)
          drawn = 0
        }
        pen.lineTo(toX, toY)
        isDown = true
        drawn++
      } else isDown = false
      beforeX = fromX
      beforeY = fromY
      fromX = toX
      fromY = toY
      fromSide = side
    }
  }
  pen.stroke()
}
