import type { TrainSample } from '../../src/lib/api/records.ts'
import type { SegmentRole } from '../../src/training/zones/segmentation.ts'
import { seededRandom, type Random } from '../random.ts'
import { routeReader, type Route } from './courses.ts'
import { heartRateAt, loadPerMinute, stepsPerMinuteAt, type Body } from '../fitness.ts'
import type { Session } from './sessions.ts'

/**
 * One recording and its figures. Ten years of samples would take too much memory, so figures in lists are totals of an
 * outing's pieces. `piecesOf` always calculates the same pieces. Samples with the same totals are made when needed.
 */

export interface Outing {
  seed: number
  sport: Session['sport']
  /** In milliseconds since 1970 */
  startedAt: number
  /** The offset of the runner's time zone from UTC, in seconds */
  utcOffset: number
  /** What was done, not what was planned */
  steps: OutingStep[]
  /** Null indoors, and for imported files */
  route: Route | null
  /** Seconds per kilometre */
  threshold: number
  /** The threshold for the runner's zones, if it isn't the `threshold` with which the run was simulated */
  knownThreshold?: number
  body: Body
  /** From 0 in cool months to 1 in the hottest */
  heat: number
  watch: WatchFlaws
  /** The official length, if it was a race */
  raceMetres?: number
  /** Set for outings that aren't simulated, such as imported files and corrected activities */
  recorded?: { pieces: Piece[]; samples: TrainSample[] }
}

/** Flaws of a watch; without any, it records everything correctly each second. */
export interface WatchFlaws {
  /** Seconds from one sample to the next */
  every?: number
  /** One sample has no distance. */
  stumbles?: boolean
  /** The share of the true distance that the watch measures, such as 0.97 if it cuts the bends of a track */
  reach?: number
  /** Between these distances it records the step rate as the heart rate. */
  countsSteps?: [from: number, to: number]
  /** It was still recording during the drive home. */
  drivesHome?: boolean
}

/** A distance, or some seconds in one place. A step with both was done by car. */
export interface OutingStep {
  role: SegmentRole
  effort: number
  metres: number
  seconds?: number
  /** Belongs to the same lap as the previous step */
  continues?: boolean
}

export interface Piece {
  lap: number
  role: SegmentRole
  /** Since the start of the outing; `startS` includes pauses */
  startM: number
  startS: number
  metres: number
  seconds: number
  /** The pause after this piece, in seconds */
  pause: number
  /** The heart rate at the start, and the one that it approaches */
  heartFrom: number
  heartTo: number
  /** The heart rate and the cadence of each second, added up */
  heartSum: number
  cadenceSum: number
  ascent: number
  descent: number
  /** 0 unless it is a run */
  load: number
  /** The distance that the watch measured, if the runner has corrected it */
  originalM?: number
}

/** After how many metres the watch starts a new lap automatically; on a run, only in long steps */
function lapLength(sport: Outing['sport'], metres: number): number {
  if (sport === 'RIDE') return 5000
  return metres > 3000 ? 1000 : Infinity
}

/** Cuts an outing at every kilometre, lap and step. */
function cutsOf({ sport, steps }: Outing) {
  const cuts: { step: OutingStep; lap: number; from: number; to: number }[] = []
  let metres = 0
  let lap = 0
  let everyLap = Infinity
  let lapEnd = 0
  for (const [place, step] of steps.entries()) {
    const end = metres + step.metres
    const isLapped = !steps[place + 1]?.continues
    if (!step.continues) {
      everyLap = lapLength(sport, step.metres)
      lapEnd = metres + everyLap
    }
    do {
      const to = Math.min(end, lapEnd, (Math.floor(metres / 1000) + 1) * 1000)
      cuts.push({ step, lap, from: metres, to })
      metres = to
      if (metres === lapEnd || (metres === end && isLapped)) lap++
      if (metres === lapEnd) lapEnd += everyLap
    } while (metres < end)
  }
  return cuts
}

/** Speed on a bike compared to running at the same effort */
const RIDE_SPEED = 2.4

/** Varies the effort: a steady run starts with a slow kilometre, and after 29 km everybody tires. */
function effortOf(outing: Outing, step: OutingStep, metres: number, random: Random): number {
  const isSteady = isSteadyRun(outing)
  const wobble = 1 + random.normal() * (outing.steps.length === 1 ? 0.011 : 0.003)
  const start = isSteady && metres < 1000 ? 0.965 : 1
  const tired = 1 - Math.max(0, metres - 29_000) * 3e-6
  return step.effort * wobble * start * tired
}

const isSteadyRun = ({ sport, steps }: Outing) =>
  sport === 'RUN' && steps.every(({ continues }, place) => !place || continues) && steps[0]!.effort < 0.9

const LONG_RACE_METRES = 15_000

/** In long races, runners start slightly too fast and slow down later, at the same effort. */
function paceOfRace(outing: Outing, metres: number): number {
  const [race, ...others] = outing.steps
  if (outing.sport !== 'RUN' || others.length || isSteadyRun(outing) || race!.metres < LONG_RACE_METRES)
    return 1
  const share = metres / race!.metres
  if (share < 0.24) return 1.02
  return share > 0.74 && share < 0.9 ? 0.96 : 1
}

/** How much a slope slows a runner down. Downhill gains only a part of what uphill costs. */
export const slopeFactor = (ascent: number, descent: number, metres: number) =>
  1 + (3.3 * (ascent - 0.55 * descent)) / metres

/**
 * How many heartbeats per minute a slope adds: two for each per cent beyond the first, three in the heat. Downhill
 * removes only one.
 */
export function extraBeatsOnSlope(rise: number, heat: number): number {
  const felt = Math.max(0, 100 * Math.abs(rise) - 1)
  return rise > 0 ? felt * (2 + heat) : -felt
}

/** In metres per second; a faster run is taken for a drive. */
export const FASTEST_RUN = 8

/** The training load of a run; 0 while standing or driving */
export function loadOf(
  { metres, seconds, ascent, descent }: Pick<Piece, 'metres' | 'seconds' | 'ascent' | 'descent'>,
  threshold: number,
): number {
  if (!metres || metres / seconds > FASTEST_RUN) return 0
  const flatEffort = (threshold * metres * slopeFactor(ascent, descent, metres)) / (1000 * seconds)
  return (loadPerMinute(flatEffort) * seconds) / 60
}

/** Per minute: steps of one leg, or turns of the pedals */
function cadenceAt(sport: Outing['sport'], metresPerSecond: number): number {
  if (!metresPerSecond) return 0
  return sport === 'RIDE' ? 84 : stepsPerMinuteAt(metresPerSecond * 3.6) / 2
}

/**
 * The heart rate follows the effort slowly: this share of the difference remains after each second, and about a third
 * after 35 seconds.
 */
export const HEART_LAG = Math.exp(-1 / 35)

export const heartRateAfter = ({ heartFrom, heartTo, seconds }: Piece) =>
  heartTo + (heartFrom - heartTo) * HEART_LAG ** seconds

/** The heart rate of each second, added up, while it approaches a new value */
const heartSumOf = (from: number, to: number, seconds: number) =>
  seconds * to + ((from - to) * HEART_LAG * (1 - HEART_LAG ** seconds)) / (1 - HEART_LAG)

/** The threshold pace on which an outing's zones are based */
export const zoneThreshold = ({ knownThreshold, threshold }: Outing): number => knownThreshold ?? threshold

export function piecesOf(outing: Outing): Piece[] {
  if (outing.recorded) return outing.recorded.pieces
  const { seed, sport, route, threshold, body, heat, watch } = outing
  const random = seededRandom(seed)
  const way = route && routeReader(route)
  const canPause = isSteadyRun(outing)
  const total = outing.steps.reduce((sum, { metres }) => sum + metres, 0)
  let exactSeconds = 0
  let timed = 0
  let elapsed = 0
  let heartRate = body.restingHeartRate + 28

  const pieces = cutsOf(outing).map(({ step, lap, from, to }): Piece => {
    const metres = to - from
    const ascent = metres && way ? way.ascent(to) - way.ascent(from) : 0
    const descent = metres && way ? way.descent(to) - way.descent(from) : 0
    const slope = metres ? slopeFactor(ascent, descent, metres) : 1
    const effort = effortOf(outing, step, from, random)

    const speed = (effort * paceOfRace(outing, from) * 1000 * (sport === 'RIDE' ? RIDE_SPEED : 1)) / threshold
    const heatFactor = 1 + 0.03 * heat * Math.min(1, elapsed / 1800)
    exactSeconds += step.seconds
      ? step.seconds * (metres / step.metres || 1)
      : (metres / speed) * slope * heatFactor
    const seconds = Math.max(1, Math.round(exactSeconds) - timed)

    const drift = 5 * heat + (8 + 5 * heat) * (elapsed / 3600) * effort
    const climb = metres ? extraBeatsOnSlope((ascent - descent) / metres, heat) : 0
    const heartTo = Math.min(body.maxHeartRate - 2, heartRateAt(effort, body) + drift + climb)
    const pause = canPause && !step.seconds && to < total && random.chance(0.06) ? random.whole(18, 55) : 0
    const piece: Piece = {
      lap,
      role: step.role,
      startM: from,
      startS: elapsed,
      metres,
      seconds,
      pause,
      heartFrom: heartRate,
      heartTo,
      heartSum: Math.round(heartSumOf(heartRate, heartTo, seconds)),
      cadenceSum: Math.round(cadenceAt(sport, step.seconds ? 0 : metres / seconds) * seconds),
      ascent,
      descent,
      load: sport === 'RUN' ? loadOf({ metres, seconds, ascent, descent }, threshold) : 0,
    }

    const standing = body.restingHeartRate + 40
    heartRate = heartRateAfter(piece)
    heartRate = standing + (heartRate - standing) * Math.exp(-pause / 60)
    timed += seconds
    elapsed += seconds + pause
    return piece
  })
  const [from, to] = watch.countsSteps ?? [0, 0]
  for (const piece of pieces) if (piece.startM >= from && piece.startM < to) countSteps(piece)
  return pieces
}

function countSteps(piece: Piece) {
  piece.heartFrom = piece.heartTo = (2 * piece.cadenceSum) / piece.seconds
  piece.heartSum = 2 * piece.cadenceSum
}

/** One or more pieces in a row, such as a lap */
export interface Stretch {
  role: SegmentRole
  startM: number
  startS: number
  metres: number
  seconds: number
  /** Including the pauses within it */
  elapsed: number
  heartSum: number
  cadenceSum: number
  ascent: number
  descent: number
  load: number
  originalM?: number
}

export function stretchOf(pieces: readonly Piece[]): Stretch {
  const { role, startM, startS } = pieces[0]!
  const stretch: Stretch = {
    role,
    startM,
    startS,
    metres: 0,
    seconds: 0,
    elapsed: 0,
    heartSum: 0,
    cadenceSum: 0,
    ascent: 0,
    descent: 0,
    load: 0,
  }
  for (const piece of pieces) {
    stretch.metres += piece.metres
    stretch.seconds += piece.seconds
    stretch.heartSum += piece.heartSum
    stretch.cadenceSum += piece.cadenceSum
    stretch.ascent += piece.ascent
    stretch.descent += piece.descent
    stretch.load += piece.load
    if (piece.originalM) stretch.originalM = (stretch.originalM ?? 0) + piece.originalM
  }
  const last = pieces.at(-1)!
  stretch.elapsed = last.startS + last.seconds - startS
  return stretch
}

export function lapsOf(pieces: readonly Piece[]): Stretch[] {
  const laps: Piece[][] = []
  for (const piece of pieces) (laps[piece.lap] ??= []).push(piece)
  return laps.map(stretchOf)
}
