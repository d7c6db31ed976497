import { clamp } from '@/lib/checks'
import type { MapBackground } from '../background'
import { frameOf, unitsPerMetre, type Box, type Camera } from './camera'
import { engrave, type Water } from './engraving'
import type { Ink } from './ink'
import { isInView, pointsAt, strokeLines, toWorldLine, type Points, type WorldLine } from './line'
import { toMark, type Mark } from './marks'

const WAYS = ['avenues', 'streets', 'lanes', 'paths', 'bridges', 'parks', 'contours'] as const

/** What lies under the routes, ready to be drawn */
export type Land = Record<(typeof WAYS)[number], WorldLine[]> & {
  water: Shores[]
  places: Mark[]
}

/** A map shows few waters of a city, so each is engraved when it first comes into sight. */
interface Shores {
  box: Box
  engraved(): Water
}

/** Wider waters are engraved along their shores only. */
const ENGRAVED_METRES = 200

const lands = new WeakMap<MapBackground, Land>()

/** Made once for all maps of the page */
export function landOf(background: MapBackground): Land {
  let land = lands.get(background)
  if (!land) lands.set(background, (land = prepareLand(background)))
  return land
}

function prepareLand(background: MapBackground): Land {
  const ways = Object.fromEntries(WAYS.map((way) => [way, background[way].map(toWorldLine)]))
  return {
    ...(ways as Record<(typeof WAYS)[number], WorldLine[]>),
    water: background.water.map((shores) => {
      const lines = shores.map(toWorldLine)
      let water: Water | undefined
      return {
        box: boxAround(lines.map(({ box }) => box)),
        engraved: () =>
          (water ??= engrave(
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

/** From 0 to 1 between two values, so that nothing appears at a stroke */
const rise = (value: number, from: number, to: number) => clamp((value - from) / (to - from), 0, 1)

export function drawLand(pen: Pen, camera: Camera, land: Land, ink: Ink) {
  const { zoom } = camera
  const { scale } = frameOf(camera)
  /** Ways broaden with the map, but less than the ground does. */
  const widthAt = (width: number) => width * Math.max(0.6, 1.42 ** (zoom - 14.5))

  function stroke(lines: WorldLine[], color: string, width: number, opacity = 1) {
    if (!opacity) return
    pen.strokeStyle = color
    pen.lineWidth = width
    pen.globalAlpha = opacity
    strokeLines(pen, lines, camera)
    pen.globalAlpha = 1
  }

  pen.lineJoin = 'round'
  pen.lineCap = 'butt'
  for (const park of land.parks) {
    if (isInView(park, camera)) fill(pen, pointsAt(park, zoom), camera, ink.road, 0.4)
  }
  stroke(land.lanes, ink.road, widthAt(0.9), rise(zoom, 14.2, 15.2))
  stroke(land.streets, ink.road, widthAt(1.3), rise(zoom, 11.5, 13))
  stroke(land.avenues, ink.road, widthAt(2.2), rise(zoom, 9, 11))
  stroke(land.contours, ink.line, 0.6, 0.6 * rise(zoom, 12, 13.5))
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
  stroke(land.bridges, ink.line, bridge + 1.6)
  stroke(land.bridges, ink.land, bridge)
  pen.setLineDash([1, 3])
  stroke(land.paths, ink.line, 1, 0.8 * rise(zoom, 13.5, 15))
  pen.setLineDash([])
}

/** Areas are drawn whole, since a cut outline would close elsewhere. */
function fill(pen: Pen, { x, y }: Points, camera: Camera, color: string, opacity = 1) {
  const { scale, left, top } = frameOf(camera)
  pen.beginPath()
  for (let index = 0; index < x.length; index++) {
    pen.lineTo((x[index]! - left) * scale, (y[index]! - top) * scale)
  }
  pen.globalAlpha = opacity
  pen.fillStyle = color
  pen.fill()
  pen.globalAlpha = 1
}
