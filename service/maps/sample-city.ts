/*
 * Draws the sample city as a map of encoded polylines and named places. Shapes are laid out as
 * spots, in metres along and across the river, then turned into points, thinned and encoded as
 * positions. Streets come from a seeded generator and are cut wherever they meet the park, the
 * lake, the hill or the stadium. The map is drawn on first use, and later callers share that same
 * object.
 */
import type { MapBackgroundFile } from '../../src/maps/panel/background.ts'
import { pointWeights } from '../../src/maps/thinning.ts'
import { seededRandom } from '../random.ts'
import {
  BRIDGES,
  EMBANKMENT,
  heightOf,
  hillTrail,
  lakePath,
  parkPath,
  spotToPoint,
  toPosition,
  traceRoute,
  trackLane,
  type Point,
  type Spot,
} from '../runs/city.ts'
import { encodePolyline } from '../runs/courses.ts'

/** The city's map, with the river, paths, hill and track of the sample runs */

const BANK = EMBANKMENT - 45
const RIVER_END = 11_000

/** Streets along the river and at right angles to it; the blocks between them are uneven, as in a town that grew. */
const ALONG = {
  south: [-3650, -3050, -2500, -2050, -1600, -1250, -900, -520],
  north: [470, 700, 1400, 1850, 2450, 3150, 3700],
}
const ACROSS = [
  -7100, -6300, -5200, -4500, -3900, -3250, -2600, -1950, -1300, -620, 0, 640, 1300, 1950, 2600, 3200, 3900,
  5000, 5700, 6600, 7400,
]
const AVENUES = new Set<number>([...BRIDGES, -1600, 1400])

/** An ellipse `room` metres outside a closed path, or inside it if `room` is negative */
function ellipseAround(path: Spot[], room: number) {
  const extents = [0, 1].map((axis) => {
    const values = path.map((spot) => spot[axis]!)
    const [least, most] = [Math.min(...values), Math.max(...values)]
    return { centre: (least + most) / 2, half: (most - least) / 2 + room }
  })
  const [length, width] = [extents[0]!, extents[1]!]
  return {
    centre: [length.centre, width.centre] as Spot,
    holds: ([along, across]: Spot) =>
      Math.hypot((along - length.centre) / length.half, (across - width.centre) / width.half) < 1,
    outline: Array.from({ length: 73 }, (_, step): Spot => {
      // Steps of 5 degrees; the last of the 73 spots repeats the first, which closes the line.
      const angle = (step / 72) * 2 * Math.PI
      return [length.centre + length.half * Math.cos(angle), width.centre + width.half * Math.sin(angle)]
    }),
  }
}

const park = ellipseAround(parkPath, -20)
const lake = ellipseAround(lakePath, -80)
const hilltop = hillTrail.at(-1)!

/**
 * These ellipses are larger than the drawn ones, so streets stop short of the shapes: the
 * half-axes differ by 50 metres for the park (30 against -20) and by 140 for the lake (60 against
 * -80).
 */
const unbuilt = [ellipseAround(parkPath, 30), ellipseAround(lakePath, 60)]
const isOpenGround = (spot: Spot) =>
  unbuilt.every(({ holds }) => !holds(spot)) &&
  Math.hypot(spot[0] - hilltop[0], spot[1] - hilltop[1]) > 880 &&
  Math.hypot(spot[0] + 1950, spot[1] + 1250) > 130

/** The parts of a street outside the park, the lake, the hill and the stadium */
function pieces(from: Spot, to: Spot): Spot[][] {
  const found: Spot[][] = [[]]
  for (const spot of traceRoute(from, to)) {
    // The first blocked spot ends a piece, and further ones add nothing. The filter below drops an
    // empty last piece and stubs of one or two spots.
    if (isOpenGround(spot)) found.at(-1)!.push(spot)
    else if (found.at(-1)!.length) found.push([])
  }
  return found.filter((piece) => piece.length > 2)
}

/**
 * The fixed seed repeats the same town only while random values are drawn in the same order; an
 * added call or a swapped loop changes what is drawn after it.
 */
function drawStreets() {
  const random = seededRandom(1900)
  const drawn = { avenues: [] as Spot[][], streets: [] as Spot[][], lanes: [] as Spot[][] }
  const uneven = () => random.between(-350, 350)
  for (const rows of [ALONG.south, ALONG.north]) {
    const [nearest, farthest] = rows === ALONG.south ? [-EMBANKMENT, -3650] : [EMBANKMENT, 3700]
    for (const across of rows) {
      const rank = AVENUES.has(across) ? 'avenues' : 'streets'
      drawn[rank].push(...pieces([-7300 + uneven(), across], [7500 + uneven(), across]))
    }
    for (const along of ACROSS) {
      const rank = AVENUES.has(along) ? 'avenues' : 'streets'
      drawn[rank].push(...pieces([along, nearest], [along, farthest + uneven() / 2]))
    }
    // After `slice(1)`, `row` is the index of the previous street: the first pass in the south has
    // `across` -3050 and `before` -3650, so `middle` lies between -3440 and -3260. The lists must
    // stay sorted for neighbours to bound one block.
    for (const [row, across] of rows.slice(1).entries()) {
      for (const [column, along] of ACROSS.slice(1).entries()) {
        const [before, beside] = [rows[row]!, ACROSS[column]!]
        const middle = before + (across - before) * random.between(0.35, 0.65)
        const isHalved = random.chance(0.75)
        if (isHalved) drawn.lanes.push(...pieces([beside, middle], [along, middle]))
        for (const part of random.chance(0.5) ? [0.5] : [0.33, 0.67]) {
          const lane = beside + (along - beside) * part
          // In a halved block, some lanes end at the middle lane. An undivided block draws no
          // random value here.
          const end = isHalved && random.chance(0.4) ? middle : across
          drawn.lanes.push(...pieces([lane, before], [lane, end]))
        }
      }
    }
  }
  return drawn
}

/** The contour line of the hill at that height */
const contour = (height: number): Spot[] =>
  Array.from({ length: 61 }, (_, step) => {
    const angle = (step / 60) * 2 * Math.PI
    const at = (away: number): Spot => [
      hilltop[0] + away * Math.cos(angle),
      hilltop[1] + away * Math.sin(angle),
    ]
    // Walks outwards in steps of 5 metres until the ground is no higher than `height`, so the
    // ground must fall that low in each direction or the loop won't end.
    let away = 0
    while (heightOf(at(away)) > height) away += 5
    return at(away)
  })

/**
 * Both banks run the same way; the satellite tiles reverse the second to join them into one
 * outline.
 */
const bank = (across: number) => traceRoute([-RIVER_END, across], [RIVER_END, across])

/** Without the points that change a line by less than a metre */
function thin(points: Point[]): Point[] {
  const weights = pointWeights(
    points.map(([east]) => east),
    points.map(([, north]) => north),
  )
  return points.filter((_, index) => weights[index]! > 1)
}

/**
 * Thinning comes before `toPosition`, because its limit is in metres, not degrees.
 */
const draw = (lines: Spot[][]) =>
  lines.map((line) => encodePolyline(thin(line.map(spotToPoint)).map(toPosition)))

const named = (name: string, spot: Spot): [string, number, number] => {
  const [longitude, latitude] = toPosition(spotToPoint(spot))
  return [name, Number(longitude.toFixed(5)), Number(latitude.toFixed(5))]
}

/**
 * The satellite tiles rely on the order of `contours`: the first, at height 30, becomes a wood and
 * the last is the track.
 */
function drawCity(): MapBackgroundFile {
  const { avenues, streets, lanes } = drawStreets()
  return {
    water: [draw([bank(-BANK), bank(BANK)]), draw([lake.outline])],
    parks: draw([park.outline]),
    avenues: draw(avenues),
    streets: draw(streets),
    lanes: draw(lanes),
    paths: draw([
      traceRoute([-7200, -EMBANKMENT], [7400, -EMBANKMENT]),
      traceRoute([-7200, EMBANKMENT], [7400, EMBANKMENT]),
      parkPath,
      lakePath,
      hillTrail,
    ]),
    bridges: draw(BRIDGES.map((along) => traceRoute([along, -EMBANKMENT], [along, EMBANKMENT]))),
    contours: [
      ...draw([30, 45, 60, 75, 90, 105, 120].map(contour)),
      encodePolyline(trackLane.map(toPosition)),
    ],
    places: [
      named('江北公园', park.centre),
      named('滨江绿道', [1450, -360]),
      named('镜湖', lake.centre),
      named('北山', [hilltop[0], hilltop[1] + 120]),
      named('市体育场', [-1950, -1420]),
      named('城南', [300, -1100]),
      named('青江', [-3900, 0]),
    ],
  }
}

let drawn: MapBackgroundFile | undefined
export const sampleCity = () => (drawn ??= drawCity())
