import { clamp } from '@/lib/checks'

/** Web maps show the world as a square that doubles its size with each zoom level and is cut into tiles. */
export const TILE_SIZE = 256

/** A position on the map of the whole world at that zoom, in pixels */
export function lngLatToWorldPixel(longitude: number, latitude: number, zoom: number): [number, number] {
  const worldSize = TILE_SIZE * 2 ** zoom
  const sine = clamp(Math.sin((latitude * Math.PI) / 180), -0.9999, 0.9999)
  return [
    ((longitude + 180) / 360) * worldSize,
    (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * worldSize,
  ]
}
