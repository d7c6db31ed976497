import { loadMapBackground } from './background'
import { hasVendorMap } from './map'

/** What every map needs is on its way before there is a route to draw. */
export function expectMap() {
  if (hasVendorMap) import('./vendor/vendor-map').then((vendor) => vendor.loadVendorMap()).catch(() => {})
  else void loadMapBackground()
}
