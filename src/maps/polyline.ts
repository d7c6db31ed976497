import type { LngLatPoint } from './coordinates'

/** In WGS-84 degrees, latitude first, as recorded. Points for maps (`LngLatPoint`) have the longitude first. */
export type TrackPoint = [latitude: number, longitude: number]

/** A track drawn in a square box, with north at the top */
export interface SvgPolyline {
  /** Pairs of x,y, separated by spaces */
  points: string
  start: { x: number; y: number }
  /** The length of the drawn line, in units of the box */
  length: number
}

/** The common polyline encoding: each value is the difference from the previous point's, in chunks of five bits. */
export function decodePolyline(text: string | null | undefined): TrackPoint[] {
  const points: TrackPoint[] = []
  if (typeof text !== 'string') return points
  let place = 0

  /** Null at the end of the text, and at a character below `?`, which is invalid */
  const readDifference = () => {
    if (place >= text.length) return null
    let value = 0
    for (let shift = 0; place < text.length; shift += 5) {
      const chunk = text.charCodeAt(place++) - 63
      if (chunk < 0) return null
      value |= (chunk & 31) << shift
      if (chunk < 32) break
    }
    return value & 1 ? ~(value >> 1) : value >> 1
  }

  let latitude = 0
  let longitude = 0
  while (true) {
    const north = readDifference()
    const east = north === null ? null : readDifference()
    if (north === null || east === null) return points
    latitude += north
    longitude += east
    points.push([latitude / 1e5, longitude / 1e5])
  }
}

export const decodePolylineLngLat = (text: string | null | undefined): LngLatPoint[] =>
  decodePolyline(text).map(([latitude, longitude]) => [longitude, latitude])

export const toOneDecimal = (value: number) => Math.round(value * 10) / 10

/** `padding` is the margin at both ends of the track's longer side. Null if there are fewer than two points. */
export function pathToSvgPolyline(points: TrackPoint[], size = 100, padding = 14): SvgPolyline | null {
  if (points.length < 2) return null
  const [south, west, north, east] = boundsOf(points)
  const narrowing = Math.max(0.01, Math.cos(((south + north) / 2) * (Math.PI / 180)))
  const width = Math.max(1e-9, (east - west) * narrowing)
  const height = Math.max(1e-9, north - south)
  const scale = (size - 2 * padding) / Math.max(width, height)
  const left = (size - width * scale) / 2
  const bottom = (size - height * scale) / 2
  const drawn = points.map(([latitude, longitude]) => ({
    x: (longitude - west) * narrowing * scale + left,
    y: size - ((latitude - south) * scale + bottom),
  }))
  return {
    points: drawn.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`).join(' '),
    start: { x: toOneDecimal(drawn[0]!.x), y: toOneDecimal(drawn[0]!.y) },
    length: Math.ceil(lengthOf(drawn)),
  }
}

export const encodedPolylineToSvg = (text: string | null | undefined, size = 100, padding = 14) =>
  pathToSvgPolyline(decodePolyline(text), size, padding)

/** The two minimums, then the two maximums */
export function boundsOf(points: readonly [number, number][]): [number, number, number, number] {
  const bounds: [number, number, number, number] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const [first, second] of points) {
    if (first < bounds[0]) bounds[0] = first
    if (second < bounds[1]) bounds[1] = second
    if (first > bounds[2]) bounds[2] = first
    if (second > bounds[3]) bounds[3] = second
  }
  return bounds
}

export function lengthOf(line: { x: number; y: number }[]): number {
  let length = 0
  for (let at = 1; at < line.length; at++) {
    length += Math.hypot(line[at]!.x - line[at - 1]!.x, line[at]!.y - line[at - 1]!.y)
  }
  return length
}

/** Keeps every n-th point, at most `most` of them, and always the last one. */
export function thinnedEvenly(track: TrackPoint[], most: number): TrackPoint[] {
  const step = Math.ceil(track.length / most)
  return step < 2 ? track : track.filter((_, at) => at % step === 0 || at === track.length - 1)
}
