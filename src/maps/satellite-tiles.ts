import { gcj02OffsetPoints } from './coordinates'
import { boundsOf, lengthOf, toOneDecimal, type TrackPoint } from './polyline'
import { routeOutline } from './route-outline'
import { lngLatToWorldPixel, TILE_SIZE } from './world-pixels'

const HIGHEST_ZOOM = 17
const LOWEST_ZOOM = 3
/** While a route is larger than this, in pixels of the map, the zoom is lowered, down to `LOWEST_ZOOM`. */
const LARGEST_SPAN = 150
/** A route that is smaller than this doesn't fill the frame. */
const SMALLEST_SPAN = 24

/** Without tile servers, only an external map has satellite pictures. The local service has its own tiles. */
const { VITE_API_BASE, VITE_SATELLITE_TILE_URLS = VITE_API_BASE ? '' : '/api/satellite' } = import.meta.env
const tileServers: string[] = VITE_SATELLITE_TILE_URLS.split(/\s+/).filter(Boolean)
export const hasSatelliteTiles = tileServers.length > 0

/** A route on satellite tiles; all positions and lengths are in pixels of the map at the chosen zoom. */
export interface TileLayout {
  viewBox: string
  tiles: { href: string; x: number; y: number }[]
  /** Pairs of x,y, separated by spaces */
  points: string
  start: { x: number; y: number }
  startRadius: number
  length: number
}

export const satelliteTileUrl = (x: number, y: number, zoom: number) =>
  `${tileServers[(x + y) % tileServers.length]}/appmaptile?style=6&x=${x}&y=${y}&z=${zoom}`

/**
 * `padding` is the least margin around the route on each side, in percent. The tiles extend beyond the frame by
 * `margin`, a share of its side.
 */
export function routeTileLayout(points: TrackPoint[], padding = 14, margin = 0.35): TileLayout | null {
  if (points.length < 2) return null
  const places = gcj02OffsetPoints(points.map(([latitude, longitude]) => [longitude, latitude]))
  let zoom = HIGHEST_ZOOM
  let line = places.map((place) => lngLatToWorldPixel(...place, zoom))
  let [west, north, east, south] = boundsOf(line)
  while (zoom > LOWEST_ZOOM && Math.max(east - west, south - north) > LARGEST_SPAN) {
    zoom -= 1
    line = line.map(([x, y]) => [x / 2, y / 2])
    ;[west, north, east, south] = [west / 2, north / 2, east / 2, south / 2]
  }

  const span = Math.max(east - west, south - north, SMALLEST_SPAN)
  const side = span / Math.max(0.2, 1 - (2 * padding) / 100)
  const left = (west + east - side) / 2
  const top = (north + south - side) / 2
  const drawn = line.map(([x, y]) => ({ x: toOneDecimal(x - left), y: toOneDecimal(y - top) }))
  return {
    viewBox: `0 0 ${side.toFixed(1)} ${side.toFixed(1)}`,
    tiles: tilesOver(left, top, side, side * margin, zoom),
    points: drawn.map(({ x, y }) => `${x},${y}`).join(' '),
    start: drawn[0]!,
    startRadius: toOneDecimal(side * 0.026),
    length: Math.ceil(lengthOf(line.map(([x, y]) => ({ x, y })))),
  }
}

function tilesOver(left: number, top: number, side: number, margin: number, zoom: number) {
  const tiles: TileLayout['tiles'] = []
  if (!tileServers.length) return tiles
  const worldTiles = 2 ** zoom
  const tileAt = (pixel: number) => Math.floor(pixel / TILE_SIZE)
  const firstRow = Math.max(0, tileAt(top - margin))
  const lastRow = Math.min(worldTiles - 1, tileAt(top + side + margin))
  for (let column = tileAt(left - margin); column <= tileAt(left + side + margin); column++) {
    // Beyond the 180th meridian, the map starts again from the other side.
    const x = ((column % worldTiles) + worldTiles) % worldTiles
    for (let row = firstRow; row <= lastRow; row++) {
      tiles.push({
        href: satelliteTileUrl(x, row, zoom),
        x: toOneDecimal(column * TILE_SIZE - left),
        y: toOneDecimal(row * TILE_SIZE - top),
      })
    }
  }
  return tiles
}

export const satelliteViewOf = (polyline: string | null, padding = 14) =>
  hasSatelliteTiles ? routeTileLayout(routeOutline(polyline), padding) : null
