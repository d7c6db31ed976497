import { loadMapBackground } from './background'
import type { LngLatPoint } from '../coordinates'
import { hasSatelliteTiles } from '../satellite-tiles'
import { createPaperMap } from './paper/paper-map'
import { drawStill } from './paper/still'
import { steerMap } from './steering'

export type MapType = 'standard' | 'satellite'

export interface MapMarker {
  position: LngLatPoint
  kind: 'start' | 'end' | 'km' | 'lap' | 'label'
  /** The kilometre, the lap's number, or whatever a label says */
  label?: string
  /** Of a label */
  color?: string
}

/** All positions are WGS-84, as recorded. A colour may name a theme token, `var(--intensity-interval)`. */
export interface MapRouteData {
  /** The one to draw when there are no `routes` */
  route?: LngLatPoint[]
  routes?: LngLatPoint[][]
  /** By index; routes without one take the options' stroke */
  routeColors?: readonly (string | undefined)[]
  routeWeights?: readonly (number | undefined)[]
  markers?: MapMarker[]
  selectedRouteIndex?: number | null
  center: LngLatPoint
  showCenterMarker?: boolean
  /** False: centre and zoom hold, instead of a view of all routes */
  fitAllRoutes?: boolean
}

export interface MapViewOptions {
  mapType: MapType
  dark: boolean
  zoom: number
  strokeColor: string
  strokeWeight: number
  unselectedRouteOpacity?: number
  /** A picture without gestures */
  readonly?: boolean
  /** Pixels at the lower edge that something else covers */
  coveredBottom?: number
  onSelectRoute?: (index: number) => void
  /** Null when the pointer has left all routes */
  onHoverRoute?: (index: number | null) => void
}

/** One map on the screen. Whatever is changed while it loads is drawn once it is there. */
export interface MapController {
  /** Rejects when the map can't be loaded. */
  mount(element: HTMLElement, data: MapRouteData, options: MapViewOptions): Promise<void>
  update(data: MapRouteData, options: MapViewOptions): Promise<void>
  setMapType(type: MapType): void
  setDark(dark: boolean): void
  /** The place that a chart beside the map points at */
  setCursor(position: LngLatPoint | null): void
  destroy(): void
}

const { VITE_MAP_SDK_URL, VITE_MAP_KEY } = import.meta.env
export const hasVendorMap = Boolean(VITE_MAP_SDK_URL && VITE_MAP_KEY)

export const hasSatelliteMap = hasVendorMap || hasSatelliteTiles

export const createMapController = (): MapController =>
  steerMap(
    hasVendorMap
      ? async () => (await import('./vendor/vendor-map')).loadVendorMap()
      : async () => createPaperMap,
  )

/** A map that nobody moves */
export interface StillMap {
  /** On our own paper it is a drawing that can be kept; null while its ground is missing. */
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
    // Those that come together are drawn in one frame, when all of them are on the page.
    await new Promise(requestAnimationFrame)
    drawStill(pen, size, data, options, background)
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
