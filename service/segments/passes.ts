import { sumOf } from '../../src/lib/checks.ts'
import { joinedPieces } from '../runs/activity.ts'
import { toPoint } from '../runs/city.ts'
import { COURSES, courseLength, routeReader, turningPointOf, type CourseName } from '../runs/courses.ts'
import { piecesOf, type Outing } from '../runs/outing.ts'
import { activitySamplesOf } from '../training/diary.ts'
import { findPasses, pathAlong, pathSection, pathThrough, reversed, type Path, type Span } from './paths.ts'

/**
 * Finds out when an outing passed over a way, such as that of a segment. Simulated outings follow a dozen courses, so a
 * way is searched for once on each course, and then it is enough to know how far along the course an outing went.
 * Other outings are searched themselves. All worlds share what is found.
 */

/** One pass over a way; `from` and `to` are metres since the start of the outing. */
export interface Pass extends Span {
  /** Milliseconds since 1970 */
  startedAt: number
  millis: number
  /** The runner stood still during this pass. */
  stopped: boolean
}

// ---- Times along an outing ----

interface Clock {
  /** Metres and seconds since the start, at the ends of each piece or at each sample */
  metres: Float64Array
  seconds: Float64Array
}

const clocks = new WeakMap<Outing, Clock>()

function clockFrom(outing: Outing): Clock {
  const { recorded } = outing
  if (recorded) {
    const samples = recorded.samples.filter(({ distance }) => typeof distance === 'number')
    return {
      metres: Float64Array.from(samples, ({ distance }) => distance!),
      seconds: Float64Array.from(
        samples,
        ({ timestamp }) => (Date.parse(String(timestamp)) - outing.startedAt) / 1000,
      ),
    }
  }
  const pieces = piecesOf(outing)
  return {
    metres: Float64Array.from(pieces.flatMap(({ startM, metres }) => [startM, startM + metres])),
    seconds: Float64Array.from(pieces.flatMap(({ startS, seconds }) => [startS, startS + seconds])),
  }
}

function clockOf(outing: Outing): Clock {
  let clock = clocks.get(outing)
  if (!clock) clocks.set(outing, (clock = clockFrom(outing)))
  return clock
}

/**
 * A runner who stops at a place leaves it later than they reach it. A pass lasts from leaving its start until reaching
 * its end.
 */
function secondsAt({ metres, seconds }: Clock, at: number, isLeaving: boolean): number {
  let next = 1
  while (next < metres.length - 1 && (isLeaving ? metres[next]! <= at : metres[next]! < at)) next++
  const length = metres[next]! - metres[next - 1]!
  const share = length ? Math.min(1, Math.max(0, (at - metres[next - 1]!) / length)) : Number(isLeaving)
  return seconds[next - 1]! + (seconds[next]! - seconds[next - 1]!) * share
}

const STANDING_SECONDS = 10

function standsWithin({ metres, seconds }: Clock, { from, to }: Span): boolean {
  return metres.some(
    (at, place) =>
      place > 0 &&
      at > from &&
      at < to &&
      at - metres[place - 1]! < 1 &&
      seconds[place]! - seconds[place - 1]! >= STANDING_SECONDS,
  )
}

function timed(outing: Outing, span: Span): Pass {
  const clock = clockOf(outing)
  const start = secondsAt(clock, span.from, true)
  return {
    ...span,
    startedAt: outing.startedAt + Math.round(start * 1000),
    millis: Math.round((secondsAt(clock, span.to, false) - start) * 1000),
    stopped: standsWithin(clock, span),
  }
}

// ---- On the courses ----

interface OnCourse {
  length: number
  /** Passes that begin in the first round, in the course's direction and against it */
  ahead: Span[]
  back: Span[]
}

const courseWays = new Map<string, Path>()

/** The course, repeated so often that a way of `beyond` metres can begin anywhere in the first round */
function unrolled(course: CourseName, beyond: number): Path {
  const rounds = 1 + Math.ceil((beyond * 1.1) / courseLength(course))
  const key = course + rounds
  let path = courseWays.get(key)
  if (!path) {
    const metres = rounds * courseLength(course)
    courseWays.set(key, (path = pathAlong(metres, routeReader({ course, metres }).point)))
  }
  return path
}

const places = new WeakMap<Path, Map<CourseName, OnCourse | null>>()

function placesOf(way: Path): Map<CourseName, OnCourse | null> {
  let found = places.get(way)
  if (!found) {
    found = new Map(
      COURSES.map((course) => {
        const length = courseLength(course)
        const path = unrolled(course, way.length)
        const inFirstRound = ({ from }: Span) => from < length - 1
        const ahead = findPasses(path, way).filter(inFirstRound)
        const back = findPasses(path, reversed(way)).filter(inFirstRound)
        return [course, ahead.length || back.length ? { length, ahead, back } : null]
      }),
    )
    places.set(way, found)
  }
  return found
}

const turnings = new WeakMap<Path, ReadonlySet<CourseName>>()

/**
 * A way that turns round is on no course as a whole, but its first and last thirds can be. Outings on these courses are
 * searched themselves.
 */
function coursesWithEnds(way: Path): ReadonlySet<CourseName> {
  let found = turnings.get(way)
  if (!found) {
    const third = way.length / 3
    const isWhole = [...placesOf(way).values()].some(Boolean)
    const ends = isWhole ? [] : [pathSection(way, 0, third), pathSection(way, 2 * third, way.length)]
    found = new Set(COURSES.filter((course) => ends.some((end) => placesOf(end).get(course))))
    turnings.set(way, found)
  }
  return found
}

/** A run that ends up to so many metres before the end of a way still counts. */
const SLACK = 10

function spansOnCourse(way: Path, route: NonNullable<Outing['route']>): Span[] {
  const found = placesOf(way).get(route.course)
  if (!found) return []
  const { furthest, end } = turningPointOf(route)
  const spans: Span[] = []
  for (let start = 0; start < furthest; start += found.length) {
    for (const { from, to } of found.ahead)
      if (start + to <= furthest + SLACK) spans.push({ from: start + from, to: start + to })
    for (const { from, to } of found.back)
      if (start + from >= end - SLACK && start + to <= furthest + SLACK)
        spans.push({ from: 2 * furthest - start - to, to: 2 * furthest - start - from })
  }
  return spans.sort((one, other) => one.from - other.from)
}

// ---- In a recording ----

const tracks = new WeakMap<Outing, Path | null>()

function recordedTrack({ recorded }: Outing): Path | null {
  const placed = recorded!.samples.filter(
    ({ positionLatitude, positionLongitude, distance }) =>
      positionLatitude && positionLongitude && typeof distance === 'number',
  )
  if (placed.length < 2 || placed.at(-1)!.distance! - placed[0]!.distance! < 1) return null
  return pathThrough(
    placed.map(({ positionLatitude, positionLongitude }) => toPoint([positionLongitude!, positionLatitude!])),
    placed.map(({ distance }) => distance!),
  )
}

/** Where an outing led; null without positions, such as indoors */
export function trackOf(outing: Outing): Path | null {
  if (!outing.recorded) {
    const { route } = outing
    return route && pathAlong(route.metres, routeReader(route).point)
  }
  let track = tracks.get(outing)
  if (track === undefined) tracks.set(outing, (track = recordedTrack(outing)))
  return track
}

// ---- Any outing ----

const passes = new WeakMap<Path, WeakMap<Outing, Pass[]>>()
const NONE: Pass[] = []

function spansOf(way: Path, outing: Outing): Span[] {
  const { recorded, route } = outing
  if (!recorded && placesOf(way).get(route!.course)) return spansOnCourse(way, route!)
  const track = trackOf(outing)
  return track ? findPasses(track, way) : []
}

export function passesOver(way: Path, outing: Outing): Pass[] {
  const { recorded, route } = outing
  const mayPass =
    recorded || (route && (placesOf(way).get(route.course) || coursesWithEnds(way).has(route.course)))
  if (!mayPass) return NONE
  const known = passes.get(way) ?? new WeakMap<Outing, Pass[]>()
  passes.set(way, known)
  let found = known.get(outing)
  if (!found) known.set(outing, (found = spansOf(way, outing).map((span) => timed(outing, span))))
  return found
}

// ---- Where the parts of a merged activity meet ----

interface Joined {
  /** All parts as one recording */
  whole: Outing
  /** Metres at which the watch was stopped and started again */
  joints: number[]
}

const merged = new WeakMap<readonly Outing[], Joined>()

function join(parts: readonly Outing[]): Joined {
  let joined = merged.get(parts)
  if (!joined) {
    const recorded = { pieces: joinedPieces(parts), samples: activitySamplesOf(parts) }
    let metres = 0
    const joints = parts.slice(0, -1).map(({ steps }) => (metres += sumOf(steps.map((step) => step.metres))))
    merged.set(parts, (joined = { whole: { ...parts[0]!, recorded }, joints }))
  }
  return joined
}

/** Passes that begin in one part and end in another, so that the parts alone don't have them */
export function passesAcross(way: Path, parts: readonly Outing[]): { outing: Outing; pass: Pass }[] {
  if (parts.length < 2) return []
  const { whole, joints } = join(parts)
  return passesOver(way, whole)
    .filter(({ from, to }) => joints.some((at) => from < at - SLACK && to > at + SLACK))
    .map((pass) => ({ outing: whole, pass }))
}

/** Whether a sample run covered more than half of the way, but ended or turned round before the way's end */
export function turnedBackOn(way: Path, { recorded, route }: Outing): boolean {
  const found = !recorded && route ? placesOf(way).get(route.course) : null
  if (!found) return false
  const { furthest } = turningPointOf(route!)
  return found.ahead.some(({ from, to }) => {
    const begun = (furthest - from) % found.length
    return begun > (to - from) / 2 && begun < to - from - SLACK && furthest > from
  })
}
