import type { ActivitySummary, IntensityZone, TrainResult } from '../../src/lib/api/records.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { PACE_LOAD_METHOD } from '../../src/training/zones/intensity-distribution.ts'
import {
  isoDuration,
  joinedPieces,
  lapZone,
  LOAD_BANDS,
  TRAINING_CLASSES,
  type Activity,
} from './activity.ts'
import { localTime } from '../clock.ts'
import { elevationFigures, routePolyline, type CourseName, type Route } from './courses.ts'
import { bestTimes, EFFORT_DISTANCES } from './efforts.ts'
import { lineThrough, loadProfile, type Body } from '../fitness.ts'
import { round } from '../numbers.ts'
import { heartRateAfter, loadOf, stretchOf, zoneThreshold, type Outing, type Piece } from './outing.ts'

/** Makes an activity's record as lists show it, without samples. */

// ---- Load ----

/** The load in each zone; a lap counts for one zone as a whole. */
function loadsByZone(pieces: readonly Piece[], threshold: number): Map<IntensityZone, number> {
  const profile = loadProfile(threshold)
  const loads = new Map<IntensityZone, number>()
  const lap = { metres: 0, seconds: 0, ascent: 0, descent: 0, load: 0 }
  for (let place = 0; place < pieces.length; place++) {
    const piece = pieces[place]!
    lap.metres += piece.metres
    lap.seconds += piece.seconds
    lap.ascent += piece.ascent
    lap.descent += piece.descent
    lap.load += piece.load
    if (pieces[place + 1]?.lap === piece.lap) continue
    const zone = lapZone(lap, profile)
    loads.set(zone, (loads.get(zone) ?? 0) + lap.load)
    lap.metres = lap.seconds = lap.ascent = lap.descent = lap.load = 0
  }
  return loads
}

const bandLoadsOf = (loads: ReadonlyMap<IntensityZone, number> | null) =>
  Object.values(LOAD_BANDS).map((zones) => sumOf(zones.map((zone) => loads?.get(zone) ?? 0)))

function loadLevel(score: number): string {
  if (score < 35) return '轻松'
  if (score < 60) return '适中'
  return score < 80 ? '偏高' : '很高'
}

/** If the work intervals add up to less, they count as strides, and the whole run decides the zone. */
const MIN_WORK_METRES = 1000

/**
 * The zone with the highest load shows the run's purpose. In a workout only the work counts, however long the warm-up
 * was.
 */
function dominantZoneOf(pieces: readonly Piece[], threshold: number): IntensityZone {
  const work = pieces.filter(({ role }) => role === 'WORK')
  const isWorkout = sumOf(work.map(({ metres }) => metres)) >= MIN_WORK_METRES
  const loads = loadsByZone(isWorkout ? work : pieces, threshold)
  return [...loads].reduce((most, next) => (next[1] > most[1] ? next : most))[0]
}

function paceLoad(pieces: readonly Piece[], threshold: number, usualLoad: number | null): ActivitySummary {
  const dominantZone = dominantZoneOf(pieces, threshold)
  const load = sumOf(pieces.map((piece) => piece.load))
  const relativeLoadScore = usualLoad && round(100 * (1 - Math.exp((-0.7 * load) / usualLoad)))
  return {
    avgTrainLoad: round(load, 1),
    trainLoadMethod: PACE_LOAD_METHOD,
    trainLoadStatus: 'ok',
    trainLoadThresholdSource: 'profile',
    trainLoadSegmentationSource: 'device_laps',
    relativeLoadScore,
    relativeLoadLevel: relativeLoadScore === null ? null : loadLevel(relativeLoadScore),
    dominantZone,
    dominantPurpose: TRAINING_CLASSES[dominantZone],
  }
}

/** Calculated from the heart rate; it can't be added to the pace-based load of runs. */
const heartLoad = (seconds: number, effort: number): ActivitySummary => ({
  avgTrainLoad: round((seconds / 60) * effort * 0.64 * Math.exp(1.92 * effort), 1),
  trainLoadMethod: 'hr-trimp-v1',
  trainLoadStatus: 'ok',
})

// ---- Everything else ----

/** The share of the heart rate reserve that is used at this heart rate */
const effortAt = (heartRate: number, { restingHeartRate, maxHeartRate }: Body) =>
  (heartRate - restingHeartRate) / (maxHeartRate - restingHeartRate)

/** An hour's tempo run uses 85 % of the reserve, and hardly anybody stays above 93 % for long. */
const hardness = lineThrough([0.3, 0.15], [0.55, 0.34], [0.76, 0.51], [0.86, 0.7], [0.93, 0.88], [1, 1])

/** The effort of the hardest piece; 1 is the highest possible. */
const peakEffort = (pieces: readonly Piece[], body: Body) =>
  hardness(effortAt(Math.max(...pieces.map(heartRateAfter)), body))

/** The power in watts that a rider of this weight needs on flat roads */
const powerAt = (metresPerSecond: number, kilograms: number) =>
  0.22 * metresPerSecond ** 3 + 0.055 * (kilograms + 9) * metresPerSecond

/** Leaves out the time spent standing, for example between repetitions */
const movingSeconds = (pieces: readonly Piece[]) =>
  pieces.reduce((sum, { metres, seconds }) => sum + (metres ? seconds : 0), 0)

function distanceFigures(pieces: readonly Piece[], fastestKm: number): ActivitySummary {
  const { metres, cadenceSum } = stretchOf(pieces)
  const stepping = pieces.filter((piece) => piece.cadenceSum)
  return {
    distance: metres / 1000,
    avgSpeed: round((metres / movingSeconds(pieces)) * 3.6, 3),
    fastestKmSpeed: fastestKm ? round(3600 / fastestKm, 3) : null,
    avgCadence: round(cadenceSum / (movingSeconds(stepping) || 1), 1),
  }
}

function placeFigures(routes: Route[]): ActivitySummary {
  const { lowest, highest, mean } = elevationFigures(routes)
  return {
    avgElevationMeters: round(mean, 1),
    minElevationMeters: round(lowest, 1),
    maxElevationMeters: round(highest, 1),
    routePolyline: routePolyline(routes),
  }
}

const SUB_SPORTS: Partial<Record<CourseName, string>> = {
  track: 'track_running',
  hill: 'trail_running',
  ridge: 'trail_running',
}

function subSportOf({ sport, route }: Outing): string | null {
  if (sport !== 'RUN') return sport === 'RIDE' ? 'road_biking' : null
  return route ? (SUB_SPORTS[route.course] ?? null) : 'treadmill_running'
}

/** A race over one of the `EFFORT_DISTANCES` counts with its finish time, although the watch measured more metres. */
function bestTimesOf(outings: readonly Outing[], pieces: readonly Piece[]): number[] {
  const [{ raceMetres, steps }] = outings as [Outing]
  const isWhole = outings.length === 1 && steps.length === 1 && stretchOf(pieces).metres >= (raceMetres ?? 0)
  return bestTimes(pieces).map((seconds, place) =>
    isWhole && EFFORT_DISTANCES[place] === raceMetres ? Math.round(movingSeconds(pieces)) : seconds,
  )
}

/** Per kilogram and kilometre. For strength training they are calculated per minute. */
const KILOCALORIES = { RUN: 1.04, RIDE: 0.42, STRENGTH: 0 }

export function activityFromOutings(
  outings: Outing[],
  usualLoad: number | null,
  given: Pick<TrainResult, 'id' | 'userId' | 'name'> & Partial<TrainResult>,
): Activity {
  const [first] = outings as [Outing]
  const { sport, body, startedAt, utcOffset } = first
  const routes = outings.flatMap(({ route }) => route ?? [])
  const pieces = joinedPieces(outings)
  const total = stretchOf(pieces)
  const { metres, seconds, elapsed } = total
  const moving = metres ? movingSeconds(pieces) : seconds
  const times = sport === 'RUN' ? bestTimesOf(outings, pieces) : []
  const loads = sport === 'RUN' ? loadsByZone(pieces, zoneThreshold(first)) : null
  const effort = effortAt(total.heartSum / seconds, body)
  const kilocalories = round((metres / 1000) * body.kilograms * KILOCALORIES[sport] || (seconds / 60) * 5.5)

  const trainResult: TrainResult = {
    date: localTime(startedAt, utcOffset),
    activityType: sport,
    activitySubType: subSportOf(first),
    entrySource: 'DEVICE',
    setType: 'SINGLE',
    createdAt: new Date(startedAt + (elapsed + 95) * 1000).toISOString(),
    activeKilocalories: kilocalories,
    hasTimeSeries: true,
    totalElevationGainMeters: routes.length ? round(total.ascent) : null,
    totalElevationLossMeters: routes.length ? round(total.descent) : null,
    ...given,
  }
  const summary: ActivitySummary = {
    exerciseTime: isoDuration(moving),
    totalTime: isoDuration(elapsed),
    avgBPM: round(total.heartSum / seconds, 1),
    effortScore: round(peakEffort(pieces, body), 2),
    caloricExpenditure: kilocalories,
    trainLoadStatus: 'not_applicable',
    ...(metres && distanceFigures(pieces, times[EFFORT_DISTANCES.indexOf(1000)] ?? 0)),
    ...(routes.length && placeFigures(routes)),
    ...(loads && paceLoad(pieces, zoneThreshold(first), usualLoad)),
    ...(sport === 'RIDE' && {
      avgPower: round(powerAt(metres / moving, body.kilograms)),
      ...heartLoad(seconds, effort),
    }),
  }
  return {
    item: { trainResult, summary },
    outings,
    bandLoads: bandLoadsOf(loads),
    bestTimes: times,
    usualLoad,
  }
}

/** The same run with another threshold pace: this changes its zones and, if it was imported or corrected, its load. */
export function withThreshold(activity: Activity, threshold: number): Activity {
  const { item, usualLoad, parts, corrections } = activity
  const outings = activity.outings.map((outing): Outing => {
    const { recorded } = outing
    if (!recorded) return { ...outing, knownThreshold: threshold }
    const pieces = recorded.pieces.map((piece) => ({
      ...piece,
      load: piece.load && loadOf(piece, threshold),
    }))
    return { ...outing, threshold, recorded: { ...recorded, pieces } }
  })
  const pieces = joinedPieces(outings)
  const loads = loadsByZone(pieces, threshold)
  const summary = { ...item.summary, ...paceLoad(pieces, threshold, usualLoad) }
  return {
    ...activity,
    item: { ...item, summary },
    outings,
    bandLoads: bandLoadsOf(loads),
    ...(parts && { parts: parts.map((part) => withThreshold(part, threshold)) }),
    ...(corrections && {
      corrections: { ...corrections, original: withThreshold(corrections.original, threshold) },
    }),
  }
}
