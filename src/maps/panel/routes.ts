/*
 * Turns track features into routes for the map, each a list of points with an optional colour.
 * Missing features, geometry or coordinates lead to fewer routes, not to an error.
 */
import { isPosition } from '../track-points'
import type { LngLatPoint } from '../coordinates'

export interface TrackFeatures {
  features?: readonly {
    geometry?: { coordinates?: readonly (readonly number[])[] } | null
    properties?: { color?: unknown } | null
  }[]
}

export interface PanelRoute {
  points: LngLatPoint[]
  color?: string
}

/**
 * Points hold the longitude first, but isPosition takes the latitude first.
 */
export const isMapPoint = (point: readonly unknown[] | null | undefined): point is LngLatPoint =>
  typeof point?.[0] === 'number' && typeof point[1] === 'number' && isPosition(point[1], point[0])

/**
 * Leaves out invalid positions and immediate repetitions, and whole features whose first position is invalid or that
 * have fewer than two points left.
 */
export const routesOf = (track: TrackFeatures | null | undefined): PanelRoute[] =>
  (track?.features ?? []).flatMap(({ geometry, properties }) => {
    const places = geometry?.coordinates ?? []
    if (!isMapPoint(places[0])) return []
    const points: LngLatPoint[] = []
    for (const place of places) {
      const last = points.at(-1)
      // Compares with the last point kept, not the last one read: A, invalid, A becomes a single
      // A, while A, B, A stays whole.
      if (isMapPoint(place) && !(last?.[0] === place[0] && last[1] === place[1])) {
        // Copies two numbers only, so a third one, such as a height, is dropped.
        points.push([place[0], place[1]])
      }
    }
    const color = typeof properties?.color === 'string' ? properties.color : undefined
    return points.length > 1 ? [{ points, color }] : []
  })
