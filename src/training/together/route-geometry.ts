import { clamp } from '@/lib/checks'
import { METRES_PER_DEGREE } from '@/maps/distance'
import type { TrackPoint } from '@/maps/polyline'
import { distanceToSegment } from '@/maps/thinning'

/** How much two routes have in common, without comparing each point of one with each point of the other. */

/** All lengths are in metres. */
const ROUTES = {
  /** How close points must be, as a share of the larger route's extent; limited to `nearest` and `farthest` */
  nearRatio: 0.04,
  nearest: 100,
  farthest: 300,
  /** A track with a smaller extent isn't a route. */
  minMetres: 60,
  samples: 64,
}

/** Metres east and north of the route's first point */
type Position = readonly [x: number, y: number]

export interface RouteGeometry {
  positionOf: (point: TrackPoint) => Position
  /** Of the route's bounding box, in metres */
  diagonal: number
  south: number
  north: number
  west: number
  east: number
  /** At equal distances along the route */
  samples: readonly TrackPoint[]
  /**
   * For each cell of a grid, the pieces of the route that may cross it. A piece is given by the index of its end in
   * `positions`.
   */
  cells: ReadonlyMap<number, readonly number[]>
  positions: readonly Position[]
}

const CELL = ROUTES.farthest
const cellAt = (metres: number) => Math.floor(metres / CELL)
const cellKey = (column: number, row: number) => column * 1e6 + row

function cellsOf(positions: readonly Position[]) {
  const cells = new Map<number, number[]>()
  for (let end = 1; end < positions.length; end += 1) {
    const from = positions[end - 1]!
    const to = positions[end]!
    const lastColumn = cellAt(Math.max(from[0], to[0]))
    const lastRow = cellAt(Math.max(from[1], to[1]))
    for (let column = cellAt(Math.min(from[0], to[0])); column <= lastColumn; column += 1) {
      for (let row = cellAt(Math.min(from[1], to[1])); row <= lastRow; row += 1) {
        const key = cellKey(column, row)
        const there = cells.get(key)
        if (there) there.push(end)
        else cells.set(key, [end])
      }
    }
  }
  return cells
}

function samplesOf(track: readonly TrackPoint[], positions: readonly Position[]): TrackPoint[] {
  const lengths = positions.map(([x, y], at) =>
    at ? Math.hypot(x - positions[at - 1]![0], y - positions[at - 1]![1]) : 0,
  )
  const whole = lengths.reduce((sum, length) => sum + length, 0)
  const samples: TrackPoint[] = []
  let [at, before] = [1, 0]
  for (let sample = 0; sample < ROUTES.samples; sample += 1) {
    const wanted = (whole * sample) / (ROUTES.samples - 1)
    while (at < track.length - 1 && before + lengths[at]! < wanted) before += lengths[at++]!
    const share = lengths[at] ? clamp((wanted - before) / lengths[at]!, 0, 1) : 0
    const [from, to] = [track[at - 1]!, track[at]!]
    samples.push([from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share])
  }
  return samples
}

/** Null if the track is too small to be a route */
export function routeGeometry(track: readonly TrackPoint[]): RouteGeometry | null {
  if (track.length < 2) return null
  const [latitude, longitude] = track[0]!
  const perLongitude = Math.cos((latitude * Math.PI) / 180) * METRES_PER_DEGREE
  const positionOf = ([north, east]: TrackPoint): Position => [
    (east - longitude) * perLongitude,
    (north - latitude) * METRES_PER_DEGREE,
  ]
  let [south, north, west, east] = [latitude, latitude, longitude, longitude]
  for (const [lat, lng] of track) {
    south = Math.min(south, lat)
    north = Math.max(north, lat)
    west = Math.min(west, lng)
    east = Math.max(east, lng)
  }
  const diagonal = Math.hypot((east - west) * perLongitude, (north - south) * METRES_PER_DEGREE)
  if (diagonal < ROUTES.minMetres) return null
  const positions = track.map(positionOf)
  const samples = samplesOf(track, positions)
  return { positionOf, diagonal, south, north, west, east, samples, cells: cellsOf(positions), positions }
}

function isNear(point: TrackPoint, { positionOf, cells, positions }: RouteGeometry, metres: number): boolean {
  const position = positionOf(point)
  const isThere = (end: number) =>
    distanceToSegment(
      position[0],
      position[1],
      positions[end - 1]![0],
      positions[end - 1]![1],
      positions[end]![0],
      positions[end]![1],
    ) <= metres
  const column = cellAt(position[0])
  const row = cellAt(position[1])
  // Most points near the route share a cell with it.
  if (cells.get(cellKey(column, row))?.some(isThere)) return true
  for (let x = column - 1; x <= column + 1; x += 1) {
    for (let y = row - 1; y <= row + 1; y += 1) {
      const isOwn = x === column && y === row
      if (!isOwn && cells.get(cellKey(x, y))?.some(isThere)) return true
    }
  }
  return false
}

const shareNear = ({ samples }: RouteGeometry, other: RouteGeometry, metres: number) =>
  samples.filter((point) => isNear(point, other, metres)).length / samples.length

function areBoxesNear(one: RouteGeometry, other: RouteGeometry): boolean {
  const north = ROUTES.farthest / METRES_PER_DEGREE
  const farthest = Math.max(
    ...[one, other].flatMap((route) => [Math.abs(route.south), Math.abs(route.north)]),
  )
  const east = north / Math.cos((Math.min(farthest, 89) * Math.PI) / 180)
  return (
    one.south - north <= other.north &&
    other.south - north <= one.north &&
    one.west - east <= other.east &&
    other.west - east <= one.east
  )
}

/** How much of each route lies along the other, 0 to 1; the smaller of the two */
export function routeOverlap(one: RouteGeometry, other: RouteGeometry): number {
  if (!areBoxesNear(one, other)) return 0
  const extent = Math.max(one.diagonal, other.diagonal)
  const metres = clamp(extent * ROUTES.nearRatio, ROUTES.nearest, ROUTES.farthest)
  return Math.min(shareNear(one, other, metres), shareNear(other, one, metres))
}
