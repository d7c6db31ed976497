import type { SegmentDirection } from '../../src/lib/api/segments.ts'
import { sampleId, type SampleName } from '../people.ts'
import { seededRandom } from '../random.ts'
import { joinedPieces, type Activity } from '../runs/activity.ts'
import { bestTimes, EFFORT_DISTANCES } from '../runs/efforts.ts'
import { FASTEST_RUN, type Outing } from '../runs/outing.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { passesAcross, passesOver, type Pass } from './passes.ts'
import type { Path } from './paths.ts'
import { sampleDetailsOf, type Segment } from './segments.ts'

/** A runner's result on a segment */
export interface Effort {
  userId: number
  /** Null for a time from the sample data */
  run: { activity: Activity; outing: Outing; pass: Pass } | null
  /** Milliseconds since 1970 */
  startedAt: number
  millis: number
  /** The time of each pass during this run, in milliseconds and in order */
  reps: readonly number[]
  stopped: boolean
  lane: number | null
}

/** What is compared on a segment: times over all of it or, on a running track, over a distance */
export interface Course {
  segment: Segment
  direction: SegmentDirection
  distance: number | null
}

export const TRACK_DISTANCES = [400, 800, 1000, 1500, 3000, 5000, 10_000]

/** The course whose results are shown in lists */
export const defaultCourse = (segment: Segment): Course => ({
  segment,
  direction: 'FORWARD',
  distance: segment.kind === 'TRACK_400' ? 400 : null,
})

/** Everything that is compared on a segment */
export function coursesOn(segment: Segment): Course[] {
  const usual = defaultCourse(segment)
  if (usual.distance) return TRACK_DISTANCES.map((distance) => ({ ...usual, distance }))
  return segment.back ? [usual, { ...usual, direction: 'BACKWARD' }] : [usual]
}

export const metresOf = ({ segment, distance }: Course) => distance ?? segment.way.length
const wayOf = ({ segment, direction }: Course) => (direction === 'BACKWARD' && segment.back) || segment.way

/** Metres per second; whoever is faster sits in a car. */
const FASTEST = { RUN: FASTEST_RUN, RIDE: 20 }
export const isPlausible = (course: Course, millis: number) =>
  (metresOf(course) * 1000) / millis <= FASTEST[course.segment.sport]

function timeOnTrack({ outings, bestTimes: times }: Activity, distance: number): number {
  const known = (EFFORT_DISTANCES as readonly number[]).indexOf(distance)
  return 1000 * (known < 0 ? bestTimes(joinedPieces(outings), [distance])[0]! : times[known]!)
}

/** Most runners keep to the inside lane. */
const laneOf = ({ seed }: Outing) => (seed % 9 < 7 ? 1 : 3 + (seed % 4))

type Over = NonNullable<Effort['run']>
const quickest = (over: readonly Over[]) =>
  over.reduce((least, next) => (next.pass.millis < least.pass.millis ? next : least))

/**
 * If the watch ran on during the drive home, the run and the drive are two efforts, so that the run still counts.
 * Its times only change if a part is cut off: where somebody was doesn't depend on corrected heart rates and laps.
 */
function effortsWithin(activity: Activity, course: Course): Effort[] {
  const { segment, distance } = course
  const { original, trim } = activity.corrections ?? {}
  const { outings } = (!trim && original) || activity
  if (outings[0]?.sport !== segment.sport) return []
  const way = wayOf(course)
  const found = [
    ...outings.flatMap((outing) => passesOver(way, outing).map((pass) => ({ outing, pass }))),
    ...passesAcross(way, outings),
  ]
  // Most activities don't pass the segment.
  if (!found.length) return []
  const over = found
    .map((one): Over => ({ activity, ...one }))
    .sort((one, other) => one.pass.startedAt - other.pass.startedAt)
  const isOnFoot = ({ pass }: Over) => isPlausible(course, pass.millis)
  const [onFoot, driven] = [over.filter(isOnFoot), over.filter((one) => !isOnFoot(one))]
  return [onFoot, distance ? [] : driven].flatMap((passes): Effort[] => {
    if (!passes.length) return []
    const best = quickest(passes)
    const millis = distance ? timeOnTrack(activity, distance) : best.pass.millis
    if (!millis) return []
    return [
      {
        userId: activity.item.trainResult.userId!,
        run: best,
        startedAt: best.pass.startedAt,
        millis,
        reps: passes.map(({ pass }) => pass.millis),
        stopped: !distance && best.pass.stopped,
        lane: distance ? laneOf(best.outing) : null,
      },
    ]
  })
}

const effortsIn = (activities: readonly Activity[], course: Course) =>
  activities.flatMap((activity) => effortsWithin(activity, course))

/** Caches the efforts in the activities with which a diary begins. */
const known = new WeakMap<readonly Activity[], WeakMap<Path, Map<number | null, Effort[]>>>()

function effortsGiven(given: readonly Activity[], course: Course): Effort[] {
  const byWay = known.get(given) ?? new WeakMap<Path, Map<number | null, Effort[]>>()
  known.set(given, byWay)
  const byDistance = byWay.get(wayOf(course)) ?? new Map<number | null, Effort[]>()
  byWay.set(wayOf(course), byDistance)
  let efforts = byDistance.get(course.distance)
  if (!efforts) byDistance.set(course.distance, (efforts = effortsIn(given, course)))
  return efforts
}

const DAY = 86_400_000

/** The time that the sample data gives this person there, if any */
function sampleEffortsOf(world: World, { segment, direction, distance }: Course, userId: number): Effort[] {
  const sample = sampleDetailsOf(segment)?.board.find(({ who }) => sampleId[who as SampleName] === userId)
  if (!sample || direction === 'BACKWARD' || distance) return []
  const [minutes, seconds] = sample.pace.split(':').map(Number) as [number, number]
  const daysAgo = seededRandom(userId * 31 + segment.id).whole(20, 300)
  const millis = Math.round((minutes * 60 + seconds) * segment.way.length)
  const startedAt = Math.floor(world.now().getTime() / DAY - daysAgo) * DAY
  return [{ userId, run: null, startedAt, millis, reps: [millis], stopped: false, lane: null }]
}

const isPublic = ({ run }: Effort) => run?.activity.item.trainResult.visibility !== 'PRIVATE'

/** Includes what was recorded during a drive. Private runs never count. */
export function allEffortsOf(world: World, userId: number, course: Course): Effort[] {
  const { given, activities } = diaryOf(world, userId)
  const begun = effortsGiven(given, course)
  const isUntouched =
    activities.length === given.length && activities.every((activity, place) => activity === given[place])
  const recorded = isUntouched ? begun : effortsIn(activities, course)
  const sample = given.length && !begun.length ? sampleEffortsOf(world, course, userId) : []
  return [...sample, ...recorded].filter(isPublic)
}

/** Without drives; at most one for each activity */
export const plausibleEffortsOf = (world: World, userId: number, course: Course): Effort[] =>
  allEffortsOf(world, userId, course).filter(({ millis }) => isPlausible(course, millis))
