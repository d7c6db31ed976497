import type { TrainSample } from '../../src/lib/api/records.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { round } from '../numbers.ts'
import { seededRandom, type Random } from '../random.ts'
import { toPosition } from './city.ts'
import { routeReader } from './courses.ts'
import {
  extraBeatsOnSlope,
  HEART_LAG,
  piecesOf,
  slopeFactor,
  type Outing,
  type Piece,
  type WatchFlaws,
} from './outing.ts'

/**
 * Makes a natural-looking sample for each second of an outing, except for pauses. The samples of a piece add up to its
 * distance, heart rate and cadence. Some watches then leave samples out.
 */

/**
 * A random value that varies smoothly around 0. `reach` is its usual size; `memory` is how much of it remains after
 * each step.
 */
function wander(random: Random, reach: number, memory: number) {
  const step = reach * Math.sqrt(1 - memory ** 2)
  let value = random.normal() * reach
  return () => (value = value * memory + random.normal() * step)
}

/** Rounds values so that their sum is `total`, by shifting all of them slightly. */
function wholeWithSum(values: number[], total: number): number[] {
  const rounded = (value: number, shift: number) => Math.max(0, Math.round(value + shift))
  // Rounding changes a value by at most 0.5.
  const even = (total - sumOf(values)) / values.length
  let [low, high] = [even - 0.5, even + 0.5]
  for (let turn = 0; turn < 48; turn++) {
    const shift = (low + high) / 2
    let sum = 0
    for (const value of values) sum += rounded(value, shift)
    if (sum <= total) low = shift
    if (sum === total) break
    if (sum > total) high = shift
  }
  return values.map((value) => rounded(value, low))
}

/** Speeds that add up to the piece's distance. They continue from the previous speed and depend on the slope. */
function speedsOf(
  { startM, metres, seconds }: Piece,
  speedBefore: number,
  sway: () => number,
  riseAt: (metres: number) => number,
): number[] {
  if (!metres) return Array<number>(seconds).fill(0)
  const speed = metres / seconds
  const speeds = Array.from({ length: seconds }, (_, second) => {
    const rise = riseAt(startM + speed * second)
    const even = Math.max(0.3, speed + (speedBefore - speed) * Math.exp(-(second + 1) / 2.5))
    return (even * (1 + sway())) / slopeFactor(Math.max(0, rise), Math.max(0, -rise), 1)
  })
  const scale = metres / speeds.reduce((sum, value) => sum + value, 0)
  return speeds.map((value) => value * scale)
}

const SECONDS = Array.from({ length: 60 }, (_, second) => `${String(second).padStart(2, '0')}.000Z`)

/** The ISO text of each second. `Date` is slow, so it is used only once for each recorded minute. */
function timestampsFrom(startedAt: number): (second: number) => string {
  let [minute, text] = [NaN, '']
  return (second) => {
    const at = startedAt / 1000 + second
    if (Math.floor(at / 60) !== minute) {
      minute = Math.floor(at / 60)
      text = new Date(minute * 60_000).toISOString().slice(0, 17)
    }
    return text + SECONDS[at % 60]
  }
}

const STRIDES = 20
const STEEPEST = 0.25

export function samplesOf(outing: Outing, distanceBefore = 0): TrainSample[] {
  if (outing.recorded) {
    return outing.recorded.samples.map((sample) => ({
      ...sample,
      ...(typeof sample.distance === 'number' && { distance: sample.distance + distanceBefore }),
    }))
  }
  const random = seededRandom(outing.seed ^ 0x5eed)
  const way = outing.route && routeReader(outing.route)
  /** The slope: metres up for each metre forward */
  const riseAt = (metres: number) => {
    const rise = way ? (way.height(metres) - way.height(Math.max(0, metres - STRIDES))) / STRIDES : 0
    return Math.min(STEEPEST, Math.max(-STEEPEST, rise))
  }
  const sway = wander(random, 0.025, 0.9)
  const pulse = wander(random, 1.3, 0.95)
  const rhythm = wander(random, 0.8, 0.6)
  const [driftEast, driftNorth] = [wander(random, 2.2, 0.985), wander(random, 2.2, 0.985)]
  const samples: TrainSample[] = []
  const timestampAt = timestampsFrom(outing.startedAt)

  const record = (second: number, run: number, speed: number, heartRate: number, cadence: number) => {
    const timestamp = timestampAt(second)
    if (outing.sport === 'STRENGTH') return samples.push({ timestamp, heartRate })
    const place = way?.point(run)
    const position = place && toPosition([place[0] + driftEast(), place[1] + driftNorth()])
    // One object literal: adding fields one by one takes twice the memory and time.
    return samples.push({
      timestamp,
      heartRate,
      cadence,
      enhancedSpeed: round(speed, 3),
      distance: round(distanceBefore + run, 2),
      elevationMeters: way ? round(way.height(run), 1) : undefined,
      positionLatitude: position && round(position[1], 6),
      positionLongitude: position && round(position[0], 6),
    })
  }

  record(0, 0, 0, Math.round(outing.body.restingHeartRate + 28), 0)
  let speed = 0
  let climb = 0
  for (const piece of piecesOf(outing)) {
    const speeds = speedsOf(piece, speed, sway, riseAt)
    const seconds = Array.from(speeds, (_, second) => second)
    const evenClimb = extraBeatsOnSlope((piece.ascent - piece.descent) / (piece.metres || 1), outing.heat)
    const heartRates = wholeWithSum(
      seconds.map((second) => {
        const rise = riseAt(piece.startM + (piece.metres * second) / piece.seconds)
        climb += (extraBeatsOnSlope(rise, outing.heat) - climb) * (1 - HEART_LAG)
        const even = piece.heartTo + (piece.heartFrom - piece.heartTo) * HEART_LAG ** (second + 1)
        return even + climb - evenClimb + pulse()
      }),
      piece.heartSum,
    )
    const evenCadence = piece.cadenceSum / piece.seconds
    const cadences = wholeWithSum(
      seconds.map(() => (evenCadence ? evenCadence + rhythm() : 0)),
      piece.cadenceSum,
    )
    let run = piece.startM
    for (const second of seconds) {
      run += speeds[second]!
      const isLast = second === piece.seconds - 1
      record(
        piece.startS + second + 1,
        isLast ? piece.startM + piece.metres : run,
        speeds[second]!,
        heartRates[second]!,
        cadences[second]!,
      )
    }
    speed = piece.pause ? 0 : speeds.at(-1)!
  }
  return asRecorded(samples, outing.watch)
}

function asRecorded(samples: TrainSample[], { every = 1, stumbles }: WatchFlaws): TrainSample[] {
  if (stumbles) delete samples[samples.length >> 1]!.distance
  return samples.filter((_, second) => second % every === 0 || second === samples.length - 1)
}
