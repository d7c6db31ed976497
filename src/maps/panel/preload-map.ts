import { loadMapBackground } from './background'
import { hasVendorMap } from './map'

/** Starts loading what every map needs, before there is a route to draw */
export function preloadMap() {
  if (hasVendorMap) import('./vendor/vendor-map').then((vendor) => vendor.loadVendorMap()).catch(() => {})
  else void loadMapBackground()
}
