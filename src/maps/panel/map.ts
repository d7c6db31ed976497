import { loadMapBackground } from './background'
import type { LngLatPoint } from '../coordinates'
import { hasSatelliteTiles } from '../satellite-tiles'
import { createPaperMap } from './paper/paper-map'
import { drawStillMap } from './paper/still'
import { createController } from './controller'

export type MapType = 'standard' | 'satellite'

export interface MapMarker {
  position: LngLatPoint
  kind: 'start' | 'end' | 'km' | 'lap' | 'label'
  /** The kilometre, the lap's number, or the text of a label */
  label?: string
  /** For labels only */
  color?: string
}

/** All positions are WGS-84, as recorded. A colour may be a theme token such as `var(--intensity-interval)`. */
export interface MapRouteData {
  /** Drawn if there are no `routes` */
  route?: LngLatPoint[]
  routes?: LngLatPoint[][]
  /** By the route's index; routes without a colour get `strokeColor` */
  routeColors?: readonly (string | undefined)[]
  routeWeights?: readonly (number | undefined)[]
  markers?: MapMarker[]
  selectedRouteIndex?: number | null
  center: LngLatPoint
  showCenterMarker?: boolean
  /** False: use `center` and `zoom` instead of fitting all routes, unless one is selected */
  fitAllRoutes?: boolean
}

export interface MapViewOptions {
  mapType: MapType
  dark: boolean
  zoom: number
  strokeColor: string
  strokeWeight: number
  unselectedRouteOpacity?: number
  /** Can't be moved or zoomed */
  readonly?: boolean
  /** Pixels at the top and the bottom that are covered by something else */
  coveredTop?: number
  coveredBottom?: number
  onSelectRoute?: (index: number) => void
  /** Null when the pointer has left all routes */
  onHoverRoute?: (index: number | null) => void
}

/** One map on the screen. Changes made while it loads are drawn as soon as it has loaded. */
export interface MapController {
  /** Rejects if the map can't be loaded. */
  mount(element: HTMLElement, data: MapRouteData, options: MapViewOptions): Promise<void>
  update(data: MapRouteData, options: MapViewOptions): Promise<void>
  setMapType(type: MapType): void
  setDark(dark: boolean): void
  /** Marks the position under a chart's cursor */
  setCursor(position: LngLatPoint | null): void
  destroy(): void
}

const { VITE_MAP_SDK_URL, VITE_MAP_KEY } = import.meta.env
export const hasVendorMap = Boolean(VITE_MAP_SDK_URL && VITE_MAP_KEY)

export const hasSatelliteMap = hasVendorMap || hasSatelliteTiles

export const createMapController = (): MapController =>
  createController(
    hasVendorMap
      ? async () => (await import('./vendor/vendor-map')).loadVendorMap()
      : async () => createPaperMap,
  )

/** A map that can't be moved or zoomed */
export interface StillMap {
  /** The finished drawing, for callers to cache; null if the map's background is missing or an external map is used */
  drawing: HTMLCanvasElement | null
  remove(): void
}

export async function mountStillMap(
  element: HTMLElement,
  size: { width: number; height: number },
  data: MapRouteData,
  options: MapViewOptions,
): Promise<StillMap> {
  if (!hasVendorMap) {
    const drawing = document.createElement('canvas')
    drawing.className = 'absolute inset-0 size-full'
    const pen = drawing.getContext('2d')
    if (!pen) throw new Error('There is nothing to draw a map on')
    element.append(drawing)
    const background = await loadMapBackground()
    // Maps that are added together are drawn in the same frame.
    await new Promise(requestAnimationFrame)
    drawStillMap(pen, size, data, options, background)
    return { drawing: background && drawing, remove: () => drawing.remove() }
  }
  const controller = createMapController()
  try {
    await controller.mount(element, data, { ...options, readonly: true })
  } catch (failure) {
    controller.destroy()
    throw failure
  }
  return { drawing: null, remove: controller.destroy }
}
