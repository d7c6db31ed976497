import type { TrainSample } from '@/lib/api/records'
import { instantMillis, isUnambiguousTime } from './instants'
import { isAtLeastZero } from '@/lib/checks'
import type { ActivitySegment, ActivitySegmentation, NativeLap, SegmentMetrics } from './segmentation'

/**
 * Some devices record cadence in the samples but not for the laps. Samples and laps are then lined up by time, or else
 * by distance, and only if their records agree.
 */

const hasCadence = (part: { metrics?: SegmentMetrics | null }) => (part.metrics?.avgCadence ?? 0) > 0

// ---- The samples ----

/** In columns, one value for each sample with a time; NaN stands for a missing distance, 0 for a missing cadence. */
interface Series {
  zoned: boolean
  times: Float64Array
  distances: Float64Array
  cadences: Float64Array
}

/** Null without times, or if they contradict each other: some with and some without a time zone, or not ascending */
function readSeries(samples: readonly TrainSample[]): Series | null {
  const times = new Float64Array(samples.length)
  const distances = new Float64Array(samples.length)
  const cadences = new Float64Array(samples.length)
  let zoned = false
  let count = 0
  for (const { timestamp, distance, cadence } of samples) {
    const time = instantMillis(timestamp)
    if (Number.isNaN(time)) continue
    if (!count) zoned = isUnambiguousTime(timestamp)
    else if (isUnambiguousTime(timestamp) !== zoned || time <= times[count - 1]!) return null
    times[count] = time
    distances[count] = isAtLeastZero(distance) ? distance : NaN
    cadences[count] = isAtLeastZero(cadence) ? cadence : 0
    count += 1
  }
  if (!count) return null
  const read = (column: Float64Array) => column.subarray(0, count)
  return { zoned, times: read(times), distances: read(distances), cadences: read(cadences) }
}

// ---- Lining up ----

type Range = readonly [from: number, to: number]

/** A scale, of time or of distance, on which samples, segments and laps all have their position. */
interface Alignment {
  mean(range: Range): number | null
  /** Null if the segment has no valid limits */
  ofSegment(segment: ActivitySegment): Range | null
  ofLap(lap: NativeLap, index: number): Range | null
}

/** The index of the first position at or after `limit`; with `isPast`, the first one after it */
function indexFrom(positions: Float64Array, limit: number, isPast: boolean): number {
  let low = 0
  let high = positions.length
  while (low < high) {
    const middle = (low + high) >> 1
    const position = positions[middle]!
    if (position < limit || (isPast && position === limit)) low = middle + 1
    else high = middle
  }
  return low
}

/**
 * Prepares the sums, so that the mean over a range needs only two searches. A sample at the end of a range never
 * counts, one at its start only with `countsStart`.
 */
function createMean(samplePositions: Float64Array, cadences: Float64Array, countsStart: boolean) {
  const sums = new Float64Array(samplePositions.length + 1)
  const known = new Float64Array(samplePositions.length)
  let count = 0
  for (let index = 0; index < samplePositions.length; index += 1) {
    const cadence = cadences[index]!
    const position = samplePositions[index]!
    if (!cadence || Number.isNaN(position)) continue
    known[count] = position
    sums[count + 1] = sums[count]! + cadence
    count += 1
  }
  const positions = known.subarray(0, count)
  return ([from, to]: Range): number | null => {
    const start = indexFrom(positions, from, !countsStart)
    const end = indexFrom(positions, to, false)
    return end > start ? (sums[end]! - sums[start]!) / (end - start) : null
  }
}

// ---- By time ----

const CLOSE_MS = 30_000
const LARGEST_OFFSET_S = 18 * 3600

function zoneOffsetMs({ timing }: ActivitySegmentation): number | null {
  const seconds = timing?.sourceTimezoneOffsetSeconds
  return Number.isInteger(seconds) && Math.abs(seconds!) <= LARGEST_OFFSET_S ? seconds! * 1000 : null
}

/** How many ms the clock of the samples is ahead of that of the laps; null if that can't be verified */
function clockShift(segmentation: ActivitySegmentation, lapStart: string, series: Series): number | null {
  const isLapZoned = isUnambiguousTime(lapStart)
  if (isLapZoned === series.zoned) return 0
  const offset = zoneOffsetMs(segmentation)
  const startUtc = segmentation.timing?.startUtc
  if (offset === null || !isUnambiguousTime(startUtc)) return null
  const lapUtc = instantMillis(lapStart) - (isLapZoned ? 0 : offset)
  if (!(Math.abs(instantMillis(startUtc) - lapUtc) <= CLOSE_MS)) return null
  return isLapZoned ? offset : -offset
}

function alignByTime(segmentation: ActivitySegmentation, series: Series): Alignment | null {
  const firstLapStart = segmentation.nativeLaps?.[0]?.metrics?.startTime
  const shift = firstLapStart ? clockShift(segmentation, firstLapStart, series) : null
  if (shift === null) return null
  const onSampleClock = (text: string | null | undefined) =>
    isUnambiguousTime(text) === isUnambiguousTime(firstLapStart) ? instantMillis(text) + shift : NaN
  const start = onSampleClock(firstLapStart)
  if (!(Math.abs(series.times[0]! - start) <= CLOSE_MS)) return null

  return {
    mean: createMean(series.times, series.cadences, true),
    ofSegment({ elapsedStartS: from, elapsedEndS: to }) {
      return isAtLeastZero(from) && isAtLeastZero(to) && to > from
        ? [start + from * 1000, start + to * 1000]
        : null
    },
    ofLap({ metrics }) {
      const from = onSampleClock(metrics?.startTime)
      const hasEnd = !Number.isNaN(instantMillis(metrics?.timestamp))
      const length = (metrics?.totalElapsedTimeSeconds ?? 0) * 1000
      const to = hasEnd ? onSampleClock(metrics?.timestamp) : from + length
      return from >= start && to > from ? [from, to] : null
    },
  }
}

// ---- By distance ----

const CLOSE_M = 0.05

/** The distance at the end of each lap; null without laps, or if one has no distance or was corrected */
function lapEndsOf(laps: readonly NativeLap[]): number[] | null {
  const ends: number[] = []
  for (const { effectiveCorrection, metrics } of laps) {
    const distance = metrics?.totalDistanceMeters
    if ((effectiveCorrection ?? 'NONE') !== 'NONE' || !isAtLeastZero(distance)) return null
    ends.push((ends.at(-1) ?? 0) + distance)
  }
  return ends.length ? ends : null
}

/** Whether the segments follow each other without a gap from 0 to `total` */
function coverDistance(segments: readonly ActivitySegment[], total: number): boolean {
  let reached = 0
  for (const { distanceStartM: start, distanceEndM: end } of segments) {
    if (!isAtLeastZero(start) || !isAtLeastZero(end) || end < start) return false
    if (Math.abs(start - reached) > CLOSE_M) return false
    reached = end
  }
  return reached > 0 && Math.abs(reached - total) <= CLOSE_M
}

/** Whether the samples' distances never decrease and reach from about 0 to about `total` */
function measureDistance(distances: Float64Array, total: number): boolean {
  let count = 0
  let first = 0
  let last = 0
  for (const distance of distances) {
    if (Number.isNaN(distance)) continue
    if (distance < last) return false
    if (!count) first = distance
    last = distance
    count += 1
  }
  const isNearEnd = Math.abs(last - total) <= Math.max(0.5, Math.min(5, total * 0.001))
  return count > 1 && first <= Math.min(15, total * 0.03) && isNearEnd
}

function alignByDistance({ segments, nativeLaps }: ActivitySegmentation, series: Series): Alignment | null {
  const lapEnds = lapEndsOf(nativeLaps ?? [])
  const total = lapEnds?.at(-1) ?? 0
  const agree = coverDistance(segments ?? [], total) && measureDistance(series.distances, total)
  if (!lapEnds || !agree) return null
  return {
    mean: createMean(series.distances, series.cadences, false),
    ofSegment: ({ distanceStartM, distanceEndM }) => [distanceStartM!, distanceEndM!],
    ofLap: (_, index) => [lapEnds[index - 1] ?? 0, lapEnds[index]!],
  }
}

// ---- Filling ----

type WithMetrics = { metrics?: SegmentMetrics | null }

/** Returns `parts` itself if nothing was added. */
function fillAll<Part extends WithMetrics>(
  parts: Part[] | null | undefined,
  meanOf: (part: Part, index: number) => number | null,
) {
  let isFilled = false
  const filled = parts?.map((part, index) => {
    const avgCadence = hasCadence(part) ? null : meanOf(part, index)
    if (!avgCadence) return part
    isFilled = true
    return { ...part, metrics: { ...part.metrics, avgCadence } }
  })
  return isFilled ? filled : parts
}

/**
 * Adds missing cadence to segments and laps, as far as the samples have it. Returns the same object if nothing was
 * added.
 */
export function fillSegmentCadence<Segmentation extends ActivitySegmentation | null | undefined>(
  segmentation: Segmentation,
  samples: readonly TrainSample[] | null | undefined,
): Segmentation {
  if (!segmentation || segmentation.status === 'UNAVAILABLE' || !samples?.length) return segmentation
  const parts: WithMetrics[] = [...(segmentation.segments ?? []), ...(segmentation.nativeLaps ?? [])]
  if (parts.every(hasCadence)) return segmentation
  const series = readSeries(samples)
  if (!series?.cadences.some(Boolean)) return segmentation

  const byTime = alignByTime(segmentation, series)
  let byDistance: Alignment | null | undefined
  function meanOf(rangeOn: (alignment: Alignment) => Range | null): number | null {
    const time = byTime && rangeOn(byTime)
    if (time) return byTime.mean(time)
    if (byDistance === undefined) byDistance = alignByDistance(segmentation!, series!)
    const distance = byDistance && rangeOn(byDistance)
    return distance && byDistance!.mean(distance)
  }
  const segments = fillAll(segmentation.segments, (segment) => meanOf((scale) => scale.ofSegment(segment)))
  const nativeLaps = fillAll(segmentation.nativeLaps, (lap, index) =>
    meanOf((scale) => scale.ofLap(lap, index)),
  )
  const isUnchanged = segments === segmentation.segments && nativeLaps === segmentation.nativeLaps
  return isUnchanged ? segmentation : { ...segmentation, segments, nativeLaps }
}
