/*
 * Groups runs into repeated routes and derives names, climb, pace, stops and a heart-rate reading
 * from each group. Activities go through groupByRoute first; the other functions work on the
 * resulting RunRoute. Several of them take the first or last run as the oldest or latest, so the
 * order of the input matters. Readings are stored per runner and route by analyzeRoute and come
 * back through routeDetail.
 */
import type { CommonRoute, RouteDetail, RouteRun } from '../../src/lib/api/routes.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { medianOf } from '../../src/lib/checks.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { dayOf, isRun, joinedPieces, kilometresOf, type Activity } from '../runs/activity.ts'
import { courseName, routeReader, type CourseName } from '../runs/courses.ts'
import { distanceBetween } from '../segments/paths.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { analysisOf, type StoredAnalysis } from './analysis.ts'

/** Routes that somebody runs again and again. A route is a course and a distance in whole kilometres. */

export interface RunRoute {
  /**
   * The course name alone on a track, otherwise course and kilometres joined by a hyphen.
   */
  key: string
  course: CourseName
  /** Rounded to whole kilometres; null on a track */
  km: number | null
  /** Oldest first, if they are all by one runner */
  runs: Activity[]
}

const LAST_DAYS = 365
const OFTEN = 3

/**
 * Null for a run made of several outings or with a recorded track, since neither maps to one known
 * course.
 */
export const routeOfRun = ({ outings }: Activity) => {
  const [outing] = outings
  return outings.length === 1 && !outing!.recorded ? outing!.route : null
}

/**
 * Keeps the order of the input within each group, and orders the groups by their first run.
 * Activities that aren't runs, or have no single route, are skipped.
 */
export function groupByRoute(activities: readonly Activity[]): RunRoute[] {
  const routes = new Map<string, RunRoute>()
  for (const activity of activities) {
    const route = isRun(activity) && routeOfRun(activity)
    if (!route) continue
    const { course } = route
    // Rounding puts 9.6 km and 10.4 km on the same 10 km route, while 10.6 km goes to 11. On a
    // track the distance is ignored, so there is one group per runner's list.
    const km = course === 'track' ? null : Math.round(kilometresOf(activity))
    const key = km === null ? course : `${course}-${km}`
    const known = routes.get(key) ?? { key, course, km, runs: [] }
    known.runs.push(activity)
    routes.set(key, known)
  }
  return [...routes.values()]
}

/**
 * Routes with at least three runs within the last 365 days, the most frequent first. Callers that
 * cut the list rely on that order.
 */
export function commonRoutes(world: World, userId: number): RunRoute[] {
  const since = shiftDateKey(todayOf(world, userId), -LAST_DAYS)
  return groupByRoute(diaryOf(world, userId).activities.filter((activity) => dayOf(activity) >= since))
    .filter(({ runs }) => runs.length >= OFTEN)
    .sort((one, other) => other.runs.length - one.runs.length)
}

const startOf = ({ outings }: Activity) => new Date(outings[0]!.startedAt).toISOString()

/**
 * Seconds per kilometre: 3000 seconds for 10 km give 300.
 */
export const paceOf = (activity: Activity) =>
  Math.round(parseDurationSeconds(activity.item.summary?.exerciseTime) / kilometresOf(activity))

export const routeName = ({ course, km }: RunRoute) =>
  km ? `${courseName(course)} ${km} 公里` : courseName(course)

/** A runner who turns around passes the same point after a quarter and after three quarters of the distance. */
function isLoop({ course, km }: RunRoute): boolean {
  // A track has no km and counts as a loop.
  if (!km) return true
  const metres = km * 1000
  const { point } = routeReader({ course, metres })
  // On an 8 km out-and-back, km 2 and km 6 are the same spot, so the distance is near 0. More than
  // 100 m apart means the way back is a different one.
  return distanceBetween(point(metres / 4), point((3 * metres) / 4)) > 100
}

/**
 * Climb over the rounded distance, so runs of 9.6 and 10.4 km share one figure; 0 on a track.
 */
export const climbOf = ({ course, km }: RunRoute) =>
  km ? Math.round(routeReader({ course, metres: km * 1000 }).ascent(km * 1000)) : 0

/**
 * Needs at least one run, with the latest at the end. The distance is the median of what was
 * really run and can differ from the whole kilometres in the name.
 */
export function describeRoute(route: RunRoute): CommonRoute {
  const last = route.runs.at(-1)!
  return {
    key: route.key,
    name: routeName(route),
    distanceKm: Number((medianOf(route.runs.map(kilometresOf)) ?? 0).toFixed(1)),
    gainM: climbOf(route),
    loop: isLoop(route),
    track: route.course === 'track',
    runs: route.runs.length,
    lastRunAt: startOf(last),
    bestPaceSecPerKm: Math.min(...route.runs.map(paceOf)),
    polyline: last.item.summary?.routePolyline,
  }
}

const EASY_ZONES = ['Z1', 'Z2']

function describeRun(activity: Activity): RouteRun {
  const { trainResult, summary } = activity.item
  // Pace and heart rate together give beats per kilometre: 150 beats a minute at 300 seconds per
  // km are 750. Without a heart rate the result stays null.
  const [pace, avgBpm] = [paceOf(activity), summary?.avgBPM ?? null]
  return {
    trainResultId: trainResult.id,
    startedAt: startOf(activity),
    distanceKm: kilometresOf(activity),
    paceSecPerKm: pace,
    avgBpm,
    beatsPerKm: avgBpm && Math.round((avgBpm * pace) / 60),
    easy: EASY_ZONES.includes(summary?.dominantZone ?? ''),
  }
}

/** How often the runner stops per kilometre, as the median of these runs */
export const stopsPerKm = ({ runs }: RunRoute) =>
  Number(
    (
      medianOf(
        runs.map(
          (run) => joinedPieces(run.outings).filter(({ pause }) => pause > 0).length / kilometresOf(run),
        ),
      ) ?? 0
    ).toFixed(1),
  )

// ---- The coach's analysis of a route ----

const readings = worldPart(
  'way-readings',
  () => new Map<string, StoredAnalysis<RouteDetail['ai']['result']>>(),
)

/**
 * In beats per kilometre; a difference up to this counts as no change.
 */
const SAME_BEATS = 5

function readingFor(runs: readonly RouteRun[]): NonNullable<RouteDetail['ai']['result']> {
  // Hard runs would distort the comparison, so only easy runs with a heart rate take part.
  const easy = runs.filter((run) => run.easy && run.beatsPerKm)
  const [first, last] = [easy[0]?.beatsPerKm, easy.at(-1)?.beatsPerKm]
  // Compares just the first and last easy run, so the runs must be oldest first. From 750 to 740
  // is -10 and reads as less effort; from 750 to 745 is within the tolerance. A single easy run
  // gives null.
  const change = easy.length > 1 ? last! - first! : null
  const headline = () => {
    if (change === null) return '轻松跑太少，还比不出来'
    if (Math.abs(change) <= SAME_BEATS) return '同样的路，心脏付出的差不多'
    return change < 0 ? '同样的路，跑得比以前省力' : '同样的路，最近跑得更费力'
  }
  return {
    headline: headline(),
    observations: [
      ...(change === null ? [] : [`轻松跑从每公里 ${first} 下到 ${last} 下`]),
      `一共 ${runs.length} 次，其中 ${easy.length} 次是轻松跑`,
    ],
    caveat: '天热、没睡好都会让心跳多出来，看几次的走势，别看一次。',
  }
}

/**
 * Two runners can share a route key, so the user id keeps their readings apart.
 */
const keyOf = (userId: number, { key }: RunRoute) => `${userId}:${key}`

export function routeDetail(world: World, userId: number, route: RunRoute): RouteDetail {
  return {
    route: describeRoute(route),
    runs: route.runs.map(describeRun),
    ai: analysisOf(readings(world).get(keyOf(userId, route)), route.runs.length),
  }
}

/** False if too few runs have a heart rate */
export function analyzeRoute(world: World, userId: number, route: RunRoute): boolean {
  const runs = route.runs.map(describeRun)
  // Counts runs of any effort here. Two hard runs with a heart rate therefore pass, and readingFor
  // then says that there are too few easy ones to compare.
  if (runs.filter(({ beatsPerKm }) => beatsPerKm).length < 2) return false
  // The number of runs is kept as the basis; routeDetail passes the current number along with the
  // reading.
  readings(world).set(keyOf(userId, route), {
    at: world.now(),
    basis: route.runs.length,
    result: readingFor(runs),
  })
  return true
}
