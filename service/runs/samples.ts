import type { TrainSample } from '../../src/lib/api/records.ts'
import { seededRandom, type Random } from '../random.ts'
import { toPosition } from './city.ts'
import { follow } from './courses.ts'
import {
  HEART_LAG,
  piecesOf,
  slopeBeats,
  slopeFactor,
  type Outing,
  type Piece,
  type Watch,
} from './outing.ts'

/** The second-by-second record of an outing. It is lifelike, yet each piece adds up to its figures exactly. */

/** A value that wanders around 0 and never strays far. */
function wander(random: Random, reach: number, memory: number) {
  const step = reach * Math.sqrt(1 - memory ** 2)
  let value = random.normal() * reach
  return () => (value = value * memory + random.normal() * step)
}

/** Rounds values so that they add up to a total, by raising or lowering all of them a little. */
function wholeWithSum(values: number[], total: number): number[] {
  const rounded = (shift: number) => values.map((value) => Math.max(0, Math.round(value + shift)))
  let [low, high] = [-40, 40]
  for (let turn = 0; turn < 48; turn++) {
    const shift = (low + high) / 2
    const whole = rounded(shift)
    const sum = whole.reduce((all, value) => all + value, 0)
    if (sum === total) return whole
    if (sum < total) low = shift
    else high = shift
  }
  return rounded(low)
}

/** Speeds that cover the piece's distance: they follow on from the last one, and give way on slopes. */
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
  const way = outing.route && follow(outing.route)
  /** Metres up for each metre on */
  const riseAt = (metres: number) => {
    const rise = way ? (way.height(metres) - way.height(Math.max(0, metres - STRIDES))) / STRIDES : 0
    return Math.min(STEEPEST, Math.max(-STEEPEST, rise))
  }
  const sway = wander(random, 0.025, 0.9)
  const pulse = wander(random, 1.3, 0.95)
  const rhythm = wander(random, 0.8, 0.6)
  const [driftEast, driftNorth] = [wander(random, 2.2, 0.985), wander(random, 2.2, 0.985)]
  const samples: TrainSample[] = []

  const record = (second: number, run: number, speed: number, heartRate: number, cadence: number) => {
    const sample: TrainSample = {
      timestamp: new Date(outing.startedAt + second * 1000).toISOString(),
      heartRate,
    }
    samples.push(sample)
    if (outing.sport === 'STRENGTH') return
    sample.cadence = cadence
    sample.enhancedSpeed = Number(speed.toFixed(3))
    sample.distance = Number((distanceBefore + run).toFixed(2))
    if (!way) return
    const [east, north] = way.point(run)
    const [longitude, latitude] = toPosition([east + driftEast(), north + driftNorth()])
    sample.elevationMeters = Number(way.height(run).toFixed(1))
    sample.positionLatitude = Number(latitude.toFixed(6))
    sample.positionLongitude = Number(longitude.toFixed(6))
  }

  record(0, 0, 0, Math.round(outing.body.restingHeartRate + 28), 0)
  let speed = 0
  let climb = 0
  for (const piece of piecesOf(outing)) {
    const speeds = speedsOf(piece, speed, sway, riseAt)
    const seconds = Array.from(speeds, (_, second) => second)
    const evenClimb = slopeBeats((piece.ascent - piece.descent) / (piece.metres || 1), outing.heat)
    const heartRates = wholeWithSum(
      seconds.map((second) => {
        const rise = riseAt(piece.startM + (piece.metres * second) / piece.seconds)
        climb += (slopeBeats(rise, outing.heat) - climb) * (1 - HEART_LAG)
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

function asRecorded(samples: TrainSample[], { every = 1, stumbles }: Watch): TrainSample[] {
  if (stumbles) delete samples[samples.length >> 1]!.distance
  return samples.filter((_, second) => second % every === 0 || second === samples.length - 1)
}
