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
  type Position,
  type Spot,
} from './city.ts'
import { ridgeHeights, ridgeTrail } from './mountains.ts'

/** The courses of the sample runners. Each ends where it starts, and every run on it begins there. */

const round = (...spots: Spot[]) => traceRoute(...spots, spots[0]!)
const thereAndBack = (...spots: Spot[]) => traceRoute(...spots, ...spots.slice(0, -1).reverse())

const [, west, middle, east, farEast] = BRIDGES
/** Over two bridges: down one bank and up the other */
const overBridges = (from: number, to: number) =>
  round([from, -EMBANKMENT], [to, -EMBANKMENT], [to, EMBANKMENT], [from, EMBANKMENT])

const WAYS = {
  riverside: { name: '滨江绿道', spots: thereAndBack([-300, -EMBANKMENT], [6300, -EMBANKMENT]) },
  fromBridge: { name: '沿江', spots: thereAndBack([0, -EMBANKMENT], [6600, -EMBANKMENT]) },
  northBank: { name: '北岸', spots: thereAndBack([900, EMBANKMENT], [-6300, EMBANKMENT]) },
  bridges: { name: '两桥', spots: overBridges(middle, east) },
  longBridges: { name: '四桥', spots: overBridges(west, farEast) },
  wholeRiver: { name: '青江', spots: overBridges(BRIDGES[0], farEast) },
  park: { name: '江北公园', spots: parkPath },
  lake: { name: '环湖', spots: lakePath },
  streets: { name: '城南', spots: round([-1300, -900], [1300, -900], [1300, -1600], [-1300, -1600]) },
  hill: { name: '北山', spots: thereAndBack(...hillTrail) },
} satisfies Record<string, { name: string; spots: Spot[] }>

export type CourseName = keyof typeof WAYS | 'track' | 'ridge'

/** A course as tables with one value every `spacing` metres, so that any position on it is found quickly */
interface Course {
  name: string
  length: number
  spacing: number
  /** On a track, runs are counted in laps and don't turn back. */
  inLaps: boolean
  east: number[]
  north: number[]
  height: number[]
  /** Metres climbed and descended since the start; `heightSum` is the elevation added up over the distance. */
  ascent: number[]
  descent: number[]
  heightSum: number[]
  lowest: number[]
  highest: number[]
}

/** Values at even distances, interpolated from those at the course's points */
function resample(distances: number[], values: number[], spacing: number, count: number): number[] {
  let next = 1
  return Array.from({ length: count + 1 }, (_, place) => {
    const at = place * spacing
    while (next < distances.length - 1 && distances[next]! < at) next++
    const share = (at - distances[next - 1]!) / (distances[next]! - distances[next - 1]! || 1)
    return values[next - 1]! + (values[next]! - values[next - 1]!) * Math.min(1, share)
  })
}

/** Values that develop along the course, such as the metres climbed or the lowest elevation so far */
function running(heights: number[], add: (sum: number, height: number, before: number) => number, start = 0) {
  let sum = start
  return heights.map((height, place) => (place ? (sum = add(sum, height, heights[place - 1]!)) : start))
}

function survey(name: string, points: Point[], heights: number[], inLaps: boolean): Course {
  const distances = [0]
  for (const [index, [east, north]] of points.slice(1).entries()) {
    const [fromEast, fromNorth] = points[index]!
    distances.push(distances[index]! + Math.hypot(east - fromEast, north - fromNorth))
  }
  const length = distances.at(-1)!
  const count = Math.ceil(length / (inLaps ? 5 : 25))
  const spacing = length / count
  const even = (values: number[]) => resample(distances, values, spacing, count)
  const height = even(heights)
  return {
    name,
    length,
    spacing,
    inLaps,
    east: even(points.map(([east]) => east)),
    north: even(points.map(([, north]) => north)),
    height,
    ascent: running(height, (sum, now, before) => sum + Math.max(0, now - before)),
    descent: running(height, (sum, now, before) => sum + Math.max(0, before - now)),
    heightSum: running(height, (sum, now, before) => sum + ((now + before) / 2) * spacing),
    lowest: running(height, (least, now) => Math.min(least, now), height[0]),
    highest: running(height, (most, now) => Math.max(most, now), height[0]),
  }
}

const courses = Object.fromEntries(
  Object.entries(WAYS).map(([key, { name, spots }]) => [
    key,
    survey(name, spots.map(spotToPoint), spots.map(heightOf), false),
  ]),
) as Record<CourseName, Course>
courses.track = survey(
  '市体育场',
  trackLane,
  trackLane.map(() => 14),
  true,
)

courses.ridge = survey('西岭', ridgeTrail, ridgeHeights, false)

export const courseName = (course: CourseName) => courses[course].name
export const courseLength = (course: CourseName) => courses[course].length
export const COURSES = Object.keys(courses) as CourseName[]

function read(course: Course, table: number[], metres: number): number {
  const place = metres / course.spacing
  const before = Math.min(Math.floor(place), table.length - 1)
  const value = table[before]!
  return value + ((table[before + 1] ?? value) - value) * (place - before)
}

/** A distance on a course: whole rounds, and the rest out and back; on a track, only laps */
export interface Route {
  course: CourseName
  metres: number
}

function wayOf({ course: name, metres }: Route) {
  const course = courses[name]
  const rounds = Math.floor(metres / course.length)
  const inRounds = course.inLaps ? metres : rounds * course.length
  return { course, rounds, inRounds, turn: (metres - inRounds) / 2 }
}

/** Where on the course a run turns back, and where it ends: metres from the start, with every whole round added */
export function turningPointOf(route: Route): { furthest: number; end: number } {
  const { inRounds, turn } = wayOf(route)
  return { furthest: inRounds + turn, end: inRounds }
}

/** The position on the course after `run` metres */
function placeOnCourse({ course, inRounds, turn }: ReturnType<typeof wayOf>, run: number): number {
  if (run <= inRounds) return run % course.length
  const beyond = run - inRounds
  return beyond <= turn ? beyond : Math.max(0, 2 * turn - beyond)
}

/**
 * The total of a cumulative table after `run` metres. The way back adds values of `backwards`, because what was climbed
 * is now descended.
 */
function grown(way: ReturnType<typeof wayOf>, run: number, table: number[], backwards: number[]): number {
  const { course, inRounds, turn } = way
  const round = Math.min(run, inRounds)
  const whole = Math.floor(round / course.length)
  const before = whole * table.at(-1)! + read(course, table, round - whole * course.length)
  if (run <= inRounds) return before
  const beyond = run - inRounds
  if (beyond <= turn) return before + read(course, table, beyond)
  const back = read(course, backwards, turn) - read(course, backwards, Math.max(0, 2 * turn - beyond))
  return before + read(course, table, turn) + back
}

/** The positions, elevations and climbs of a route after any number of metres */
export function routeReader(route: Route) {
  const way = wayOf(route)
  const { course } = way
  return {
    point(run: number): Point {
      const at = placeOnCourse(way, run)
      return [read(course, course.east, at), read(course, course.north, at)]
    },
    height: (run: number) => read(course, course.height, placeOnCourse(way, run)),
    ascent: (run: number) => grown(way, run, course.ascent, course.descent),
    descent: (run: number) => grown(way, run, course.descent, course.ascent),
  }
}

/** The lowest, highest and mean elevation on the routes */
export function elevationFigures(routes: Route[]) {
  const ways = routes.map((route) => {
    const way = wayOf(route)
    const { course, rounds, turn } = way
    const reach = rounds ? course.length : turn || route.metres
    return {
      lowest: read(course, course.lowest, reach),
      highest: read(course, course.highest, reach),
      sum: grown(way, route.metres, course.heightSum, course.heightSum),
    }
  })
  return {
    lowest: Math.min(...ways.map(({ lowest }) => lowest)),
    highest: Math.max(...ways.map(({ highest }) => highest)),
    mean:
      ways.reduce((sum, way) => sum + way.sum, 0) /
      routes.reduce((metres, route) => metres + route.metres, 0),
  }
}

/** In chunks of five bits, the lowest first */
function encodeNumber(value: number): string {
  let rest = value < 0 ? ~(value << 1) : value << 1
  let text = ''
  for (; rest >= 0x20; rest >>= 5) text += String.fromCharCode((0x20 | (rest & 0x1f)) + 63)
  return text + String.fromCharCode(rest + 63)
}

/** The common polyline encoding: differences between positions, with five decimal places */
export function encodePolyline(positions: Position[]): string {
  let [latitude, longitude] = [0, 0]
  return positions
    .map(([east, north]) => {
      const [toLatitude, toLongitude] = [Math.round(north * 1e5), Math.round(east * 1e5)]
      const text = encodeNumber(toLatitude - latitude) + encodeNumber(toLongitude - longitude)
      ;[latitude, longitude] = [toLatitude, toLongitude]
      return text
    })
    .join('')
}

/** Rounded to 100 metres, so that similar runs on a course share a polyline. On a track, only one lap is drawn. */
function drawn({ course, metres }: Route): Route {
  const { inLaps, length } = courses[course]
  return {
    course,
    metres: Math.max(100, Math.round((inLaps ? Math.min(metres, length) : metres) / 100) * 100),
  }
}

function positionsOn(route: Route): Position[] {
  const course = routeReader(route)
  const steps = Math.max(24, Math.min(100, Math.ceil(route.metres / 150)))
  return Array.from({ length: steps + 1 }, (_, step) =>
    toPosition(course.point((step / steps) * route.metres)),
  )
}

const polylines = new Map<string, string>()

export function routePolyline(routes: Route[]): string {
  const lines = routes.map(drawn)
  const key = lines.map(({ course, metres }) => course + metres).join()
  let polyline = polylines.get(key)
  if (polyline === undefined) polylines.set(key, (polyline = encodePolyline(lines.flatMap(positionsOn))))
  return polyline
}
