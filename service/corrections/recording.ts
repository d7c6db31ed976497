/*
 * Builds a recording from an activity's outings and derives corrected ones from it: trimmed, with
 * repaired heart rate, or with other distances and laps. Trimming and heart rate repair hand the
 * pieces they change to `measured`, which works out their figures anew from the samples. Distance
 * corrections go the other way: `stretched` sets the metres of the pieces first and then fits the
 * samples to them. Piece and sample times count from `startedAt`, so a new start has to shift them
 * all together.
 */
import type { TrainSample } from '../../src/lib/api/records.ts'
import type { LapGroup, TrimWindow } from '../../src/lib/api/corrections.ts'
import { sumOf } from '../../src/lib/checks.ts'
import {
  correctedHeartRate,
  type HeartRateWindow,
} from '../../src/activity/corrections/heart-rate/corrected-heart-rate.ts'
import { firstSampleFrom } from '../../src/activity/chart/samples.ts'
import { joinedPieces, type Activity } from '../runs/activity.ts'
import { activitySamplesOf } from '../training/diary.ts'
import { lapsOf, loadOf, type Piece } from '../runs/outing.ts'

/** What a watch recorded. Each correction returns a new recording, whose pieces and samples agree with each other. */
export interface Recording {
  startedAt: number
  threshold: number
  pieces: Piece[]
  samples: TrainSample[]
  /** Of each sample, since the start */
  seconds: Float64Array
}

/**
 * Needs at least one outing. The start and threshold of the first one hold for the whole
 * recording, so the seconds run on across later outings.
 */
export function recordingOf({ outings }: Activity): Recording {
  const { startedAt, threshold } = outings[0]!
  const samples = activitySamplesOf(outings)
  return {
    startedAt,
    threshold,
    pieces: joinedPieces(outings),
    samples,
    seconds: Float64Array.from(
      samples,
      ({ timestamp }) => (Date.parse(timestamp as string) - startedAt) / 1000,
    ),
  }
}

/**
 * In seconds. Added to a bound so that a sample exactly on it falls before it: with samples at 0,
 * 1, 2 and 3, the span from 1 to 3 holds those at 2 and 3, and adjoining spans don't share a
 * sample.
 */
const MOMENT = 1e-6

/** The range of samples after `from`, up to and including `to` */
function spanOf({ seconds }: Recording, from: number, to: number) {
  return { first: firstSampleFrom(seconds, from + MOMENT), end: firstSampleFrom(seconds, to + MOMENT) }
}

/**
 * A sample without a value counts as 0 and lowers the mean. `|| 1` avoids dividing by zero when
 * there are no samples.
 */
const meanOf = (samples: readonly TrainSample[], field: 'heartRate' | 'cadence') =>
  sumOf(samples.map((sample) => sample[field] ?? 0)) / (samples.length || 1)

/** A piece, or the part of it between `from` and `to`, with its figures adjusted */
function measured(recording: Recording, piece: Piece, from: number, to: number): Piece {
  const { samples, threshold } = recording
  const { first, end } = spanOf(recording, from, to)
  const within = samples.slice(first, end)
  const seconds = to - from
  // Ascent and descent are split by time: 450 of a piece's 600 seconds get 0.75 of them, so 30
  // becomes 22.5. At a share of 1, the piece keeps its own start and metres instead of taking them
  // from the samples.
  const share = seconds / piece.seconds
  // The last sample at or before `from` tells the distance at the cut.
  const startM = samples[first - 1]?.distance ?? piece.startM
  const part = {
    ...piece,
    ...(share < 1 && { startS: from, startM, seconds, metres: (within.at(-1)?.distance ?? startM) - startM }),
    heartFrom: within[0]?.heartRate ?? piece.heartFrom,
    heartTo: within.at(-1)?.heartRate ?? piece.heartTo,
    heartSum: Math.round(meanOf(within, 'heartRate') * seconds),
    cadenceSum: Math.round(meanOf(within, 'cadence') * seconds),
    ascent: piece.ascent * share,
    descent: piece.descent * share,
  }
  return { ...part, load: piece.load && loadOf(part, threshold) }
}

// ---- Trimming ----

export function trimRecording(
  recording: Recording,
  { keepFromSeconds, keepToSeconds }: TrimWindow,
): Recording {
  const kept = recording.pieces.flatMap((piece) => {
    const from = Math.max(piece.startS, keepFromSeconds)
    const to = Math.min(piece.startS + piece.seconds, keepToSeconds)
    if (from >= to) return []
    return to - from < piece.seconds ? [measured(recording, piece, from, to)] : [piece]
  })
  // At least one piece must overlap the window. Everything shifts by the start of the first kept
  // piece, not by `keepFromSeconds`: with pieces from 0 to 600 and 700 to 1300, a cut at 650 makes
  // the recording start at 700.
  const { startS, startM, lap } = kept[0]!
  const { first: next, end } = spanOf(recording, startS, keepToSeconds)
  // Includes the sample at the very start; after a pause there may be none.
  const first = recording.seconds[next - 1] === startS ? next - 1 : next
  const samples = recording.samples.slice(first, end)
  return {
    ...recording,
    startedAt: recording.startedAt + startS * 1000,
    pieces: kept.map((piece, index) => ({
      ...piece,
      lap: piece.lap - lap,
      startS: piece.startS - startS,
      startM: piece.startM - startM,
      pause: index < kept.length - 1 ? piece.pause : 0,
    })),
    samples: samples.map((sample) =>
      typeof sample.distance === 'number'
        ? { ...sample, distance: Number((sample.distance - startM).toFixed(2)) }
        : sample,
    ),
    seconds: recording.seconds.slice(first, end).map((second) => second - startS),
  }
}

// ---- Heart rate ----

export function withHeartRate(recording: Recording, windows: readonly HeartRateWindow[]): Recording {
  const { samples, seconds, pieces } = recording
  const repaired = correctedHeartRate(
    seconds,
    samples.map(({ heartRate }) => heartRate ?? NaN),
    windows,
  )
  const next = {
    ...recording,
    samples: samples.map((sample, index) =>
      Number.isNaN(repaired[index]) ? sample : { ...sample, heartRate: Math.round(repaired[index]!) },
    ),
  }
  // Merely touching isn't enough: a window from 600 to 700 leaves a piece from 0 to 600 alone.
  const isTouched = ({ startS, seconds: length }: Piece) =>
    windows.some(({ fromSecond, toSecond }) => fromSecond < startS + length && toSecond > startS)
  // `measured` has to read `next`, whose samples are already repaired; given `recording`, it would
  // sum up the old heart rates.
  return {
    ...next,
    pieces: pieces.map((piece) =>
      isTouched(piece) ? measured(next, piece, piece.startS, piece.startS + piece.seconds) : piece,
    ),
  }
}

// ---- Laps ----

/** Each group becomes one lap, which is stretched to the group's distance if it has one. */
export function withLaps(recording: Recording, groups: readonly LapGroup[]): Recording {
  const laps = lapsOf(recording.pieces)
  // Groups count laps from 1, pieces from 0.
  const groupOf = new Map(groups.flatMap((group) => group.lapNumbers.map((number) => [number - 1, group])))
  const factorOf = ({ lapNumbers, distanceMeters }: LapGroup) =>
    distanceMeters ? distanceMeters / sumOf(lapNumbers.map((number) => laps[number - 1]!.metres)) : 1
  const isJoined = (lap: number) => groupOf.get(lap) && groupOf.get(lap) === groupOf.get(lap - 1)
  // Subtracts the joined laps up to and including this one: if laps 2 and 3 of four form a group,
  // the new indices are 0, 1, 1, 2.
  const newLap = laps.map((_, lap) => lap - laps.slice(0, lap + 1).filter((_, at) => isJoined(at)).length)
  return stretched(
    recording,
    ({ lap }) => (groupOf.has(lap) ? factorOf(groupOf.get(lap)!) : 1),
    ({ lap }) => newLap[lap]!,
  )
}

export function withTotalDistance(recording: Recording, metres: number): Recording {
  const factor = metres / sumOf(recording.pieces.map((piece) => piece.metres))
  return stretched(recording, () => factor)
}

function stretched(
  recording: Recording,
  factorOf: (piece: Piece) => number,
  lapOf: (piece: Piece) => number = ({ lap }) => lap,
): Recording {
  let startM = 0
  const pieces = recording.pieces.map((piece) => {
    const factor = factorOf(piece)
    const metres = Number((piece.metres * factor).toFixed(3))
    const next: Piece = { ...piece, lap: lapOf(piece), startM, metres }
    if (factor !== 1) next.originalM = piece.metres
    next.load = piece.load && loadOf(next, recording.threshold)
    startM += metres
    return next
  })
  // Only moves forward, so it relies on samples in order of time. A sample exactly at the start of
  // a piece still belongs to the one before.
  let pieceIndex = 0
  const samples = recording.samples.map((sample, index) => {
    while (pieces[pieceIndex + 1] && recording.seconds[index]! > pieces[pieceIndex + 1]!.startS) pieceIndex++
    const [before, after] = [recording.pieces[pieceIndex]!, pieces[pieceIndex]!]
    // A piece of 0 metres gives NaN, hence the 1. If two pieces of 1000 metres each become 1050, a
    // sample at 1500 moves to 1050 + 500 × 1.05 = 1575.
    const factor = after.metres / before.metres || 1
    return {
      ...sample,
      ...(typeof sample.distance === 'number' && {
        distance: Number((after.startM + (sample.distance - before.startM) * factor).toFixed(2)),
      }),
      ...(typeof sample.enhancedSpeed === 'number' && {
        enhancedSpeed: Number((sample.enhancedSpeed * factor).toFixed(3)),
      }),
    }
  })
  return { ...recording, pieces, samples }
}
