/*
 * Turns the caller's routes and options into a scene to draw and a view to show it in. sceneOf
 * comes first, because viewOf takes the lines it made. Routes with fewer than two points are left
 * out of the lines, yet each line keeps its index in the caller's list, so selection and colours
 * still match.
 */
import { resolveCssColor } from '@/ui/color'
import type { LngLatPoint } from '../coordinates'
import type { MapMarker, MapRouteData, MapViewOptions } from './map'

export interface MapLine {
  /** Its index in the caller's list */
  index: number
  points: LngLatPoint[]
  color: string
  width: number
  isSelected: boolean
  /** Only set while another route is selected */
  opacity?: number
}

export interface MapScene {
  lines: MapLine[]
  markers: MapMarker[]
  /** A dot at the centre */
  dot: LngLatPoint | null
  isSelectable: boolean
}

/** West, south, east, north */
export type Bounds = [number, number, number, number]

export type MapView =
  | { centre: LngLatPoint; zoom: number }
  /** `covered`: pixels at both edges that are hidden by something else */
  | { routes: number[]; bounds: Bounds; maxZoom?: number; covered: { top: number; bottom: number } }

const SELECTED_EXTRA_WIDTH = 2
const SELECTED_MAX_ZOOM = 18

export function sceneOf(data: MapRouteData, options: MapViewOptions): MapScene {
  // The single route counts only if the list of routes is missing or empty.
  const routes = data.routes?.length ? data.routes : [data.route ?? []]
  const drawn = routes.filter((route) => route.length > 1).length
  // A selection changes the look only if there is another drawn route to set it apart from. With
  // routes of 50, 1 and 30 points, index 0 is a selection; index 1 is not, so nothing fades.
  const hasSelection = drawn > 1 && (routes[data.selectedRouteIndex ?? -1]?.length ?? 0) > 1
  const colors = new Map<string, string>()
  // Many routes often share a colour, so each text is resolved once per scene. The cache ends with
  // the call, so the next scene sees a changed theme.
  const colorOf = (text: string) => {
    if (!colors.has(text)) colors.set(text, resolveThemeColor(text))
    return colors.get(text)!
  }
  const lines = routes.flatMap((points, index): MapLine[] => {
    if (points.length < 2) return []
    const isSelected = hasSelection && index === data.selectedRouteIndex
    // An empty colour or a weight of 0 falls back to the options. With a weight of 4, the selected
    // line becomes 6 wide.
    return [
      {
        index,
        points,
        color: colorOf(data.routeColors?.[index] || options.strokeColor),
        width: (data.routeWeights?.[index] || options.strokeWeight) + (isSelected ? SELECTED_EXTRA_WIDTH : 0),
        isSelected,
        opacity: hasSelection && !isSelected ? (options.unselectedRouteOpacity ?? 0.35) : undefined,
      },
    ]
  })
  return {
    lines,
    markers: data.markers ?? [],
    dot: data.showCenterMarker ? data.center : null,
    isSelectable: Boolean(options.onSelectRoute),
  }
}

/** Resolves a theme token such as `var(--token)` to its current colour; other colours stay as they are. */
export function resolveThemeColor(color: string): string {
  // `var(--line)` gives `--line`. A form with a fallback, such as `var(--line, red)`, doesn't
  // match and is returned as it is, like a token that can't be resolved.
  const token = /^var\((--[\w-]+)\)$/.exec(color)?.[1]
  return (token && resolveCssColor(token)) || color
}

/** The key changes if the map has to show another area. */
export function viewOf(
  data: MapRouteData,
  options: MapViewOptions,
  lines: MapLine[],
): { key: string; view: MapView } {
  const { zoom, coveredTop: top = 0, coveredBottom: bottom = 0 } = options
  // Unlike in sceneOf, a selected route counts here even if it is the only one drawn.
  const selected = lines.find(({ index }) => index === data.selectedRouteIndex)
  const inView = selected ? [selected] : data.fitAllRoutes === false ? [] : lines
  if (!inView.length) {
    return { key: [...data.center, zoom].join(), view: { centre: data.center, zoom } }
  }
  const bounds = boundsOf(inView)
  const routes = inView.map(({ index }) => index)
  // Without a selection there is no limit. With one, a zoom of 15 gives 18, and a zoom of 19 stays
  // 19.
  const maxZoom = selected && Math.max(zoom, SELECTED_MAX_ZOOM)
  return {
    key: [...bounds, maxZoom, top, bottom].join(),
    view: { routes, bounds, maxZoom, covered: { top, bottom } },
  }
}

function boundsOf(lines: MapLine[]): Bounds {
  // Starts inside out, so the first point sets all four sides. The points (8, 47) and (9, 46) give
  // [8, 46, 9, 47]. Without points the infinities would remain, so viewOf returns earlier when no
  // line is in view.
  const bounds: Bounds = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { points } of lines) {
    for (const [longitude, latitude] of points) {
      bounds[0] = Math.min(bounds[0], longitude)
      bounds[1] = Math.min(bounds[1], latitude)
      bounds[2] = Math.max(bounds[2], longitude)
      bounds[3] = Math.max(bounds[3], latitude)
    }
  }
  return bounds
}
