import { METRES_PER_DEGREE } from '../../src/maps/distance.ts'

/**
 * The invented city of the sample runners: a river with five bridges, streets along and across it, a park, a lake, a
 * hill and a running track. Places are given in metres along and across the river. The farther a street is from the
 * river, the less it follows the river's bends.
 */

/** Metres east and north of the city's centre */
export type Point = readonly [east: number, north: number]
/** Degrees, WGS-84 */
export type Position = [longitude: number, latitude: number]
/** Metres downstream from the middle bridge, and north of midstream */
export type Spot = readonly [along: number, across: number]

const CENTRE: Position = [117.42, 30.86]
const METRES_PER_LONGITUDE = METRES_PER_DEGREE * Math.cos((CENTRE[1] * Math.PI) / 180)
export const DOWNSTREAM = (16 * Math.PI) / 180

export const toPosition = ([east, north]: Point): Position => [
  CENTRE[0] + east / METRES_PER_LONGITUDE,
  CENTRE[1] + north / METRES_PER_DEGREE,
]

export const toPoint = ([longitude, latitude]: Position): Point => [
  (longitude - CENTRE[0]) * METRES_PER_LONGITUDE,
  (latitude - CENTRE[1]) * METRES_PER_DEGREE,
]

const turned = (x: number, y: number): Point => [
  x * Math.cos(DOWNSTREAM) - y * Math.sin(DOWNSTREAM),
  x * Math.sin(DOWNSTREAM) + y * Math.cos(DOWNSTREAM),
]

const bend = (along: number) => 420 * Math.sin(along / 1500) + 160 * Math.sin(along / 640 + 1)

export const spotToPoint = ([along, across]: Spot): Point =>
  turned(along, across + bend(along) * Math.exp(-Math.abs(across) / 1800))

/** The route through these spots, in steps short enough to follow every bend */
export function traceRoute(...spots: Spot[]): Spot[] {
  const way = spots.slice(0, 1)
  for (const [index, [along, across]] of spots.slice(1).entries()) {
    const [fromAlong, fromAcross] = spots[index]!
    const steps = Math.ceil(Math.hypot(along - fromAlong, across - fromAcross) / 50)
    for (let step = 1; step <= steps; step++) {
      const share = step / steps
      way.push([fromAlong + (along - fromAlong) * share, fromAcross + (across - fromAcross) * share])
    }
  }
  return way
}

function ring([along, across]: Spot, length: number, width: number): Spot[] {
  return Array.from({ length: 73 }, (_, step) => {
    const angle = (step / 72) * 2 * Math.PI
    return [along + (length / 2) * Math.cos(angle), across + (width / 2) * Math.sin(angle)]
  })
}

const BANK = 190
/** Metres from midstream to the riverside paths, which are on the embankments */
export const EMBANKMENT = 235
export const BRIDGES = [-5200, -2600, 0, 2600, 5000] as const

const PARK: Spot = [1300, 1050]
const LAKE: Spot = [-4200, 2350]
const HILL: Spot = [4300, 2500]
const TRACK: Spot = [-1950, -1250]

const HILL_HEIGHT = 118
const HILL_RADIUS = 560

export const parkPath = ring(PARK, 1960, 580)
export const lakePath = ring(LAKE, 2760, 1660)
/** From a street, in a spiral up to the top of the hill */
export const hillTrail: Spot[] = [
  ...traceRoute([2600, 1500], [3450, 1900]),
  ...Array.from({ length: 61 }, (_, step): Spot => {
    const [left, angle] = [1 - step / 60, Math.PI * (1.2 - step / 24)]
    return [HILL[0] + 950 * left * Math.cos(angle), HILL[1] + 950 * left * Math.sin(angle)]
  }),
]

/** Metres above sea level */
export function heightOf([along, across]: Spot): number {
  const fromRiver = Math.abs(across)
  const ground = 9 + fromRiver / 260 + 1.1 * Math.sin(along / 140) * Math.cos(across / 310)
  const embankment = 5 * Math.exp(-Math.max(0, fromRiver - 260) / 60)
  const bridge = fromRiver < BANK ? 5 * (1 - (fromRiver / BANK) ** 2) : 0
  const toHilltop = Math.hypot(along - HILL[0], across - HILL[1]) / HILL_RADIUS
  return ground + embankment + bridge + HILL_HEIGHT * Math.exp(-(toHilltop ** 2))
}

/** The inner lane, where a lap is 400 m */
export const trackLane: Point[] = (() => {
  const [east, north] = spotToPoint(TRACK)
  const radius = 36.8
  const straight = 84.39
  const curve = (centre: number, from: number) =>
    Array.from({ length: 37 }, (_, step) => {
      const angle = from + (step / 36) * Math.PI
      return turned(centre + radius * Math.cos(angle), radius * Math.sin(angle))
    })
  const lane = [...curve(straight / 2, -Math.PI / 2), ...curve(-straight / 2, Math.PI / 2)]
  return [...lane, lane[0]!].map(([x, y]) => [east + x, north + y])
})()
