import type { SegmentDirection, SegmentKind } from '../../src/lib/api/segments.ts'
import written from '../data/segments.json'
import { heightOf, spotToPoint, toPosition, traceRoute, type Spot } from '../runs/city.ts'
import { courseLength, encodePolyline, routeReader, type CourseName } from '../runs/courses.ts'
import { worldPart, type World } from '../world.ts'
import { distanceBetween, pathAlong, pathThrough, pointOn, reversed, type Path } from './paths.ts'

/** A named stretch. It never changes; results and comments are stored elsewhere. */
export interface Segment {
  id: number
  name: string
  sport: 'RUN' | 'RIDE'
  kind: SegmentKind | null
  way: Path
  /** The opposite direction, if both have a board */
  back: Path | null
  gain: number
  placeName: string | null
  sourceTeamId: number | null
  /** The runner who cut it from an activity; null for sample segments, and for those that the service found */
  creatorId: number | null
  /** Milliseconds since 1970; earlier efforts need no confirmation. */
  createdAt: number
  polyline: string
}

type WrittenSegment = (typeof written.segments)[number]

/** The ends of a loop are at most so many metres apart. */
const LOOP = 40
export const isLoop = ({ length, points }: Path) =>
  length > 300 && distanceBetween(points[0]!, points.at(-1)!) <= LOOP

const MAX_POINTS = 120

function polylineOf(way: Path): string {
  const steps = Math.min(MAX_POINTS, way.points.length - 1)
  return encodePolyline(
    Array.from({ length: steps + 1 }, (_, step) => toPosition(pointOn(way, (step / steps) * way.length))),
  )
}

type Made = Omit<Segment, 'back' | 'polyline'>
const segmentFrom = (made: Made): Segment => ({
  ...made,
  back: made.kind === 'FLAT' && !isLoop(made.way) ? reversed(made.way) : null,
  polyline: polylineOf(made.way),
})

const climbOf = (heights: readonly number[]) =>
  heights.slice(1).reduce((sum, height, index) => sum + Math.max(0, height - heights[index]!), 0)

function wayWritten({ way }: WrittenSegment): Pick<Segment, 'way' | 'gain'> {
  if (way.spots) {
    const spots = traceRoute(...(way.spots as unknown as Spot[]))
    return { way: pathThrough(spots.map(spotToPoint)), gain: climbOf(spots.map(heightOf)) }
  }
  const course = way.course as CourseName
  const { from = 0, to = courseLength(course) } = way
  const { point, ascent } = routeReader({ course, metres: Math.max(to, courseLength(course)) })
  return { way: pathAlong(to - from, (metres) => point(from + metres)), gain: ascent(to) - ascent(from) }
}

/** All worlds share these segments, so that the efforts of sample runs on them are found only once. */
const GIVEN = written.segments.map((one) =>
  segmentFrom({
    id: one.id,
    name: one.name,
    sport: one.sport as Segment['sport'],
    kind: one.kind as SegmentKind | null,
    ...wayWritten(one),
    placeName: one.place,
    sourceTeamId: one.team,
    creatorId: null,
    createdAt: 0,
  }),
)

const WRITTEN = new Map(written.segments.map((one) => [one.id, one]))
/** What the sample data says about a segment; undefined for new ones */
export const sampleDetailsOf = ({ id }: Segment): WrittenSegment | undefined => WRITTEN.get(id)

export const segments = worldPart('segments', () => [...GIVEN])

export const segmentWithId = (world: World, id: number): Segment | undefined =>
  segments(world).find((segment) => segment.id === id)

export function addSegment(world: World, made: Omit<Made, 'id' | 'createdAt'>): Segment {
  const all = segments(world)
  const segment = segmentFrom({ ...made, id: all.at(-1)!.id + 1, createdAt: world.now().getTime() })
  all.push(segment)
  return segment
}

const WINDS = ['东', '北', '西', '南']

export function directionLabel({ way }: Segment, direction: SegmentDirection): string {
  const [[east, north], [toEast, toNorth]] = [way.points[0]!, way.points.at(-1)!]
  const quarter = Math.round(Math.atan2(toNorth - north, toEast - east) / (Math.PI / 2)) + 4
  return `往${WINDS[(quarter + (direction === 'BACKWARD' ? 2 : 0)) % 4]}`
}
