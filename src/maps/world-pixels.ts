import { clamp } from '@/lib/checks'

/** Web maps draw the world as a square, twice as large with each zoom, and cut it into tiles. */
export const TILE_SIZE = 256

/** Where a place lies on the whole world drawn at that zoom. */
export function lngLatToWorldPixel(longitude: number, latitude: number, zoom: number): [number, number] {
  const worldSize = TILE_SIZE * 2 ** zoom
  const sine = clamp(Math.sin((latitude * Math.PI) / 180), -0.9999, 0.9999)
  return [
    ((longitude + 180) / 360) * worldSize,
    (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * worldSize,
  ]
}
