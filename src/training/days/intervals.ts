/*
 * Sums up a run as an interval session, or gives null if its segments show no such structure.
 * `summarizeIntervals` takes repetitions and recoveries from the segmentation and compares each
 * with the median of its kind. The two label functions turn metres and seconds into short texts,
 * rounding first and choosing the unit afterwards.
 */
import type { TrainResult } from '@/lib/api/records'
import { medianOf, sumOf } from '@/lib/checks'
import { areStrides } from '../workout/strides'
import { buildRepStructure } from '../zones/reps'
import { segmentationOf } from '../zones/segmentation'

/** An interval session in short: its repetitions and recoveries, and which of them stand out */
export interface IntervalSummary {
  /** 6 × 400 米, or 5 组 if the repetitions differ or are very short */
  label: string
  medianSeconds: number
  /** 组间 90 秒; empty without recoveries */
  restLabel: string
  /** Rounded to a tenth; 0 for none */
  warmupKm: number
  cooldownKm: number
  /**
   * Slow means more than 2% over the median: with 90 seconds, anything above 91.8.
   */
  reps: { seconds: number; isSlow: boolean }[]
  /**
   * Off means more than 20% from the median either way: with 90 seconds, below 72 or above 108.
   */
  rests: { seconds: number; isOff: boolean }[]
}

/** 400 米, 1.3 公里 */
export function repDistanceLabel(metres: number): string {
  // Rounding comes before the choice of unit, so 960 becomes 1 公里 and not 1000 米.
  const rounded = Math.round(metres / 100) * 100
  if (rounded < 1000) return `${rounded} 米`
  return `${rounded % 1000 ? (rounded / 1000).toFixed(1) : rounded / 1000} 公里`
}

/** 90 秒, 2 分 30 秒 */
export function restDurationLabel(time: number): string {
  const total = Math.round(time / 5) * 5
  const [minutes, seconds] = [Math.floor(total / 60), total % 60]
  // Below two minutes only whole minutes are given in minutes: 90 stays 90 秒, 60 becomes 1 分.
  if (total < 120 && seconds) return `${total} 秒`
  return seconds ? `${minutes} 分 ${seconds} 秒` : `${minutes} 分`
}

const SHORTEST_NAMED_REP = 100

function labelOf(distances: readonly number[]): string {
  const median = medianOf(distances)!
  // Each repetition must lie within 5% of the median, so 380 to 420 for 400 metres. The minimum is
  // tested first, which also avoids dividing by a median of 0.
  const isAlike =
    median >= SHORTEST_NAMED_REP &&
    distances.every((distance) => Math.abs(distance - median) / median <= 0.05)
  return isAlike ? `${distances.length} × ${repDistanceLabel(median)}` : `${distances.length} 组`
}

export function summarizeIntervals(run: TrainResult): IntervalSummary | null {
  const segmentation = segmentationOf(run)
  const { structured, reps: bouts, repRecoveries } = buildRepStructure(segmentation)
  // Repetitions without a duration go before the count and the median, which they would distort.
  const reps = bouts.filter(({ durationS }) => durationS > 0)
  if (!structured || reps.length < 2) return null

  const medianSeconds = medianOf(reps.map(({ durationS }) => durationS))!
  // May end up empty; the median is then null, the label empty, and the division by it below never
  // runs.
  const rests = repRecoveries.map(({ durationS }) => durationS).filter((seconds) => seconds > 0)
  const medianRest = medianOf(rests)
  const metresOf = (wanted: string) =>
    sumOf(
      (segmentation?.segments ?? [])
        .filter(({ role }) => role === wanted)
        .map(({ distanceM }) => Math.max(0, distanceM ?? 0)),
    )
  const [warmup, cooldown] = [metresOf('WARMUP'), metresOf('COOLDOWN')]
  // The kilometres before and after strides are the run itself, not a warm-up.
  const isEasyRun = areStrides([
    ...[warmup, cooldown].map((metres) => ({
      km: metres / 1000,
      times: 1,
      zone: null,
      kind: 'run' as const,
    })),
    ...reps.map(({ distanceM }) => ({ km: distanceM / 1000, times: 1, zone: null, kind: 'rep' as const })),
  ])
  // Rounds to tenths of a kilometre: 1840 metres give 18, then 1.8.
  const kmAround = (metres: number) => (isEasyRun ? 0 : Math.round(metres / 100) / 10)
  return {
    label: labelOf(reps.map(({ distanceM }) => distanceM)),
    medianSeconds,
    restLabel: medianRest === null ? '' : `组间 ${restDurationLabel(medianRest)}`,
    warmupKm: kmAround(warmup),
    cooldownKm: kmAround(cooldown),
    reps: reps.map(({ durationS: seconds }) => ({ seconds, isSlow: seconds > medianSeconds * 1.02 })),
    rests: rests.map((seconds) => ({
      seconds,
      isOff: Math.abs(seconds - medianRest!) / medianRest! > 0.2,
    })),
  }
}
