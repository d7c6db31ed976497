import type { TrimWindow } from '@/lib/api/corrections'
import type { NativeMetrics, TrainResult } from '@/lib/api/records'
import { isRecord } from '@/lib/checks'
import { momentMillis } from '@/lib/time'
import type { Activity } from '@/training/reading'
import { normalizeSportType } from '@/training/workout/sport'
import type { ActivityTrack } from '@/training/track'
import { pausedSeconds, type Pauses } from '../../model/pauses'

/** An activity's samples, for cutting off its ends */
export interface TrimTimeline {
  track: ActivityTrack
  /** When each sample was recorded, in seconds since the activity's start */
  at: Float64Array
  total: number
}

const QUARTER_HOUR = 900_000

/**
 * Null with fewer than two samples. The record and its samples may be in different time zones, so whole quarters
 * of an hour between their starts are ignored.
 */
export function trimTrackSamples({ trainResult: record, track }: Activity): TrimTimeline | null {
  if (!track || track.count < 2) return null
  const lag = track.startedAt - momentMillis(record.date)
  const offset = (lag - Math.round(lag / QUARTER_HOUR) * QUARTER_HOUR) / 1000 || 0
  const at = track.seconds.map((second) => second + offset)
  return { track, at, total: at.at(-1)! }
}

/** The time of day in the record's own time zone; empty if its date is invalid */
export function clockAfter({ date }: Pick<TrainResult, 'date'>, seconds: number): string {
  const start = Date.parse(`${date.slice(0, 19)}Z`)
  return Number.isNaN(start) ? '' : new Date(start + seconds * 1000).toISOString().slice(11, 19)
}

export interface TrimCuts {
  /** Seconds */
  head: number
  tail: number
}

export const NO_CUTS: TrimCuts = { head: 0, tail: 0 }
export const MIN_KEPT_SECONDS = 60

/** Null if nothing is cut off, or if too little would stay */
export function trimKeepWindow(total: number, head: number, tail: number): TrimWindow | null {
  const [fromStart, fromEnd] = [Math.max(0, head), Math.max(0, tail)]
  if (fromStart < 1 && fromEnd < 1) return null
  const window = { keepFromSeconds: fromStart, keepToSeconds: total - fromEnd }
  return window.keepToSeconds - window.keepFromSeconds < MIN_KEPT_SECONDS ? null : window
}

/** The distance and the time without pauses from one second to another; `meters` is null if no distance is known. */
export function trimWindowStats(
  { track: { distance }, at }: TrimTimeline,
  from: number,
  to: number,
  pauses: Pauses,
) {
  const within = distance.filter(
    (metres, index) => metres >= 0 && at[index]! >= from - 1e-6 && at[index]! <= to + 1e-6,
  )
  return {
    meters: within.length ? Math.max(0, within.at(-1)! - within[0]!) : null,
    seconds: Math.max(0, to - from - pausedSeconds(pauses, from, to)),
  }
}

/** The average speed in each part of the activity, as a share of the highest; if there are no speeds, the heart rate */
export function trimProfile({ track, at, total }: TrimTimeline, parts: number): number[] {
  const values = track.has.pace ? track.speed : track.heartRate
  const sums = new Float64Array(parts)
  const counts = new Float64Array(parts)
  for (let index = 0; index < track.count; index += 1) {
    const part = Math.min(parts - 1, Math.max(0, Math.floor((at[index]! / total) * parts)))
    sums[part]! += values[index]! || 0
    counts[part]! += 1
  }
  const means = Array.from(sums, (sum, part) => sum / (counts[part] || 1))
  const most = Math.max(...means)
  return means.map((mean) => mean / (most || 1))
}

// ---- What wasn't run ----

/** In metres per second: a speed above `DRIVING` counts as a drive, one up to `STANDING` as standing still. */
const DRIVING = 6.5
const STANDING = 0.5
const MIN_DRIVEN_SECONDS = 60

/**
 * How many seconds at one end were probably a drive, including its stops and the standing around between drive and run
 */
function drivenAt(
  end: keyof TrimCuts,
  { track: { filledDistance, count }, at, total }: TrimTimeline,
): number {
  let [lead, best, cut] = [0, 0, 0]
  for (let passed = 1; passed < count; passed += 1) {
    const later = end === 'head' ? passed : count - passed
    const seconds = at[later]! - at[later - 1]!
    const speed = (filledDistance[later]! - filledDistance[later - 1]!) / seconds
    if (speed > DRIVING) lead += seconds
    else if (speed > STANDING) lead -= seconds
    // A stop counts a little as driving, to make up for the slow seconds around it.
    else lead += seconds / 10
    if (lead <= 0 || lead < best) continue
    best = lead
    cut = end === 'head' ? at[later]! : total - at[later - 1]!
  }
  return best >= MIN_DRIVEN_SECONDS ? Math.round(cut) : 0
}

/** What looks like a drive at either end of a run; `NO_CUTS` for other sports, and if hardly anything would stay */
export function proposedCuts(timeline: TrimTimeline, { activityType }: TrainResult): TrimCuts {
  if (normalizeSportType(activityType) !== 'RUN') return NO_CUTS
  const cuts = { head: drivenAt('head', timeline), tail: drivenAt('tail', timeline) }
  return trimKeepWindow(timeline.total, cuts.head, cuts.tail) ? cuts : NO_CUTS
}

// ---- A trim in force ----

/** How much was cut off; null without a trim */
export function activityTrimOf(metrics: NativeMetrics | null | undefined) {
  const stored = metrics?.trim
  if (!isRecord(stored)) return null
  return {
    removedHeadSeconds: Number(stored.removedHeadSeconds) || 0,
    removedTailSeconds: Number(stored.removedTailSeconds) || 0,
  }
}

/** Corrections of laps or heart rate must be undone before an activity can be trimmed. */
export const canTrim = ({ trainResult: { entrySource, nativeMetricsJson: metrics }, track }: Activity) =>
  entrySource !== 'MANUAL' && Boolean(track) && !metrics?.lapCorrection && !metrics?.heartRateCorrection
