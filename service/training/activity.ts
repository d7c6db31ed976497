import type { ActivitySummary, IntensityZone, TrainResultItem } from '../../src/lib/api/records.ts'
import { buildIsoDuration } from '../../src/lib/durations.ts'
import { paceZoneOf } from '../../src/training/anchors.ts'
import { follow, routePolyline } from './courses.ts'
import { bestTimes, EFFORT_DISTANCES } from './efforts.ts'
import { loadProfile } from './fitness.ts'
import { lapsOf, piecesOf, stretchOf, type Outing, type Piece, type Stretch } from './outing.ts'

/** A finished activity with what other figures are made of. */
export interface Activity {
  /** As lists hold it */
  item: TrainResultItem
  /** What its samples and laps are made from: several after a merge, none for an entry by hand */
  outings: Outing[]
  /** Training load by intensity, see `LOAD_BANDS` */
  bandLoads: number[]
  /** Seconds for each of `EFFORT_DISTANCES`, 0 where it was too short */
  bestTimes: number[]
}

export const PACE_LOAD = 'external-pace-load-v1.6.0'

/** The zones that share a band of the load trend, by the band's field. */
export const LOAD_BANDS = {
  aerobicBaseLoad: ['Z1', 'Z2'],
  thresholdLoad: ['Z3', 'Z4'],
  severeDomainLoad: ['Z5'],
  speedActivationLoad: ['Z6'],
  sprintNeuromuscularLoad: ['Z7'],
} satisfies Record<string, IntensityZone[]>

const bandOfZone = new Map<IntensityZone, number>(
  Object.values(LOAD_BANDS).flatMap((zones, band) => zones.map((zone) => [zone, band] as const)),
)

/** The zone's name among the service's training classes */
export const TRAINING_CLASSES: Record<IntensityZone, string> = {
  Z1: 'RECOVERY',
  Z2: 'AEROBIC_BASE',
  Z3: 'THRESHOLD_OR_STEADY',
  Z4: 'THRESHOLD_OR_STEADY',
  Z5: 'SEVERE_DOMAIN_INTERVAL',
  Z6: 'SPEED_EXPOSURE',
  Z7: 'SPRINT_PROXY',
}

export const lapZone = ({ metres, seconds }: Stretch, threshold: number): IntensityZone =>
  (metres && paceZoneOf((seconds * 1000) / metres, loadProfile(threshold))) || 'Z1'

/** The pieces of several outings in a row, as one recording with a pause between them. */
export function piecesOfAll(outings: readonly Outing[]): Piece[] {
  const all: Piece[] = []
  for (const outing of outings) {
    const last = all.at(-1)
    const startM = last ? last.startM + last.metres : 0
    const startS = Math.round((outing.startedAt - outings[0]!.startedAt) / 1000)
    const lap = last ? last.lap + 1 : 0
    if (last) last.pause = startS - last.startS - last.seconds
    for (const piece of piecesOf(outing)) {
      all.push({ ...piece, lap: piece.lap + lap, startM: piece.startM + startM, startS: piece.startS + startS })
    }
  }
  return all
}

const isoDuration = (seconds: number) =>
  buildIsoDuration(Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60)

const round = (value: number, decimals = 0) => Number(value.toFixed(decimals))

/** What the relative load is called, from its score. */
const loadLevel = (score: number) =>
  [...([[80, '很高'], [60, '偏高'], [35, '适中']] as const)].find(([least]) => score >= least)?.[1] ?? '轻松'

/** The loads of a run by zone; what weighs most says what it was for. */
function loadsByZone(laps: readonly Stretch[], threshold: number): Map<IntensityZone, number> {
  const loads = new Map<IntensityZone, number>()
  for (const lap of laps) {
    const zone = lapZone(lap, threshold)
    loads.set(zone, (loads.get(zone) ?? 0) + lap.load)
  }
  return loads
}

const KILOCALORIES = { RUN: 1.04, RIDE: 0.42, STRENGTH: 0 }

export interface Measured extends Pick<Activity, 'bandLoads' | 'bestTimes'> {
  summary: ActivitySummary
  ascent: number | null
  descent: number | null
}

/** `usualLoad` is what a run mostly weighs for this runner, null while nobody can tell. */
export function measure(outings: readonly Outing[], weight: number, usualLoad: number | null): Measured {
  const [{ sport, route, threshold, heart }] = outings as [Outing]
  const pieces = piecesOfAll(outings)
  const total = stretchOf(pieces)
  const { metres, seconds, load } = total
  const moving = pieces.reduce((sum, piece) => sum + (piece.cadenceSum ? piece.seconds : 0), 0)
  const heartRate = total.heartSum / seconds
  const kilocalories = round((metres / 1000) * weight * KILOCALORIES[sport] || (seconds / 60) * 5.5)
  const summary: ActivitySummary = {
    exerciseTime: isoDuration(seconds),
    totalTime: isoDuration(total.elapsed),
    avgBPM: round(heartRate, 1),
    effortScore: round((heartRate - heart.rest) / (heart.max - heart.rest), 2),
    caloricExpenditure: kilocalories,
    trainLoadStatus: 'not_applicable',
  }
  const measured: Measured = { summary, bandLoads: [], bestTimes: [], ascent: null, descent: null }
  if (!metres) return measured

  const times = bestTimes(pieces)
  const fastestKm = times[EFFORT_DISTANCES.indexOf(1000)]
  Object.assign(summary, {
    distance: metres / 1000,
    avgSpeed: round((metres / seconds) * 3.6, 3),
    ...(fastestKm && { fastestKmSpeed: round(3600 / fastestKm, 3) }),
    avgCadence: round(total.cadenceSum / moving, 1),
  })
  if (route) {
    const { lowest, highest, mean } = follow(route).heights()
    Object.assign(summary, {
      avgElevationMeters: round(mean, 1),
      minElevationMeters: round(lowest, 1),
      maxElevationMeters: round(highest, 1),
      routePolyline: routePolyline(route),
    })
    measured.ascent = round(total.ascent)
    measured.descent = round(total.descent)
  }
  if (sport === 'RIDE') {
    const trimp = (seconds / 60) * summary.effortScore! * 0.64 * Math.exp(1.92 * summary.effortScore!)
    return Object.assign(measured, {
      summary: Object.assign(summary, {
        avgTrainLoad: round(trimp, 1),
        trainLoadMethod: 'hr-trimp-v1',
        trainLoadStatus: 'ok',
      }),
    })
  }

  const loads = loadsByZone(lapsOf(pieces), threshold)
  const [dominantZone] = [...loads].reduce((most, next) => (next[1] > most[1] ? next : most))
  measured.bestTimes = times
  measured.bandLoads = Object.values(LOAD_BANDS).map((zones) =>
    zones.reduce((sum, zone) => sum + (loads.get(zone) ?? 0), 0),
  )
  const relativeLoadScore = usualLoad && round(100 * (1 - Math.exp((-0.7 * load) / usualLoad)))
  Object.assign(summary, {
    avgTrainLoad: round(load, 1),
    trainLoadMethod: PACE_LOAD,
    trainLoadStatus: 'ok',
    trainLoadThresholdSource: 'profile',
    trainLoadSegmentationSource: 'device_laps',
    relativeLoadScore,
    relativeLoadLevel: relativeLoadScore && loadLevel(relativeLoadScore),
    dominantZone,
    dominantPurpose: TRAINING_CLASSES[dominantZone],
  })
  return measured
}
