import { clamp } from '@/lib/checks'
import type { MapBackground } from '../background'
import { unitsPerMetre, viewportOf, type Box, type Camera } from './camera'
import { engraveWater, type Water } from './engraving'
import type { MapTheme } from './ink'
import { isInView, pointsAt, strokeLines, toWorldLine, type Points, type WorldLine } from './line'
import { toMark, type Mark } from './marks'

const WAYS = ['avenues', 'streets', 'lanes', 'paths', 'bridges', 'parks', 'contours'] as const

type LineKind = (typeof WAYS)[number]

export interface PreparedBackground {
  /** Prepared when first drawn: most lines of a city are small lanes, which only show at a high zoom. */
  ways: Record<LineKind, () => WorldLine[]>
  water: Shores[]
  places: Mark[]
}

/** A lake or river, engraved when it first comes into view, because a map shows few of a city's waters */
interface Shores {
  box: Box
  engraved(): Water
}

/** Farther than this from the shore, wide waters have no lines. */
const ENGRAVED_METRES = 200

const lands = new WeakMap<MapBackground, PreparedBackground>()

/** If false, `preparedBackgroundOf` takes a while. */
export const isBackgroundPrepared = (background: MapBackground) => lands.has(background)

/** Prepared once for all maps of the page */
export function preparedBackgroundOf(background: MapBackground): PreparedBackground {
  let land = lands.get(background)
  if (!land) lands.set(background, (land = prepareLand(background)))
  return land
}

function prepareLand(background: MapBackground): PreparedBackground {
  const linesOf = (way: LineKind) => {
    let lines: WorldLine[] | undefined
    return () => (lines ??= background[way].map(toWorldLine))
  }
  return {
    ways: Object.fromEntries(WAYS.map((way) => [way, linesOf(way)])) as PreparedBackground['ways'],
    water: background.water.map((shores) => {
      const lines = shores.map(toWorldLine)
      let water: Water | undefined
      return {
        box: boxAround(lines.map(({ box }) => box)),
        engraved: () =>
          (water ??= engraveWater(
            lines.map((line) => pointsAt(line, 15)),
            ENGRAVED_METRES * unitsPerMetre(shores[0]![0]![1]),
          )),
      }
    }),
    places: background.places.map(({ name, position }) => toMark('place', position, name)),
  }
}

const boxAround = (boxes: Box[]): Box => ({
  left: Math.min(...boxes.map(({ left }) => left)),
  top: Math.min(...boxes.map(({ top }) => top)),
  right: Math.max(...boxes.map(({ right }) => right)),
  bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
})

type Pen = CanvasRenderingContext2D

/** Rises from 0 to 1 between two values, so that details fade in */
const rise = (value: number, from: number, to: number) => clamp((value - from) / (to - from), 0, 1)

export function drawBackground(pen: Pen, camera: Camera, land: PreparedBackground, ink: MapTheme) {
  const { zoom } = camera
  const { scale } = viewportOf(camera)
  /** Roads get wider as the map is zoomed in, but more slowly than the map grows. */
  const widthAt = (width: number) => width * Math.max(0.6, 1.42 ** (zoom - 14.5))

  function strokeWays(way: LineKind, color: string, width: number, opacity = 1) {
    if (opacity) stroke(land.ways[way](), color, width, opacity)
  }
  function stroke(lines: WorldLine[], color: string, width: number, opacity: number) {
    pen.strokeStyle = color
    pen.lineWidth = width
    pen.globalAlpha = opacity
    strokeLines(pen, lines, camera)
    pen.globalAlpha = 1
  }

  pen.lineJoin = 'round'
  pen.lineCap = 'butt'
  for (const park of land.ways.parks()) {
    if (isInView(park, camera)) fill(pen, pointsAt(park, zoom), camera, ink.road, 0.4)
  }
  strokeWays('lanes', ink.road, widthAt(0.9), rise(zoom, 14.2, 15.2))
  strokeWays('streets', ink.road, widthAt(1.3), rise(zoom, 11.5, 13))
  strokeWays('avenues', ink.road, widthAt(2.2), rise(zoom, 9, 11))
  strokeWays('contours', ink.line, 0.6, 0.6 * rise(zoom, 12, 13.5))
  for (const shores of land.water) {
    if (!isInView(shores, camera)) continue
    const { outline, lines } = shores.engraved()
    fill(pen, outline, camera, ink.water)
    for (const { line, depth, gap } of lines) {
      const opacity = (0.95 - 0.65 * depth) * rise(gap * scale, 0.9 + 4.5 * depth, 1.9 + 5.5 * depth)
      if (opacity) stroke([line()], ink.line, 0.65, opacity)
    }
  }
  const bridge = widthAt(2.6)
  strokeWays('bridges', ink.line, bridge + 1.6)
  strokeWays('bridges', ink.land, bridge)
  pen.setLineDash([1, 3])
  strokeWays('paths', ink.line, 1, 0.8 * rise(zoom, 13.5, 15))
  pen.setLineDash([])
}

/** Draws the whole area, even beyond the canvas, because a cut outline would be closed in the wrong place. */
function fill(pen: Pen, { x, y }: Points, camera: Camera, color: string, opacity = 1) {
  const { scale, left, top } = viewportOf(camera)
  pen.beginPath()
  for (let index = 0; index < x.length; index++) {
    pen.lineTo((x[index]! - left) * scale, (y[index]! - top) * scale)
  }
  pen.globalAlpha = opacity
  pen.fillStyle = color
  pen.fill()
  pen.globalAlpha = 1
}
