/*
 * Shows the map through the external SDK. Loading is kept apart from creating, so once
 * loadVendorMap has resolved, its function can create maps at once. Recorded positions are WGS-84
 * and the SDK expects GCJ-02: convert() prepares a scene for draw(), while look() and setCursor()
 * convert their own positions. draw() has to come before look() for a view of routes, because
 * look() fits the lines that draw() has stored.
 */
import { gcj02OffsetPoints, wgs84ToGcj02, type LngLatPoint } from '../../coordinates'
import type { MapType } from '../map'
import type { MapSurface, SurfaceOptions } from '../controller'
import { createMapMarkerElement } from './marker-element'
import { loadMapSdk, type MapSdk, type SdkOverlay, type SdkPolyline } from './sdk'

export async function loadVendorMap() {
  const sdk = await loadMapSdk()
  return (place: SurfaceOptions) => createVendorMap(sdk, place)
}

const PADDING = 32
const LINE_OPACITY = 0.95
/** Thin lines are hard to press, so each selectable one has a wide, nearly invisible one below it. */
const HIT_LINE = { width: 18, color: '#000', opacity: 0.01, order: 44 }
/** If there are more points, the formula converts them: the SDK gets 40 at a time, and a long run has thousands. */
const MAX_CONVERTED = 800

const toMap = (point: LngLatPoint) => gcj02OffsetPoints([point])[0]!

function createVendorMap(sdk: MapSdk, place: SurfaceOptions): MapSurface {
  // Both sets are created once and reused whenever the type changes.
  const layers: Record<MapType, object[]> = {
    standard: [sdk.createLayer('standard')],
    satellite: [sdk.createLayer('satellite'), sdk.createLayer('roads')],
  }
  let { type, isDark } = place
  const style = () => (isDark ? 'dark' : 'normal')
  const map = sdk.createMap(place.element, {
    centre: toMap(place.centre),
    zoom: place.zoom,
    zoomRange: [2, 20],
    layers: layers[type],
    style: style(),
    hasGestures: !place.isFixed,
  })
  let overlays: SdkOverlay[] = []
  let lines = new Map<number, SdkPolyline>()
  let cursor: SdkOverlay[] = []
  // Keyed by the array itself, so redrawing the same route doesn't convert it again, and an array
  // no longer in use can be freed. Points changed inside an array would go unnoticed.
  const converted = new WeakMap<LngLatPoint[], Promise<LngLatPoint[]>>()

  const watching = new AbortController()
  // Capturing on the element hears the input before anything inside it can stop the event, and
  // passive listeners don't hold up scrolling.
  for (const input of ['pointerdown', 'touchstart', 'wheel']) {
    const { signal } = watching
    place.element.addEventListener(input, place.onMove, { capture: true, passive: true, signal })
  }

  function dotAt(position: LngLatPoint) {
    return sdk.createMarker({ position, element: createMapMarkerElement({ kind: 'start' }), order: 80 })
  }

  return {
    async convert(scene) {
      // The limit applies to the whole scene: three lines of 300 points make 900, so the formula
      // converts all of them, though each is short.
      const count = scene.lines.reduce((sum, { points }) => sum + points.length, 0)
      const convertLine = (points: LngLatPoint[]) => {
        if (count > MAX_CONVERTED) return gcj02OffsetPoints(points)
        if (!converted.has(points)) converted.set(points, wgs84ToGcj02(sdk, points))
        return converted.get(points)!
      }
      return {
        ...scene,
        lines: await Promise.all(
          scene.lines.map(async (line) => ({ ...line, points: await convertLine(line.points) })),
        ),
        markers: scene.markers.map((marker) => ({ ...marker, position: toMap(marker.position) })),
        dot: scene.dot && toMap(scene.dot),
      }
    },
    draw(scene) {
      // The old overlays must be removed while the list still holds them. The cursor has its own
      // list, so it survives a new scene.
      map.remove(overlays)
      overlays = []
      lines = new Map()
      for (const { index, points: path, color, width, isSelected, opacity = LINE_OPACITY } of scene.lines) {
        const look = { path, isClickable: scene.isSelectable }
        // The selected line lies above the others, all hit lines lie below them, and the markers
        // and dots, from 70 up, lie on top.
        const line = sdk.createPolyline({ ...look, color, width, opacity, order: isSelected ? 60 : 50 })
        lines.set(index, line)
        overlays.push(line)
        if (!scene.isSelectable) continue
        const hitLine = sdk.createPolyline({ ...look, ...HIT_LINE })
        overlays.push(hitLine)
        // The visible line covers the middle of its hit line, so both need the listeners.
        for (const part of [line, hitLine]) {
          part.on('click', () => place.onSelect(index))
          part.on('mouseover', () => place.onHover(index))
          part.on('mouseout', () => place.onHover(null))
        }
      }
      for (const marker of scene.markers) {
        const order = marker.kind === 'lap' ? 70 : 75
        overlays.push(
          sdk.createMarker({ position: marker.position, element: createMapMarkerElement(marker), order }),
        )
      }
      if (scene.dot) overlays.push(dotAt(scene.dot))
      map.add(overlays)
    },
    look(view, { atOnce }) {
      // The SDK has to know the element's current size before it fits anything into it.
      map.resize()
      if ('centre' in view) return map.setZoomAndCentre(view.zoom, toMap(view.centre))
      const shown = view.routes.map((index) => lines.get(index)!)
      const { top, bottom } = view.covered
      // In the order top, right, bottom, left: 100 covered pixels at the top and 200 at the bottom
      // give [132, 32, 232, 32].
      const padding: [number, number, number, number] = [PADDING + top, PADDING, PADDING + bottom, PADDING]
      map.fit(shown, { padding, atOnce, maxZoom: view.maxZoom })
    },
    setType(next) {
      type = next
      map.setLayers(layers[next])
      // A change of dark mode during the satellite view was only remembered, so it is applied on
      // the way back.
      if (next === 'standard') map.setStyle(style())
    },
    setDark(next) {
      isDark = next
      // Satellite maps have no dark style.
      if (type === 'standard') map.setStyle(style())
    },
    setCursor(position) {
      map.remove(cursor)
      cursor = position ? [dotAt(toMap(position))] : []
      map.add(cursor)
    },
    resize: () => map.resize(),
    destroy() {
      // Removes all three input listeners through their shared signal.
      watching.abort()
      map.destroy()
    },
  }
}
