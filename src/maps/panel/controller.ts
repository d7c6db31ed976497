import type { LngLatPoint } from '../coordinates'
import type { MapController, MapRouteData, MapType, MapViewOptions } from './map'
import { sceneOf, viewOf, type MapScene, type MapView } from './scene'

export interface SurfaceOptions {
  element: HTMLElement
  type: MapType
  isDark: boolean
  centre: LngLatPoint
  zoom: number
  /** Can't be moved or zoomed */
  isFixed: boolean
  onSelect(index: number): void
  onHover(index: number | null): void
  /** The runner may have moved the map. */
  onMove(): void
}

export interface MapSurface {
  /** For maps that don't take WGS-84 positions */
  convert?(scene: MapScene): Promise<MapScene>
  draw(scene: MapScene): void
  look(view: MapView, how: { atOnce: boolean }): void
  setType(type: MapType): void
  setDark(isDark: boolean): void
  setCursor(position: LngLatPoint | null): void
  /** To be called when the element's size has changed */
  resize(): void
  destroy(): void
}

const HOVER_END_MS = 80

/** Decides when a map is drawn and which area it shows; a `MapSurface` does the drawing. */
export function createController(load: () => Promise<(place: SurfaceOptions) => MapSurface>): MapController {
  let wanted: { data: MapRouteData; options: MapViewOptions }
  let type: MapType = 'standard'
  let isDark = false
  let cursor: LngLatPoint | null = null
  let surface: MapSurface | null = null
  let isDestroyed = false
  let latestDraw = 0
  let view: { key: string; view: MapView } | null = null
  let hasRunnerMoved = false
  let hoverEnd: ReturnType<typeof setTimeout> | undefined

  /** Returns to the intended view, unless the runner has moved the map. */
  function lookAgain() {
    if (view && !hasRunnerMoved) surface?.look(view.view, { atOnce: true })
  }
  const sizeWatch = new ResizeObserver(() => {
    surface?.resize()
    lookAgain()
  })

  /** Waits a moment before reporting that no route is hovered, because the pointer often moves on to the next one. */
  function hover(index: number | null) {
    clearTimeout(hoverEnd)
    const report = () => wanted.options.onHoverRoute?.(index)
    if (index === null) hoverEnd = setTimeout(report, HOVER_END_MS)
    else report()
  }

  async function draw() {
    const drawing = ++latestDraw
    let scene = sceneOf(wanted.data, wanted.options)
    const next = viewOf(wanted.data, wanted.options, scene.lines)
    if (surface?.convert) scene = await surface.convert(scene)
    if (drawing !== latestDraw || !surface) return
    surface.draw(scene)
    // The runner's own view stays until the map has to show another area.
    if (next.key === view?.key) return
    hasRunnerMoved = false
    surface.look(next.view, { atOnce: !view })
    view = next
  }

  return {
    async mount(element, data, options) {
      wanted = { data, options }
      type = options.mapType
      isDark = options.dark
      const create = await load()
      if (isDestroyed) return
      surface = create({
        element,
        type,
        isDark,
        centre: wanted.data.center,
        zoom: wanted.options.zoom,
        isFixed: wanted.options.readonly ?? false,
        onSelect: (index) => wanted.options.onSelectRoute?.(index),
        onHover: hover,
        onMove: () => {
          hasRunnerMoved = true
        },
      })
      surface.setCursor(cursor)
      await draw()
      if (surface) sizeWatch.observe(element)
    },
    async update(data, options) {
      wanted = { data, options }
      if (surface) await draw()
    },
    setMapType(next) {
      if (next === type) return
      type = next
      surface?.setType(next)
      lookAgain()
    },
    setDark(next) {
      if (next === isDark) return
      isDark = next
      surface?.setDark(next)
      // The theme's colours have changed.
      if (surface) void draw()
    },
    setCursor(position) {
      cursor = position
      surface?.setCursor(position)
    },
    destroy() {
      isDestroyed = true
      latestDraw++
      clearTimeout(hoverEnd)
      sizeWatch.disconnect()
      surface?.destroy()
      surface = null
    },
  }
}
