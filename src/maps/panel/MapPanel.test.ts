/*
 * Mounts the panel with a fake map SDK in place of the real one and checks what ends up on the
 * map. `bringSdk` puts the fake on `window` and returns a record of its layers, lines and live
 * maps, which the tests read after changing props or preferences. Loading is asynchronous, so they
 * poll that record before going on. The last test starts without the fake and plays the browser's
 * part by firing script events itself.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { setDisplayPreference } from '@/lib/account/preferences'
import type { LngLatPoint } from '../coordinates'
import MapPanel from './MapPanel.vue'
import type { MapSdk, SdkPolyline } from './vendor/sdk'

// Has to run before the imports: `map.ts` reads both values once, when it is first evaluated, and
// without them `hasVendorMap` would be false and the SDK never used.
vi.hoisted(() => {
  vi.stubEnv('VITE_MAP_SDK_URL', 'https://maps.test/sdk?v=2.0')
  vi.stubEnv('VITE_MAP_KEY', 'secret')
})

const page = window as { mapSdk?: MapSdk }
afterEach(() => {
  delete page.mapSdk
  setDisplayPreference('mapSatellite', null)
})

/** A map SDK that records what is on the map */
function bringSdk() {
  interface Line {
    color: string
    width: number
    press(): void
  }
  // `layers` and `style` hold the latest values, `lines` what is on the map now, and `maps` the
  // maps created minus those destroyed.
  const seen = { layers: [] as unknown[], style: '', lines: [] as Line[], maps: 0 }
  // Finds the record for a polyline by object identity. Markers have no entry here, so `add`
  // passes over them.
  const lines = new Map<object, Line>()
  page.mapSdk = {
    createLayer: (kind) => ({ kind }),
    createMarker: () => ({}),
    createPolyline({ color, width }) {
      const acts: Record<string, () => void> = {}
      const line: SdkPolyline = { on: (event, act) => void (acts[event] = act) }
      // Throws if the panel has registered no click handler on this line.
      lines.set(line, { color, width, press: () => acts.click!() })
      return line
    },
    createMap(_, { layers, style }) {
      seen.maps++
      const setLayers = (next: object[]) => {
        seen.layers = next.map((layer) => (layer as { kind: string }).kind)
      }
      setLayers(layers)
      seen.style = style
      return {
        setLayers,
        setStyle: (next) => void (seen.style = next),
        add: (overlays) => seen.lines.push(...overlays.flatMap((overlay) => lines.get(overlay) ?? [])),
        remove: (overlays) => {
          // Assigns a new array, so tests must read `seen.lines` afresh instead of keeping a
          // reference.
          seen.lines = seen.lines.filter((line) => !overlays.some((overlay) => lines.get(overlay) === line))
        },
        setZoomAndCentre: () => {},
        fit: () => {},
        resize: () => {},
        destroy: () => void seen.maps--,
      }
    },
  }
  return seen
}

const route: LngLatPoint[] = [
  [120, 30],
  [120.01, 30.01],
]

test('without a valid route or centre, no map is created', async () => {
  const seen = bringSdk()
  const panel = mount(MapPanel, { props: { routes: [], center: [0, 0], height: '18rem' } })
  await flushPromises()
  expect(panel.text()).toBe('暂无轨迹')
  expect(panel.attributes('style')).toContain('18rem')
  expect(seen.maps).toBe(0)
  // The first position of a track must be valid; later gaps are skipped.
  const track = (...coordinates: number[][]) => ({ features: [{ geometry: { coordinates } }] })
  await panel.setProps({ center: null, geojsonData: track([0, 0], ...route) })
  expect(panel.text()).toBe('暂无轨迹')
  // The gap in the middle is dropped, which leaves two points and therefore one line.
  await panel.setProps({ geojsonData: track(route[0]!, [0, 0], route[1]!) })
  await expect.poll(() => seen.lines.length === 1).toBeTruthy()
  await panel.setProps({ geojsonData: null })
  expect(seen.maps).toBe(0)
})

test('the map type follows the runner’s setting until they choose a type on the map', async () => {
  const seen = bringSdk()
  const panel = mount(MapPanel, { props: { routes: [route] } })
  await expect.poll(() => seen.maps === 1).toBeTruthy()
  expect(seen.layers).toEqual(['standard'])
  setDisplayPreference('mapSatellite', true)
  await flushPromises()
  expect(seen.layers).toEqual(['satellite', 'roads'])
  await panel.get('[aria-label=地图类型] button').trigger('click')
  expect(seen.layers).toEqual(['standard'])
  // Going through null makes the second `true` a real change of the setting, which still must not
  // override the choice made on the map.
  setDisplayPreference('mapSatellite', null)
  setDisplayPreference('mapSatellite', true)
  await flushPromises()
  expect(seen.layers).toEqual(['standard'])
})

test('pressing a selectable route reports its index in the list of all routes', async () => {
  const seen = bringSdk()
  const panel = mount(MapPanel, {
    props: { routes: [[], route, route], routeColors: ['', 'red', ''], strokeColor: 'blue', strokeWeight: 0 },
  })
  await expect.poll(() => seen.lines.length).toBeTruthy()
  // The empty route isn't drawn. An empty colour falls back to `strokeColor`, and a weight of 0
  // still gives a visible width of 2.
  expect(seen.lines.map(({ color, width }) => [color, width])).toEqual([
    ['red', 2],
    ['blue', 2],
  ])
  await panel.setProps({ selectableRoutes: true })
  await expect.poll(() => seen.lines.length === 4).toBeTruthy()
  // The last line added belongs to the last route, whose index is 2 although it is only the second
  // one drawn.
  seen.lines.at(-1)!.press()
  expect(panel.emitted('selectRoute')).toEqual([[2]])
})

test('a map that fails to load says so, and is loaded again when its routes change', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const scripts: HTMLScriptElement[] = []
  // Keeps the scripts out of the page, so nothing is requested and the test decides when each one
  // fails or loads.
  vi.spyOn(document.head, 'append').mockImplementation(
    (script) => void scripts.push(script as HTMLScriptElement),
  )
  const panels = [route, route].map((each) => mount(MapPanel, { props: { routes: [each] } }))
  await expect.poll(() => scripts.length).toBeTruthy()
  scripts[0]!.dispatchEvent(new Event('error'))
  for (const panel of panels) {
    await expect.poll(() => panel.find('[role=alert]').exists()).toBeTruthy()
    expect(panel.get('[role=alert]').text()).toBe('地图没能加载，请检查网络后重试')
  }
  // Both panels waited for the same script, so a single error event reached both.
  expect(scripts.map(({ src }) => src)).toEqual(['https://maps.test/sdk?v=2.0&key=secret'])

  await panels[0]!.setProps({ routes: [route, route] })
  await expect.poll(() => scripts.length === 2).toBeTruthy()
  // The SDK must be on `window` before the load event, as it would be after a real script has run.
  const seen = bringSdk()
  scripts[1]!.dispatchEvent(new Event('load'))
  await expect.poll(() => seen.lines.length === 2).toBeTruthy()
  expect(panels[0]!.find('[role=alert]').exists()).toBe(false)
})
