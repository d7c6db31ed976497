/*
 * Builds the list of places where a runner trains from recent passes over segments and from
 * frequently run routes, and judges what kind of session each suits. spotsOf merges and ranks both
 * sources; the SUITS table links spots to purposes and is used for ranking, for picking and for
 * the written reading. analyzeSpots stores that reading, and spotsOverview shows no spots until
 * one exists.
 */
import type { RoutePieceKind, RoutePurpose, SpotsOverview, TrainingSpot } from '../../src/lib/api/routes.ts'
import { medianOf } from '../../src/lib/checks.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { dayOf, isRun } from '../runs/activity.ts'
import { defaultCourse, plausibleEffortsOf } from '../segments/efforts.ts'
import { representedTeam } from '../segments/members.ts'
import { nameIn } from '../segments/names.ts'
import { segments, type Segment } from '../segments/segments.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { analysisOf, type StoredAnalysis } from './analysis.ts'
import { climbOf, commonRoutes, describeRoute, paceOf, stopsPerKm, type RunRoute } from './run-routes.ts'

/** Where somebody trains: segments, and whole routes that they run often */

const LAST_DAYS = 90
/**
 * Caps the runs the overview looks at, not the passes or routes behind the spots.
 */
const MAX_RUNS = 20
const SHORTEST = 300
/**
 * Applies only to pieces of kind SEGMENT; tracks, flats and climbs aren't capped.
 */
const MAX_PIECES = 4
/** In per cent; a hill that is less steep isn't worth a session. */
const MIN_GRADE = 2
/**
 * Used twice, once for long routes and once for the shorter ones, so up to six can appear.
 */
const MAX_ROUTES = 3

const KINDS = { TRACK_400: 'TRACK', FLAT: 'FLAT', HILL: 'CLIMB' } as const satisfies Record<
  string,
  RoutePieceKind
>

const recentSince = (world: World, userId: number) => shiftDateKey(todayOf(world, userId), -LAST_DAYS)

/** The recent runs that the overview counts */
function recentRuns(world: World, userId: number) {
  // Takes the newest runs from the end of the diary's list, which therefore has to be oldest
  // first.
  const since = recentSince(world, userId)
  return diaryOf(world, userId)
    .activities.filter(
      (activity) => isRun(activity) && dayOf(activity) >= since && activity.item.summary?.routePolyline,
    )
    .slice(-MAX_RUNS)
}

/**
 * Null if the runner hasn't run the segment in the last 90 days or it is shorter than 300 m.
 */
function spotOn(world: World, userId: number, segment: Segment): TrainingSpot | null {
  // The date key becomes milliseconds, so that it can be compared with startedAt.
  const since = Date.parse(recentSince(world, userId))
  const passes = plausibleEffortsOf(world, userId, defaultCourse(segment)).filter(
    ({ run, startedAt }) => run && startedAt >= since,
  )
  const { length } = segment.way
  if (!passes.length || length < SHORTEST) return null
  // In per cent: 24 m of gain over 800 m is 3.
  const grade = (segment.gain / length) * 100
  const team = representedTeam(world, segment, userId)
  const isTrack = segment.kind === 'TRACK_400'
  // Milliseconds per metre equal seconds per kilometre, so no conversion is needed: 240,000 ms
  // over 800 m give 300. On a track a pass counts as 400 m, whatever the length of the drawn way.
  const perKm = medianOf(passes.map(({ millis }) => millis / (isTrack ? 400 : length)))!
  // A hill under 2% is demoted to SEGMENT, like a segment without a kind, and then suits no
  // purpose. Except on a track, the name given by the represented team comes before the segment's
  // own.
  return {
    id: `segment-${segment.id}`,
    name: isTrack ? segment.placeName! : (team && nameIn(world, segment, team)) || segment.name,
    kind: segment.kind && !(segment.kind === 'HILL' && grade < MIN_GRADE) ? KINDS[segment.kind] : 'SEGMENT',
    lengthM: Math.round(length),
    avgGradePct: Number(grade.toFixed(1)),
    gainM: Math.round(segment.gain),
    timesRun: passes.length,
    paceSecPerKm: Math.round(perKm),
    polyline: segment.polyline,
  }
}

/**
 * Uses the median pace of the runs, not the best one that describeRoute reports, because it should
 * show how the route is usually run.
 */
function spotAlong(route: RunRoute): TrainingSpot {
  const { key, name, distanceKm, polyline, runs } = describeRoute(route)
  return {
    id: `way-${key}`,
    name,
    kind: 'ROUTE',
    lengthM: distanceKm! * 1000,
    gainM: climbOf(route),
    stopsPerKm: stopsPerKm(route),
    timesRun: runs,
    paceSecPerKm: Math.round(medianOf(route.runs.map(paceOf))!),
    polyline,
  }
}

export function spotsOf(world: World, userId: number): TrainingSpot[] {
  const pieces = segments(world)
    .filter(({ sport }) => sport === 'RUN')
    .flatMap((segment) => spotOn(world, userId, segment) ?? [])
  // Typical pace over the runner's flat pieces. Without such a piece there is nothing to compare
  // with, and climbs get no slowerThanFlatSecPerKm. With 300 on the flat and 380 uphill it is 80.
  const flat = medianOf(pieces.flatMap(({ kind, paceSecPerKm }) => (kind === 'FLAT' ? paceSecPerKm! : [])))
  for (const spot of pieces)
    if (spot.kind === 'CLIMB' && flat) spot.slowerThanFlatSecPerKm = spot.paceSecPerKm! - flat
  // Arrives with the most frequent routes first, so the slices below keep those. Tracks are left
  // out here; TRACK spots come from segments.
  const routes = commonRoutes(world, userId)
    .filter(({ course }) => course !== 'track')
    .map(spotAlong)
  const isLong = ({ lengthM }: TrainingSpot) => lengthM! >= LONG_METRES
  const byRuns = (some: readonly TrainingSpot[]) =>
    [...some].sort((one, other) => other.timesRun - one.timesRun)
  // Long and shorter routes are capped separately, or frequent short runs could push out the few
  // long ones.
  const known = [
    ...pieces.filter(({ kind }) => kind !== 'SEGMENT'),
    ...byRuns(pieces.filter(({ kind }) => kind === 'SEGMENT')).slice(0, MAX_PIECES),
    ...routes.filter((route) => !isLong(route)).slice(0, MAX_ROUTES),
    ...routes.filter(isLong).slice(0, MAX_ROUTES),
  ]
  // First the best spot for each kind of hard or long run, then the others by how often they were run.
  const first = FIRST.flatMap((purpose) => spotsFor(byRuns(known), purpose)[0]?.spot ?? [])
  // The leading spots occur again in the full list as the same objects, so the Set drops the
  // second occurrence and keeps them in front.
  return [...new Set([...first, ...byRuns(known)])]
}

// ---- What each is good for ----

const LONG_METRES = 14_000
/**
 * In metres: a flat of 900 m suits tempo runs, one of 899 m suits intervals.
 */
const SHORTEST_TEMPO = 900

/**
 * One rule of the table. A purpose may have several rules, and the earlier one is preferred.
 */
interface Suit {
  purpose: RoutePurpose
  suits: (spot: TrainingSpot) => boolean
  why: string
}
const SUITS: readonly Suit[] = [
  {
    purpose: 'INTERVAL',
    suits: ({ kind }) => kind === 'TRACK',
    why: '一圈 400 米，每组的起点和终点都在原地',
  },
  { purpose: 'HILL', suits: ({ kind }) => kind === 'CLIMB', why: '坡够长，上去用力，走下来正好恢复' },
  {
    purpose: 'TEMPO',
    suits: ({ kind, lengthM }) => kind === 'FLAT' && lengthM! >= SHORTEST_TEMPO,
    why: '平直，不用停，配速稳得住',
  },
  {
    purpose: 'INTERVAL',
    suits: ({ kind, lengthM }) => kind === 'FLAT' && lengthM! < SHORTEST_TEMPO,
    why: '平直，不用停，配速稳得住',
  },
  {
    purpose: 'LONG',
    // Together with the EASY rule this splits routes at 14 km, so a route suits exactly one of the
    // two.
    suits: ({ kind, lengthM }) => kind === 'ROUTE' && lengthM! >= LONG_METRES,
    why: '路够长，一路不用拐回来凑距离',
  },
  {
    purpose: 'EASY',
    suits: ({ kind, lengthM }) => kind === 'ROUTE' && lengthM! < LONG_METRES,
    why: '你最常放松跑的路，不用想路线',
  },
]

/**
 * EASY is missing on purpose from the leading places: an easy route ranks just by how often it was
 * run.
 */
const FIRST: readonly RoutePurpose[] = ['INTERVAL', 'HILL', 'TEMPO', 'LONG']

const suitsOf = (spot: TrainingSpot) => SUITS.filter(({ suits }) => suits(spot))

/** In the order of `SUITS`: for intervals, a track comes before a flat stretch. */
export const spotsFor = (spots: readonly TrainingSpot[], purpose: RoutePurpose) =>
  SUITS.filter((suit) => suit.purpose === purpose).flatMap(({ suits, why }) =>
    spots.filter(suits).map((spot) => ({ spot, why })),
  )

type Reading = NonNullable<SpotsOverview['ai']['result']>

/**
 * The order of the keys matters, because readingOf goes through them in turn and its summary uses
 * only the first three purposes that have a spot.
 */
const ADVICE: Readonly<Record<RoutePurpose, (name: string) => string>> = {
  INTERVAL: (name) => `间歇去${name}`,
  TEMPO: (name) => `节奏跑在${name}`,
  HILL: (name) => `爬坡去${name}`,
  LONG: (name) => `长距离走${name}`,
  EASY: (name) => `轻松跑就在${name}`,
}
/**
 * Only these gaps are worth a remark; a runner without a long route, for example, gets none.
 */
const MISSING: Partial<Record<RoutePurpose, string>> = {
  INTERVAL: '能跑间歇的田径场或平直路',
  HILL: '一段能练上坡的路',
}

function readingOf(spots: readonly TrainingSpot[]): Reading {
  const purposes = Object.keys(ADVICE) as RoutePurpose[]
  const best = purposes.map((purpose) => ({ purpose, first: spotsFor(spots, purpose)[0] }))
  const advice = best.flatMap(({ purpose, first }) => (first ? ADVICE[purpose](first.spot.name) : []))
  // Reports at most one gap, and intervals come before hills. If both are lacking, only the
  // interval remark appears.
  return {
    summary: advice.length ? `${advice.slice(0, 3).join('，')}。` : '这些路都还没有明显适合的练法。',
    missing: best.flatMap(({ purpose, first }) => (first ? [] : (MISSING[purpose] ?? [])))[0] ?? null,
    spots: spots.flatMap((spot) => {
      // A spot that suits nothing is left out of the reading, though it stays in the overview's
      // list. The reason comes from the first matching rule.
      const suits = suitsOf(spot)
      return suits.length
        ? [{ id: spot.id, suits: suits.map(({ purpose }) => purpose), reason: suits[0]!.why }]
        : []
    }),
  }
}

const readings = worldPart('spot-readings', () => new Map<number, StoredAnalysis<Reading>>())

export function spotsOverview(world: World, userId: number): SpotsOverview {
  const recent = recentRuns(world, userId)
  const reading = readings(world).get(userId)
  // Id of the newest recent run, or 0 without one. It is the same measure that analyzeSpots stores
  // as its basis, so the two can be compared.
  const last = recent.at(-1)?.item.trainResult.id ?? 0
  // Once there is a reading, the spots are computed afresh on each call, while the reading keeps
  // the state of its analysis.
  return {
    spots: reading ? spotsOf(world, userId) : [],
    ai: analysisOf(reading, last),
    runsLooked: recent.length,
    runsWithElevation: recent.filter(({ item }) => item.summary?.avgElevationMeters != null).length,
  }
}

/** False if there are no recent runs with a route */
export function analyzeSpots(world: World, userId: number): boolean {
  const last = recentRuns(world, userId).at(-1)
  if (!last) return false
  readings(world).set(userId, {
    at: world.now(),
    basis: last.item.trainResult.id,
    result: readingOf(spotsOf(world, userId)),
  })
  return true
}
