import { gcj02OffsetPoints } from '../../src/maps/coordinates.ts'
import { decodePolylineLngLat } from '../../src/maps/polyline.ts'
import { lngLatToWorldPixel, TILE_SIZE } from '../../src/maps/world-pixels.ts'
import { DOWNSTREAM } from '../runs/city.ts'
import { createPicture, type Colour, type Ground, type Line } from './picture.ts'
import { sampleCity } from './sample-city.ts'

/** Satellite tiles of the sample city. In China, such tiles use GCJ-02 coordinates. */

const FIELD: Colour = [108, 110, 86]
const ROOF: Colour = [146, 138, 126]
const WOOD: Colour = [64, 84, 54]
const WATER: Colour = [46, 68, 72]
const ROAD: Colour = [172, 168, 158]
const TRACK: Colour = [158, 92, 74]

/** At the city's latitude */
const METRES_AROUND_THE_WORLD = 40_075_017 * Math.cos((30.86 * Math.PI) / 180)

/** Lines in pixels of a map that shows the whole world in one tile */
const project = (texts: string[] = []): Line[] =>
  texts.map((text) =>
    gcj02OffsetPoints(decodePolylineLngLat(text)).map((position) => lngLatToWorldPixel(...position, 0)),
  )

function survey() {
  const { parks, contours, water = [], lanes, streets, avenues, paths, bridges } = sampleCity()
  const levels = project(contours)
  return {
    woods: [...project(parks), levels[0]!],
    track: levels.at(-1)!,
    streets: { 8: project(lanes), 14: project(streets), 26: project(avenues) },
    waters: water.map((shores) => {
      const [near, far = []] = project(shores)
      return [...near!, ...[...far].reverse()]
    }),
    /** Drawn after the water, because some cross it or run along it */
    crossings: { 5: project(paths), 20: project(bridges) },
  }
}
let city: ReturnType<typeof survey> | undefined

/** A pseudo-random value between 0 and 1, the same everywhere in a unit square */
function grain(x: number, y: number): number {
  const mixed = Math.imul(Math.floor(x) ^ Math.imul(Math.floor(y), 0x27_d4_eb_2d), 0x16_56_67_b1)
  return ((mixed ^ (mixed >>> 15)) >>> 8) / 2 ** 24
}
/** The same with smooth transitions between the squares */
function haze(x: number, y: number): number {
  const [right, down] = [x - Math.floor(x), y - Math.floor(y)]
  const row = (below: number) => grain(x, y + below) * (1 - right) + grain(x + 1, y + below) * right
  return row(0) * (1 - down) + row(1) * down
}

const lit = ([red, green, blue]: Colour, light: number): Colour => [red * light, green * light, blue * light]
const between = (from: Colour, to: Colour, share: number): Colour => [
  from[0] + (to[0] - from[0]) * share,
  from[1] + (to[1] - from[1]) * share,
  from[2] + (to[2] - from[2]) * share,
]

/** Metres of ground for each house, along the streets and across them */
const [LENGTH, DEPTH] = [34, 22]
/** The share of a town that is covered by roofs, for its average colour from far away */
const BUILT = 0.45
const [COSINE, SINE] = [Math.cos(DOWNSTREAM), Math.sin(DOWNSTREAM)]
function town(east: number, south: number, detail: number): Colour {
  const [along, across] = [(east * COSINE - south * SINE) / LENGTH, (east * SINE + south * COSINE) / DEPTH]
  const house = grain(along, across)
  const isRoof =
    house > 0.25 && along - Math.floor(along) < 0.5 + house * 0.4 && across - Math.floor(across) < 0.62
  const light = isRoof ? 0.8 + 0.45 * grain(along + 9, across) : 0.8 + 0.35 * haze(east / 14, south / 14)
  return lit(between(FIELD, ROOF, BUILT + (Number(isRoof) - BUILT) * detail), 1 + (light - 1) * detail)
}

export function drawSatelliteTile(column: number, row: number, zoom: number) {
  city ??= survey()
  const metre = (TILE_SIZE * 2 ** zoom) / METRES_AROUND_THE_WORLD
  const [left, top] = [column * TILE_SIZE, row * TILE_SIZE]
  const here = (line: Line): Line => line.map(([x, y]) => [x * 2 ** zoom - left, y * 2 ** zoom - top])
  /** Details fade once houses are less than 8 pixels deep. */
  const detail = Math.min(1, (metre * DEPTH) / 8)
  const ground =
    (look: (east: number, south: number) => Colour): Ground =>
    (x, y) =>
      look((left + x) / metre, (top + y) / metre)
  const houses = ground((east, south) => town(east, south, detail))
  const crowns = ground((east, south) => lit(WOOD, 1 + detail * (haze(east / 7, south / 7) - 0.5) * 0.5))
  const waves = ground((east, south) => lit(WATER, 0.94 + 0.12 * haze(east / 240, south / 90)))

  const picture = createPicture(TILE_SIZE, houses)
  const draw = (ways: Record<number, Line[]>) => {
    for (const [width, lines] of Object.entries(ways)) {
      for (const line of lines) picture.stroke(here(line), ROAD, Number(width) * metre)
    }
  }
  for (const outline of city.woods) picture.fill(here(outline), crowns)
  draw(city.streets)
  picture.stroke(here(city.track), FIELD, 70 * metre)
  picture.fill(here(city.track), crowns)
  picture.stroke(here(city.track), TRACK, 10 * metre)
  for (const outline of city.waters) picture.fill(here(outline), waves)
  draw(city.crossings)
  return picture.toPng()
}
