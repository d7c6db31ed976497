import { clamp } from '@/lib/checks'
import type { LngLatPoint } from '../../coordinates'
import type { MapView } from '../scene'

/**
 * The visible part of the map. `x` and `y`, its centre, are in world units (the whole world is 256 wide), `width` and
 * `height` in pixels.
 */
export interface Camera {
  x: number
  y: number
  zoom: number
  width: number
  height: number
}

const EQUATOR_METRES = 40_075_017

/** The map projection enlarges everything towards the poles. */
export const unitsPerMetre = (latitude: number) => 256 / EQUATOR_METRES / Math.cos((latitude * Math.PI) / 180)

export const MIN_ZOOM = 2
export const MAX_ZOOM = 20

/** The top left corner in world units, and how many pixels such a unit has */
export function viewportOf({ x, y, zoom, width, height }: Camera) {
  const scale = 2 ** zoom
  return { scale, left: x - width / 2 / scale, top: y - height / 2 / scale }
}

export function toPixels(camera: Camera, x: number, y: number): [right: number, down: number] {
  const { scale, left, top } = viewportOf(camera)
  return [(x - left) * scale, (y - top) * scale]
}

const clampZoom = (zoom: number) => clamp(zoom, MIN_ZOOM, MAX_ZOOM)

export function moveBy(camera: Camera, right: number, down: number) {
  const { scale } = viewportOf(camera)
  camera.x = clamp(camera.x - right / scale, 0, 256)
  camera.y = clamp(camera.y - down / scale, 0, 256)
}

/** Zooms around the given pixel: what is there stays there. */
export function zoomTo(camera: Camera, zoom: number, right = camera.width / 2, down = camera.height / 2) {
  const before = viewportOf(camera)
  const [x, y] = [before.left + right / before.scale, before.top + down / before.scale]
  camera.zoom = clampZoom(zoom)
  const [rightNow, downNow] = toPixels(camera, x, y)
  moveBy(camera, right - rightNow, down - downNow)
}

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** Space for labels beside a route, in pixels */
const PADDING = 38

export function cameraFor(
  view: MapView,
  camera: Camera,
  toWorld: (point: LngLatPoint) => [x: number, y: number],
): Pick<Camera, 'x' | 'y' | 'zoom'> {
  if ('centre' in view) {
    const [x, y] = toWorld(view.centre)
    return { x, y, zoom: view.zoom }
  }
  const [west, south, east, north] = view.bounds
  const [left, top] = toWorld([west, north])
  const [right, bottom] = toWorld([east, south])
  return viewAround({ left, top, right, bottom }, camera, view.covered, view.maxZoom)
}

/** The closest view, up to `maxZoom`, with the whole box between the covered parts at the top and the bottom */
function viewAround(
  box: Box,
  { width, height }: Camera,
  covered: { top: number; bottom: number },
  maxZoom = MAX_ZOOM,
) {
  const room = (side: number) => Math.max(24, side - 2 * PADDING)
  const scale = Math.min(
    room(width) / Math.max(1e-9, box.right - box.left),
    room(height - covered.top - covered.bottom) / Math.max(1e-9, box.bottom - box.top),
  )
  const zoom = clampZoom(Math.min(Math.log2(scale), maxZoom))
  return {
    x: (box.left + box.right) / 2,
    y: (box.top + box.bottom) / 2 + (covered.bottom - covered.top) / 2 / 2 ** zoom,
    zoom,
  }
}
