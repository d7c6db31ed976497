import { clamp } from '@/lib/checks'
import { METRES_PER_DEGREE } from '@/maps/distance'
import type { TrackPoint } from '@/maps/polyline'
import { distanceToStretch } from '@/maps/thinning'

/** How much of one way another one follows, in time that doesn't grow with the length of both. */

/** Metres, and shares of them */
const ROUTES = {
  /** Two ways are as near as this share of the longer one's extent, within these limits. */
  nearRatio: 0.04,
  nearest: 100,
  farthest: 300,
  /** Less is no way but somebody who stood still. */
  fewestMetres: 60,
  samples: 64,
}

/** East and north of the way's first point */
type Place = readonly [x: number, y: number]

export interface RouteGeometry {
  placeOf: (point: TrackPoint) => Place
  /** Of the box around it, in metres */
  diagonal: number
  south: number
  north: number
  west: number
  east: number
  /** Evenly along the way */
  samples: readonly TrackPoint[]
  /** The pieces of the way by the cells that they cross; each ends at this place of `places`. */
  cells: ReadonlyMap<number, readonly number[]>
  places: readonly Place[]
}

const CELL = ROUTES.farthest
const cellAt = (metres: number) => Math.floor(metres / CELL)
const cellKey = (column: number, row: number) => column * 1e6 + row

function cellsOf(places: readonly Place[]) {
  const cells = new Map<number, number[]>()
  for (let end = 1; end < places.length; end += 1) {
    const from = places[end - 1]!
    const to = places[end]!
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

function samplesOf(track: readonly TrackPoint[], places: readonly Place[]): TrackPoint[] {
  const lengths = places.map(([x, y], at) =>
    at ? Math.hypot(x - places[at - 1]![0], y - places[at - 1]![1]) : 0,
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

/** Null for what leads nowhere */
export function routeGeometry(track: readonly TrackPoint[]): RouteGeometry | null {
  if (track.length < 2) return null
  const [latitude, longitude] = track[0]!
  const perLongitude = Math.cos((latitude * Math.PI) / 180) * METRES_PER_DEGREE
  const placeOf = ([north, east]: TrackPoint): Place => [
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
  if (diagonal < ROUTES.fewestMetres) return null
  const places = track.map(placeOf)
  const samples = samplesOf(track, places)
  return { placeOf, diagonal, south, north, west, east, samples, cells: cellsOf(places), places }
}

function isNear(point: TrackPoint, { placeOf, cells, places }: RouteGeometry, metres: number): boolean {
  const place = placeOf(point)
  const isThere = (end: number) =>
    distanceToStretch(
      place[0],
      place[1],
      places[end - 1]![0],
      places[end - 1]![1],
      places[end]![0],
      places[end]![1],
    ) <= metres
  const column = cellAt(place[0])
  const row = cellAt(place[1])
  // Most lie on the way, and so in its own cell.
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
  const farthest = Math.max(...[one, other].flatMap((way) => [Math.abs(way.south), Math.abs(way.north)]))
  const east = north / Math.cos((Math.min(farthest, 89) * Math.PI) / 180)
  return (
    one.south - north <= other.north &&
    other.south - north <= one.north &&
    one.west - east <= other.east &&
    other.west - east <= one.east
  )
}

/** Of both ways the smaller share that lies along the other, 0 to 1 */
export function sharedWay(one: RouteGeometry, other: RouteGeometry): number {
  if (!areBoxesNear(one, other)) return 0
  const extent = Math.max(one.diagonal, other.diagonal)
  const metres = clamp(extent * ROUTES.nearRatio, ROUTES.nearest, ROUTES.farthest)
  return Math.min(shareNear(one, other, metres), shareNear(other, one, metres))
}
