/*
 * Compares what slopes cost the runner now with what they cost in the three months before. Each
 * slope on an easy, hilly run is cut into pieces, and each piece is measured against the flat
 * parts of the same run, so that the day's form and weather largely cancel out. The pieces of all
 * runs in a period are then pooled and split into up and down, each with dots, a fitted line and
 * buckets by grade. The headline prefers the change in heart rate and falls back to the pace lost
 * on the steepest bucket with enough pieces.
 */
import { splitByDistance } from '../../../src/activity/map/splits.ts'
import { findSlopeSegments } from '../../../src/activity/chart/slopes.ts'
import { meanOf, sumOf } from '../../../src/lib/checks.ts'
import { daysBetween } from '../../../src/lib/time.ts'
import type { ActivityTrack, SampleSpan } from '../../../src/training/track.ts'
import {
  costChangeAt,
  isGradeInBucket,
  middleGradeOf,
  readSlopeCosts,
} from '../../../src/visuals/climbing/climbing.ts'
import { isEasy } from '../../figures/which-run.ts'
import { runsOfDays, type Run } from '../../figures/glance.ts'
import type { Activity } from '../../runs/activity.ts'
import { round } from '../../numbers.ts'
import type { SignaturePicture } from '../index.ts'
import { meanWithin, trackOf } from '../run-detail.ts'

const SEASON = 90
const LONGEST_SECONDS = 3 * 3600
/** Runs with fewer metres of climb per kilometre count as flat. */
const FLAT = 2.2
const PIECE_METRES = 400
/** Before that the heart rate still rises, whatever the slope. */
const WARMED_UP_SECONDS = 480
const HEART_LAG_SECONDS = 20

/** A part of a slope, compared with the flat parts of the same run */
interface Slope {
  grade: number
  beats: number
  /** Seconds per kilometre */
  pace: number
}

function flatSpans({ count, seconds }: ActivityTrack, slopes: readonly SampleSpan[]): SampleSpan[] {
  // `findIndex` gives -1 for a run that ends before the warm-up does, hence the 0. Such a run
  // yields no pieces later, as they must start after the warm-up.
  const warm = Math.max(
    0,
    seconds.findIndex((second) => second > WARMED_UP_SECONDS),
  )
  // The flat parts are the gaps between slopes, so the slopes must be in order. The last sample is
  // added as an empty slope to close the final gap. A slope that begins during the warm-up makes
  // the first gap negative, and the filter on duration drops it.
  const edges = [...slopes.filter(({ to }) => to > warm), { from: count - 1, to: count - 1 }]
  return edges
    .map(({ from }, index) => ({ from: index ? edges[index - 1]!.to : warm, to: from }))
    .filter(({ from, to }) => seconds[to]! - seconds[from]! > 3 * HEART_LAG_SECONDS)
}

/**
 * Keeps the result as long as the activity object lives, an empty one too, so a track is measured
 * once. This relies on activities not being changed in place.
 */
const slopesCache = new WeakMap<Activity, Slope[]>()
function slopesOf(run: Run): Slope[] {
  const known = slopesCache.get(run.activity)
  if (known) return known
  const track = trackOf(run)
  const slopes = track ? slopesIn(track) : []
  slopesCache.set(run.activity, slopes)
  return slopes
}

function slopesIn(track: ActivityTrack): Slope[] {
  const { filledDistance, seconds, heartRate, speed } = track
  const { spans } = findSlopeSegments(track)
  /** Standing still doesn't count: `speed` has gaps there. */
  const paceOf = (span: SampleSpan) => 1000 / (meanWithin(speed, span) ?? NaN)
  /** Leaves out the first seconds, in which the heart rate hasn't reacted to the slope yet. */
  const beatsOf = ({ from, to }: SampleSpan) => {
    const begun = seconds.findIndex((second) => second >= seconds[from]! + HEART_LAG_SECONDS)
    return begun >= 0 && begun < to ? meanWithin(heartRate, { from: begun, to }) : null
  }
  const level = flatSpans(track, spans)
  const [levelBeats, levelPace] = [meanOf(level.map(beatsOf)), meanOf(level.map(paceOf))]
  // Without a flat reference there is nothing to compare with; this also catches a pace of NaN.
  if (!levelBeats || !levelPace) return []
  return spans.flatMap(({ from, to, distanceM }) =>
    splitByDistance(filledDistance.subarray(from, to + 1), Math.ceil(distanceM / PIECE_METRES)).flatMap(
      (part) => {
        // The parts are indexed from the start of the slope, so `from` is added to get back to the
        // samples of the track.
        const span = { from: from + part.from, to: from + part.to }
        const beats = seconds[span.from]! > WARMED_UP_SECONDS ? beatsOf(span) : null
        const rise = track.elevation[span.to]! - track.elevation[span.from]!
        const grade = (100 * rise) / (filledDistance[span.to]! - filledDistance[span.from]!)
        const pace = paceOf(span) - levelPace
        // The sum is finite only if both numbers are, which drops pieces without distance or
        // speed. A slope at 400 s per kilometre against 360 on the flat gives 40.
        return beats && Number.isFinite(grade + pace) ? [{ grade, beats: beats - levelBeats, pace }] : []
      },
    ),
  )
}

const LABELS = ['1–3%', '3–6%', '6–9%', '9%+']
const MIN_PER_BUCKET = 2
const MIN_FOR_LINE = 4
const MIN_SPREAD = 3

/** A line fitted by least squares; null if there are too few slopes, or if all are about equally steep */
function fitOf(dots: readonly [number, number][]) {
  const grades = dots.map(([grade]) => grade)
  // The minimum range of grades also keeps `spread` above 0.
  if (dots.length < MIN_FOR_LINE || Math.max(...grades) - Math.min(...grades) < MIN_SPREAD) return null
  const [x, y] = [meanOf(grades)!, meanOf(dots.map(([, cost]) => cost))!]
  const spread = sumOf(dots.map(([grade]) => (grade - x) ** 2))
  const slope = sumOf(dots.map(([grade, cost]) => (grade - x) * (cost - y))) / spread
  return { slope: round(slope, 3), intercept: round(y - slope * x, 2) }
}

function eraOf(slopes: readonly Slope[], isUp: boolean) {
  const own = slopes
    .filter(({ grade }) => (isUp ? grade >= 1 : grade <= -1))
    .map(({ grade, ...costs }) => ({ grade: Math.abs(grade), ...costs }))
  // Uphill, a dot holds the extra heartbeats; downhill, the seconds gained per kilometre, hence
  // the minus. `paceCost` in the buckets keeps the sign of the pace.
  const dots = own.map(({ grade, beats, pace }): [number, number] => [
    round(grade, 1),
    round(isUp ? beats : -pace, 1),
  ])
  return {
    dots,
    ...fitOf(dots),
    buckets: LABELS.map((label, index) => {
      // The order of `LABELS` must match the buckets that `isGradeInBucket` knows by index.
      const within = own.filter(({ grade }) => isGradeInBucket(grade, index))
      const pace = meanOf(within.map(({ pace }) => pace))
      return {
        label,
        count: within.length,
        ...(within.length >= MIN_PER_BUCKET && { paceCost: Math.round(pace!) }),
      }
    }),
  }
}

function messageOf(data: Record<string, unknown>): string {
  const up = readSlopeCosts(data, 'up')
  const change = costChangeAt(up, middleGradeOf(null))
  const steepest = up.now.buckets.filter(({ paceCost }) => paceCost !== null).at(-1)
  if (!change) return steepest ? `${steepest.label} 的坡，每公里慢 ${steepest.paceCost} 秒` : '跑过的坡还不多'
  // 12.4 before and 9.8 now gives 3 beats fewer.
  const fewer = Math.round(change.before - change.now)
  if (!fewer) return '同样的坡，心率涨得一样多'
  return `同样的坡，心率${fewer > 0 ? '少' : '多'}涨 ${Math.abs(fewer)} 下`
}

export default {
  kind: 'climbing',
  draw(glance) {
    // The fallbacks to Infinity exclude runs of unknown duration or distance. A run of 10 km needs
    // more than 22 m of climb.
    const hilly = runsOfDays(glance, 2 * SEASON).filter(
      (run) =>
        isEasy(run) &&
        (run.entry.durationSeconds ?? Infinity) < LONGEST_SECONDS &&
        (run.entry.elevationMeters ?? 0) > FLAT * (run.entry.distanceKm ?? Infinity),
    )
    const isRecent = ({ day }: Run) => daysBetween(day, glance.today) < SEASON
    const now = hilly.filter(isRecent).flatMap(slopesOf)
    const before = hilly.filter((run) => !isRecent(run)).flatMap(slopesOf)
    // Only the recent period is required; an empty earlier one gives no line and buckets with a
    // count of 0.
    if (now.length < MIN_FOR_LINE) return null
    const data = {
      up: { now: eraOf(now, true), before: eraOf(before, true) },
      down: { now: eraOf(now, false), before: eraOf(before, false) },
    }
    return {
      headline: messageOf(data),
      context: `近 3 个月 · ${now.length} 段坡`,
      method: '只看轻松跑里的坡段，和同一次跑步里的平路比。线是所有坡段的拟合，热天的心率会多涨一些。',
      ...data,
    }
  },
} satisfies SignaturePicture
