/*
 * Describes the external map SDK and loads its script. Maps that ask while the script is loading
 * share one promise, and once the global object exists it is returned without another script. The
 * types only describe the SDK for the compiler; at run time, only the presence of the object is
 * checked.
 */
import type { LngLatPoint, PositionConverter } from '../../coordinates'

/** What we use of an external map's script, which must define `window.mapSdk`. The positions below are GCJ-02. */
export interface MapSdk extends PositionConverter {
  createMap(
    element: HTMLElement,
    options: {
      centre: LngLatPoint
      zoom: number
      zoomRange: [number, number]
      layers: SdkLayer[]
      style: 'normal' | 'dark'
      hasGestures: boolean
    },
  ): SdkMap
  createLayer(kind: 'standard' | 'satellite' | 'roads'): SdkLayer
  createPolyline(options: {
    path: LngLatPoint[]
    width: number
    color: string
    opacity: number
    order: number
    isClickable: boolean
  }): SdkPolyline
  /** The element is centred on the position. */
  createMarker(options: { position: LngLatPoint; element: HTMLElement; order: number }): SdkOverlay
}

type SdkLayer = object
export type SdkOverlay = object

export interface SdkPolyline {
  on(event: 'click' | 'mouseover' | 'mouseout', act: () => void): void
}

interface SdkMap {
  setLayers(layers: SdkLayer[]): void
  setStyle(style: 'normal' | 'dark'): void
  add(overlays: SdkOverlay[]): void
  remove(overlays: SdkOverlay[]): void
  setZoomAndCentre(zoom: number, centre: LngLatPoint): void
  fit(
    overlays: SdkOverlay[],
    options: {
      padding: [top: number, right: number, bottom: number, left: number]
      atOnce: boolean
      maxZoom?: number
    },
  ): void
  resize(): void
  destroy(): void
}

const LOAD_TIMEOUT_MS = 10_000

/**
 * Looked up on each call, because the script sets it later than this module runs.
 */
const presentSdk = () => (window as { mapSdk?: MapSdk }).mapSdk

let loading: Promise<MapSdk> | null = null

/** Loads the script once for all maps of the page. After a failure, the next map tries again. */
export async function loadMapSdk(): Promise<MapSdk> {
  const present = presentSdk()
  if (present) return present
  // Nothing is awaited before this assignment, so three maps that start together add one script.
  // If it fails, all three fail, and the cleared promise lets a fourth start again.
  loading ??= loadScript().finally(() => {
    loading = null
  })
  return loading
}

async function loadScript(): Promise<MapSdk> {
  // The page's address is the base, so the configured one may be relative.
  const address = new URL(import.meta.env.VITE_MAP_SDK_URL, location.href)
  address.searchParams.set('key', import.meta.env.VITE_MAP_KEY)
  const script = document.createElement('script')
  script.async = true
  script.src = address.href
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    await new Promise((resolve, reject) => {
      // A promise settles once, so whichever of load, error and timeout comes first decides, and
      // the others have no effect.
      timer = setTimeout(() => reject(new Error('The map script timed out')), LOAD_TIMEOUT_MS)
      script.addEventListener('load', resolve)
      script.addEventListener('error', () => reject(new Error('The map script did not load')))
      document.head.append(script)
    })
    // The load event only tells that the script was fetched and run, not that it defined the
    // object.
    const sdk = presentSdk()
    if (!sdk) throw new Error('The map script brought no map')
    return sdk
  } catch (failure) {
    // The next attempt adds its own element, so failed ones would pile up in the head.
    script.remove()
    throw failure
  } finally {
    clearTimeout(timer)
  }
}
