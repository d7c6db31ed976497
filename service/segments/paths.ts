import type { Point } from '../runs/city.ts'

/** A line on the ground, as points at even distances, so that any place on it is found at once. */
export interface Path {
  length: number
  spacing: number
  points: readonly Point[]
}

const SPACING = 10
/** At least so many points, so that a running track stays round */
const MIN = 100

export function pointOn({ points, spacing }: Path, metres: number): Point {
  const place = Math.max(0, Math.min(points.length - 1, metres / spacing))
  const before = Math.min(Math.floor(place), points.length - 2)
  const [[east, north], [nextEast, nextNorth]] = [points[before]!, points[before + 1]!]
  const share = place - before
  return [east + (nextEast - east) * share, north + (nextNorth - north) * share]
}

export function pathAlong(length: number, pointAt: (metres: number) => Point): Path {
  const count = Math.max(MIN, Math.ceil(length / SPACING))
  const spacing = length / count
  return {
    length,
    spacing,
    points: Array.from({ length: count + 1 }, (_, place) => pointAt(place * spacing)),
  }
}

export const distanceBetween = ([east, north]: Point, [otherEast, otherNorth]: Point) =>
  Math.hypot(east - otherEast, north - otherNorth)

/** @param given the metres at which each point was reached; by default they are measured in straight lines. */
export function pathThrough(points: readonly Point[], given?: readonly number[]): Path {
  const metres = given ?? [0]
  if (!given)
    for (const [index, point] of points.slice(1).entries())
      (metres as number[]).push(metres[index]! + distanceBetween(point, points[index]!))
  const start = metres[0]!
  let next = 1
  return pathAlong(metres.at(-1)! - start, (at) => {
    while (next < points.length - 1 && metres[next]! - start < at) next++
    const [[east, north], [toEast, toNorth]] = [points[next - 1]!, points[next]!]
    const share = Math.min(1, (at + start - metres[next - 1]!) / (metres[next]! - metres[next - 1]! || 1))
    return [east + (toEast - east) * share, north + (toNorth - north) * share]
  })
}

export const pathSection = (path: Path, from: number, to: number) =>
  pathAlong(to - from, (metres) => pointOn(path, from + metres))

export const reversed = ({ points, ...path }: Path): Path => ({ ...path, points: [...points].reverse() })

// ---- Finding a way on a path ----

export interface Span {
  from: number
  to: number
}

/** Runs along the same street may be so many metres apart, because of different pavements and inexact watches. */
const BESIDE = 35
/** The share by which a watch may be wrong about a distance */
const STRETCH = 0.08

/** The metres at which the path passes the place, searched for near the point with this index */
function passing(path: Path, index: number, place: Point): number {
  const [before, after] = [Math.max(0, index - 1), Math.min(path.points.length - 1, index + 1)]
  let nearest = { metres: index * path.spacing, distance: distanceBetween(path.points[index]!, place) }
  for (let at = before * path.spacing; at <= after * path.spacing; at += 1) {
    const distance = distanceBetween(pointOn(path, at), place)
    if (distance < nearest.distance) nearest = { metres: at, distance }
  }
  return nearest.metres
}

/** The indices at which the path is nearest to a place, each time that it comes by */
function visits({ points }: Path, place: Point, within: number, from = 0, to = points.length - 1): number[] {
  const found: number[] = []
  let best = within
  let at = -1
  for (let index = from; index <= to; index++) {
    const distance = distanceBetween(points[index]!, place)
    if (distance < best) [best, at] = [distance, index]
    else if (at >= 0 && distance >= within) {
      found.push(at)
      ;[best, at] = [within, -1]
    }
  }
  return at >= 0 ? [...found, at] : found
}

/** The share of the way that this part of the path follows, from 0 to 1 */
function coverage(path: Path, { from, to }: Span, way: Path, within: number): number {
  const steps = Math.max(8, Math.min(60, Math.round(way.length / 50)))
  let beside = 0
  for (let step = 0; step <= steps; step++) {
    const share = step / steps
    const place = pointOn(way, share * way.length)
    if (distanceBetween(pointOn(path, from + share * (to - from)), place) <= within) beside++
  }
  return beside / (steps + 1)
}

const MIN_COVERAGE = 0.9

/** Every time that the path leads over the whole way, from its start to its end and without a short cut */
export function findPasses(path: Path, way: Path): Span[] {
  const within = Math.min(BESIDE, way.length / 6)
  const [start, end] = [way.points[0]!, way.points.at(-1)!]
  return visits(path, start, within).flatMap((index) => {
    const from = passing(path, index, start)
    const [earliest, latest] = [1 - STRETCH, 1 + STRETCH].map((share) =>
      Math.round((from + way.length * share) / path.spacing),
    ) as [number, number]
    const last = path.points.length - 1
    if (earliest > last) return []
    const arrival = visits(path, end, within, earliest, Math.min(last, latest))[0]
    if (arrival === undefined) return []
    const span = { from, to: passing(path, arrival, end) }
    return coverage(path, span, way, within) >= MIN_COVERAGE ? [span] : []
  })
}
