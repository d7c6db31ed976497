import type { TrainResult, TrainSample } from '@/lib/api/records'
import { momentMillis, timestampMillis } from '@/lib/time'
import { isDateOnlyRecord } from './entries/activity-entries'
import { METRES_PER_DEGREE } from '@/maps/distance'
import { pointWeights } from '@/maps/thinning'
import { finiteNumberOrNull, isAtLeastZero, positiveNumberOrNull } from '@/lib/checks'
import { cadenceUnitOf } from './activity/cadence'

/**
 * An activity's samples in columns. Vue doesn't make typed arrays reactive, so reading them stays fast. All columns
 * except `route` are `count` long; NaN stands for what wasn't recorded.
 */
export interface ActivityTrack {
  count: number
  /** The time of the first sample, in milliseconds since 1970 */
  startedAt: number
  /** Seconds since the start */
  seconds: Float64Array
  /** bpm */
  heartRate: Float64Array
  /** Steps of both legs, or turns of the pedals, a minute */
  cadence: Float64Array
  /** m/s; NaN while standing still */
  speed: Float64Array
  /** Metres */
  elevation: Float64Array
  /** Metres since the start */
  distance: Float64Array
  /** `distance` without gaps and backward steps */
  filledDistance: Float64Array
  /** Degrees, WGS-84; both NaN if the position is unusable */
  longitude: Float64Array
  latitude: Float64Array
  /** Indexes of the samples that form the line on a map */
  route: Uint32Array
  has: { heartRate: boolean; cadence: boolean; pace: boolean; elevation: boolean; position: boolean }
}

/** First and last sample, both included */
export interface SampleSpan {
  from: number
  to: number
}

// ---- Times ----

const SECONDS = new Map(Array.from({ length: 60 }, (_, second) => [String(second).padStart(2, '0'), second]))
const SECONDS_AT = '2026-03-08T06:42:'.length

/** A malformed date counts as missing: otherwise its year would be read as seconds since 1970. */
const readTimestamp = (timestamp: unknown): number =>
  typeof timestamp === 'string' && /\D/.test(timestamp) ? momentMillis(timestamp) : timestampMillis(timestamp)

/** The reader returns milliseconds since 1970. Parsing is slow, so each minute is parsed only once. */
function timeReader(): (timestamp: unknown) => number {
  let minute = ''
  let rest = ''
  let minuteStart = NaN
  return (timestamp) => {
    if (typeof timestamp !== 'string' || timestamp[SECONDS_AT - 1] !== ':') return readTimestamp(timestamp)
    const second = SECONDS.get(timestamp.slice(SECONDS_AT, SECONDS_AT + 2))
    if (second === undefined) return readTimestamp(timestamp)
    const isSameMinute =
      timestamp.length === minute.length + 2 + rest.length &&
      timestamp.startsWith(minute) &&
      timestamp.endsWith(rest)
    if (!isSameMinute) {
      minute = timestamp.slice(0, SECONDS_AT)
      rest = timestamp.slice(SECONDS_AT + 2)
      minuteStart = readTimestamp(timestamp) - second * 1000
    }
    return minuteStart + second * 1000
  }
}

const isKnown = (value: number) => !Number.isNaN(value)

/** If the times are all missing or equal, the samples count as one second apart. */
function readTimes(samples: readonly TrainSample[], startedAt: number): Float64Array {
  const timeOf = timeReader()
  const times = new Float64Array(samples.length)
  for (let index = 0; index < samples.length; index += 1) times[index] = timeOf(samples[index]!.timestamp)
  const first = times.find(isKnown)
  const differ = times.some((time) => isKnown(time) && time !== first)
  return differ ? times : times.map((_, index) => startedAt + index * 1000)
}

// ---- Samples ----

/** Whether there are two different positions */
function leadsSomewhere(longitude: Float64Array, latitude: Float64Array): boolean {
  const start = longitude.findIndex(isKnown)
  return longitude.some(
    (value, index) => isKnown(value) && (value !== longitude[start] || latitude[index] !== latitude[start]),
  )
}

/** Metres by which the simplified line may miss a sample; a watch's GPS isn't more exact */
const BESIDE_LINE = 2

function routeOf(longitude: Float64Array, latitude: Float64Array): Uint32Array {
  const placed = Uint32Array.from(longitude.keys()).filter((index) => isKnown(longitude[index]!))
  if (placed.length < 2) return placed
  const metresEast = METRES_PER_DEGREE * Math.cos((latitude[placed[0]!]! * Math.PI) / 180)
  const weights = pointWeights(
    Float64Array.from(placed, (index) => longitude[index]! * metresEast),
    Float64Array.from(placed, (index) => latitude[index]! * METRES_PER_DEGREE),
  )
  return placed.filter((_, index) => weights[index]! >= BESIDE_LINE)
}

/** Fills gaps evenly. Where the distance decreases, it stays the same until the samples exceed it again. */
export function fillDistance(distance: Float64Array, seconds: Float64Array): Float64Array {
  let reached = distance.find(isKnown) ?? 0
  let last = 0
  const filled = new Float64Array(distance.length).fill(reached)
  for (let index = 0; index < distance.length; index += 1) {
    const metres = distance[index]!
    if (Number.isNaN(metres)) continue
    const run = Math.max(0, metres - reached)
    for (let gap = last + 1; gap < index; gap += 1) {
      filled[gap] = reached + (run * (seconds[gap]! - seconds[last]!)) / (seconds[index]! - seconds[last]!)
    }
    filled[index] = reached += run
    last = index
  }
  return filled.fill(reached, last)
}

/** Some devices write 0, 0 without a GPS fix. */
function isUsableTrackPosition(sample: TrainSample): boolean {
  const { positionLatitude: latitude, positionLongitude: longitude } = sample
  if (typeof latitude !== 'number' || typeof longitude !== 'number') return false
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 && (latitude !== 0 || longitude !== 0)
}

/** Null if only the day is known, or no sample is usable. Samples without a time or without values are left out. */
export function readTrack(record: TrainResult): ActivityTrack | null {
  const { multiplier } = cadenceUnitOf(record)
  const samples = isDateOnlyRecord(record) ? [] : (record.data ?? [])
  const times = readTimes(samples, momentMillis(record.date) || 0)
  const column = () => new Float64Array(samples.length)
  const [seconds, heartRate, cadence, speed] = [column(), column(), column(), column()]
  const [elevation, distance, longitude, latitude] = [column(), column(), column(), column()]
  let startedAt = 0
  let count = 0
  for (let index = 0; index < samples.length; index += 1) {
    const sample = samples[index]!
    const time = times[index]!
    const isPlaced = isUsableTrackPosition(sample)
    heartRate[count] = positiveNumberOrNull(sample.heartRate) ?? NaN
    cadence[count] = (positiveNumberOrNull(sample.cadence) ?? NaN) * multiplier
    speed[count] = positiveNumberOrNull(sample.enhancedSpeed) ?? NaN
    elevation[count] = finiteNumberOrNull(sample.elevationMeters) ?? NaN
    distance[count] = isAtLeastZero(sample.distance) ? sample.distance : NaN
    longitude[count] = isPlaced ? sample.positionLongitude! : NaN
    latitude[count] = isPlaced ? sample.positionLatitude! : NaN
    const holdsSomething =
      isPlaced ||
      isKnown(elevation[count]!) ||
      heartRate[count]! > 0 ||
      cadence[count]! > 0 ||
      speed[count]! > 0 ||
      distance[count]! > 0
    if (!holdsSomething || !isKnown(time)) continue
    if (!count) startedAt = time
    seconds[count] = (time - startedAt) / 1000
    count += 1
  }
  if (!count) return null

  const read = (values: Float64Array) => values.subarray(0, count)
  return {
    count,
    startedAt,
    seconds: read(seconds),
    heartRate: read(heartRate),
    cadence: read(cadence),
    speed: read(speed),
    elevation: read(elevation),
    distance: read(distance),
    filledDistance: fillDistance(read(distance), read(seconds)),
    longitude: read(longitude),
    latitude: read(latitude),
    route: routeOf(read(longitude), read(latitude)),
    has: {
      heartRate: read(heartRate).some(isKnown),
      cadence: read(cadence).some(isKnown),
      pace: read(speed).some(isKnown),
      elevation: read(elevation).some(isKnown),
      position: leadsSomewhere(read(longitude), read(latitude)),
    },
  }
}
