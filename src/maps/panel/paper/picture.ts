import { gcj02OffsetPoints, type LngLatPoint } from '../../coordinates'
import { lngLatToWorldPixel } from '../../world-pixels'
import type { MapType } from '../map'
import { resolveThemeColor, type MapScene } from '../scene'
import { toPixels, type Camera } from './camera'
import { readMapTheme } from './ink'
import { drawBackground, type PreparedBackground } from './land'
import { toWorldLine, type WorldLine } from './line'
import { drawMarks } from './mark-looks'
import { placeMarks, toMark, type Mark, type PlacedMark } from './marks'
import { createSatelliteLayer } from './satellite'
import { drawTracks, toTracks, trackAt, type Track } from './track'

/** About half the width of a long place name, in pixels */
const NAME = 60

function isSeen(camera: Camera, { x, y }: Mark): boolean {
  const [right, down] = toPixels(camera, x, y)
  return right > -NAME && right < camera.width + NAME && down > -NAME && down < camera.height + NAME
}

/** Draws the whole map: background, routes and marks. */
export function createMapPainter(pen: CanvasRenderingContext2D, camera: Camera, redraw: () => void) {
  const { canvas } = pen
  const satellite = createSatelliteLayer(redraw)
  let type: MapType = 'standard'
  let ink = readMapTheme(canvas)
  let scene: MapScene | null = null
  let land: PreparedBackground | null = null
  let tracks: Track[] = []
  let marks: Mark[] = []
  let placed: { zoom: number; marks: PlacedMark[]; names: Set<Mark> } | null = null
  let hovered: number | null = null

  /** Satellite tiles use GCJ-02, recorded positions WGS-84. */
  const toMap = (points: LngLatPoint[]) => (type === 'satellite' ? gcj02OffsetPoints(points) : points)
  let worldLines = new WeakMap<LngLatPoint[], WorldLine>()
  function lineThrough(points: LngLatPoint[]): WorldLine {
    let line = worldLines.get(points)
    if (!line) worldLines.set(points, (line = toWorldLine(toMap(points))))
    return line
  }

  function prepare() {
    if (!scene) return
    const markAt = (kind: Mark['kind'], position: LngLatPoint, text?: string, color?: string) =>
      toMark(kind, toMap([position])[0]!, text, color && resolveThemeColor(color))
    tracks = toTracks(scene.lines, lineThrough, ink)
    marks = scene.markers.map(({ kind, position, label, color }) => markAt(kind, position, label, color))
    if (scene.dot) marks.push(markAt('centre', scene.dot))
    placed = null
    redraw()
  }

  /**
   * Labels stay where they are while the map moves; a new zoom places them again. Names of places are added when they
   * come into view.
   */
  function marksAt(zoom: number): PlacedMark[] {
    if (placed?.zoom !== zoom) {
      placed = { zoom, marks: placeMarks(marks, tracks, zoom, ink, pen), names: new Set() }
    }
    const { names } = placed
    const places = type === 'standard' ? (land?.places ?? []) : []
    const next = places.filter((place) => !names.has(place) && isSeen(camera, place))
    if (next.length) placed.marks = placeMarks(next, tracks, zoom, ink, pen, placed.marks)
    for (const place of next) names.add(place)
    return placed.marks
  }

  return {
    toWorld: (point: LngLatPoint) => lngLatToWorldPixel(...toMap([point])[0]!, 0),
    setScene(next: MapScene) {
      scene = next
      prepare()
    },
    setLand(next: PreparedBackground) {
      land = next
      prepare()
    },
    setType(next: MapType) {
      type = next
      worldLines = new WeakMap()
      prepare()
    },
    /** To be called when the theme's colours or fonts have changed */
    renewInk() {
      ink = readMapTheme(canvas)
      prepare()
    },
    /** The index of the selectable route at that pixel; null if there is none */
    routeAt: (right: number, down: number) =>
      scene?.isSelectable ? trackAt(tracks, camera, right, down) : null,
    /** Returns whether this changes what is highlighted. */
    hover(index: number | null) {
      if (index === hovered) return false
      hovered = index
      redraw()
      return true
    },
    draw() {
      const ratio = canvas.width / camera.width
      pen.setTransform(ratio, 0, 0, ratio, 0, 0)
      pen.fillStyle = ink.land
      pen.fillRect(0, 0, camera.width, camera.height)
      if (type === 'satellite') satellite(pen, camera)
      else if (land) drawBackground(pen, camera, land, ink)
      drawTracks(pen, camera, tracks, hovered, ink)
      drawMarks(pen, camera, marksAt(Math.round(camera.zoom * 4) / 4), ink)
    },
  }
}
