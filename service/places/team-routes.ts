/*
 * Summarises where a team runs, using only activities that the viewer may see. runsSince gathers
 * those runs with their runners; footprintsOf condenses the current week, and teamRoutes lists the
 * routes that several members shared over 90 days. Both get their map lines from lineOf, which
 * shortens a route at each end and gives none if too little is left.
 */
import type { TeamFootprints, TeamRoute } from '../../src/lib/api/routes.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey, zonedHour, type DateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'
import { toPosition, type Spot } from '../runs/city.ts'
import { courseName, encodePolyline, routeReader } from '../runs/courses.ts'
import { canSeeActivity, visibilityFor } from '../visibility/visibility.ts'
import type { Team } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { climbOf, groupByRoute, routeName, routeOfRun } from './run-routes.ts'

/**
 * Where a team runs, as far as its members share it. Both ends of each line are left out, because they could show where
 * somebody lives.
 */

const HIDDEN_METRES = 300
/**
 * Number of steps in a drawn line, so it has 81 points whatever its length.
 */
const POINTS = 80
const STEP_METRES = 20

/**
 * Null for runs without a single known route, and for routes that stay close to their start or
 * end.
 */
function lineOf(activity: Activity): string | null {
  const route = routeOfRun(activity)
  if (!route) return null
  const { point } = routeReader(route)
  /** Follows the route from `start` until it gets away from there. Laps and hills can stay near for long. */
  function leaving(start: number, step: number): number {
    // Nearness is measured in a straight line from the end point, not along the route. On a
    // winding start the hidden part is therefore longer than 300 m.
    const [along, across] = point(start)
    const isNear = ([x, y]: Spot) => Math.hypot(x - along, y - across) < HIDDEN_METRES
    let at = start
    // Moves in steps of 20 m until it is out of range. If it never gets away, it runs past the
    // other end of the route, which makes the length below negative.
    while (at >= 0 && at <= route!.metres && isNear(point(at))) at += step
    return at
  }
  const first = leaving(0, STEP_METRES)
  // On a straight 5000 m route the line starts at 300 and ends at 4700, so 4400 m remain.
  const length = leaving(route.metres, -STEP_METRES) - first
  if (length <= HIDDEN_METRES) return null
  // Samples the remaining part evenly: 4400 m give a point every 55 m.
  return encodePolyline(
    Array.from({ length: POINTS + 1 }, (_, step) => toPosition(point(first + (step / POINTS) * length))),
  )
}

const runsSince = (world: World, team: Team, viewerId: number, since: DateKey) =>
  [...team.members.keys()].flatMap((userId) => {
    // Visibility is worked out once per member and then applied to each of their runs.
    const visibility = visibilityFor(world, viewerId, userId, [team])
    return diaryOf(world, userId)
      .activities.filter(
        (activity) => dayOf(activity) >= since && isRun(activity) && canSeeActivity(visibility, activity),
      )
      .map((activity) => ({ userId, activity }))
  })

const MAX_PLACES = 3

export function footprintsOf(world: World, team: Team, viewerId: number): TeamFootprints {
  const runs = runsSince(world, team, viewerId, mondayOf(todayOf(world, viewerId)))
  const counts = new Map<string, number>()
  for (const { activity } of runs) {
    // Runs without a known route still count in the totals, but name no place. Several distances
    // on one course add to the same place.
    const route = routeOfRun(activity)
    if (route) counts.set(courseName(route.course), (counts.get(courseName(route.course)) ?? 0) + 1)
  }
  // The Set in `lines` drops identical lines, so a route that two members ran in the same way is
  // drawn once.
  return {
    available: runs.length > 0,
    runners: new Set(runs.map(({ userId }) => userId)).size,
    runs: runs.length,
    totalKm: Math.round(sumOf(runs.map(({ activity }) => kilometresOf(activity)))),
    places: [...counts]
      .sort(([, one], [, other]) => other - one)
      .slice(0, MAX_PLACES)
      .map(([name]) => name),
    lines: [...new Set(runs.flatMap(({ activity }) => lineOf(activity) ?? []))],
  }
}

/**
 * Needs at least one hour, as reduce without a start value throws on an empty list. On a tie the
 * value that comes first stays: 6, 19, 19, 6 gives 6.
 */
function mostFrequent(hours: readonly number[]): number {
  const timesOf = (hour: number) => hours.filter((one) => one === hour).length
  return hours.reduce((best, hour) => (timesOf(hour) > timesOf(best) ? hour : best))
}

const LAST_DAYS = 90
const MAX_ROUTES = 8

export function teamRoutes(world: World, team: Team, viewerId: number): TeamRoute[] {
  const since = shiftDateKey(todayOf(world, viewerId), -LAST_DAYS)
  const runs = runsSince(world, team, viewerId, since)
  // Keyed by the activity object itself. This works because groupByRoute passes on the same
  // objects without copying them.
  const runnerOf = new Map(runs.map(({ userId, activity }) => [activity, userId]))
  return groupByRoute(runs.map(({ activity }) => activity))
    .flatMap((route): TeamRoute[] => {
      const runners = new Set(route.runs.map((run) => runnerOf.get(run))).size
      // Runs are gathered member by member, so this is the last run of the last member in the
      // group, not necessarily the team's latest.
      const polyline = lineOf(route.runs.at(-1)!)
      // A route needs two different runners; one member's habit, however frequent, isn't listed.
      if (runners < 2 || !polyline) return []
      const hours = route.runs.map(({ outings }) => zonedHour(outings[0]!.startedAt))
      return [
        {
          name: routeName(route),
          runs: route.runs.length,
          runners,
          usualHour: mostFrequent(hours),
          gainM: climbOf(route),
          polyline,
        },
      ]
    })
    .sort((one, other) => other.runners - one.runners || other.runs - one.runs)
    .slice(0, MAX_ROUTES)
}
