import type { LoadProfile } from '../src/training/zones/anchors.ts'

/**
 * How fast runners are, and what that means for heart rate, steps and load. An effort is a speed as a share of the
 * threshold speed; an effort of 1 can be held for about an hour.
 */

/** Interpolates between points that are sorted by x. Beyond them, the first or last y applies. */
export function lineThrough(...points: [x: number, y: number][]): (x: number) => number {
  const xs = points.map(([x]) => x)
  const ys = points.map(([, y]) => y)
  const last = xs.length - 1
  return (x) => {
    if (x <= xs[0]!) return ys[0]!
    if (x >= xs[last]!) return ys[last]!
    let next = 1
    while (xs[next]! <= x) next++
    const share = (x - xs[next - 1]!) / (xs[next]! - xs[next - 1]!)
    return ys[next - 1]! + (ys[next]! - ys[next - 1]!) * share
  }
}

export interface Body {
  restingHeartRate: number
  maxHeartRate: number
  kilograms: number
}

/** The heart rate at an effort, as a share of the heart rate reserve */
const heartShare = lineThrough(
  [0, 0.2],
  [0.45, 0.36],
  [0.7, 0.55],
  [0.8, 0.67],
  [0.9, 0.775],
  [1, 0.865],
  [1.08, 0.925],
  [1.25, 0.97],
)
export const heartRateAt = (effort: number, { restingHeartRate, maxHeartRate }: Body): number =>
  restingHeartRate + (maxHeartRate - restingHeartRate) * heartShare(effort)

/** The training load per minute at an effort; an hour at threshold is 120. */
export const loadPerMinute = lineThrough(
  [0.3, 0],
  [0.6, 0.5],
  [0.7, 0.74],
  [0.78, 1.12],
  [0.9, 1.55],
  [1, 2],
  [1.07, 2.8],
  [1.2, 4],
  [1.4, 5.5],
)

/** The effort that can be held in a race of so many minutes */
export const raceEffort = lineThrough(
  [2.5, 1.33],
  [5, 1.2],
  [11, 1.116],
  [19, 1.07],
  [40, 1.025],
  [89, 0.98],
  [184, 0.94],
  [300, 0.9],
)

export function raceEffortOver(metres: number, threshold: number): number {
  let effort = 1
  for (let guess = 0; guess < 4; guess++) effort = raceEffort((metres * threshold) / effort / 60_000)
  return effort
}

/** Steps per minute, of both legs, at a speed in km/h */
export const stepsPerMinuteAt = lineThrough(
  [5, 118],
  [7.5, 165],
  [9, 168.5],
  [11, 173.5],
  [13, 179],
  [16, 186],
  [20, 192],
)

/** Calculates a runner's paces from the threshold pace, all in seconds per kilometre. */
export function loadProfile(threshold: number): LoadProfile {
  const pace = (share: number) => Math.round(threshold * share * 10) / 10
  return {
    lt1_pace_sec_per_km: pace(1.13),
    lt2_pace_sec_per_km: threshold,
    threshold_pace_sec_per_km: threshold,
    critical_speed_pace_sec_per_km: pace(0.965),
    mas_pace_sec_per_km: pace(0.9),
    speed_endurance_pace_sec_per_km: pace(0.8),
    short_speed_pace_sec_per_km: pace(0.68),
    threshold_anchor: { confidence: 0.86 },
    profile_confidence: 0.86,
  }
}

/** How sure the service is of the threshold pace, for a runner with years of records */
export const thresholdState = (threshold: number): LoadProfile => ({
  capability_state: {
    has_anchor: true,
    lt2_pace_sec_per_km: threshold,
    lt2_lower_sec_per_km: threshold - 3,
    lt2_upper_sec_per_km: threshold + 3,
    uncertainty_half_width_s: 3,
    lt1_pace_sec_per_km: threshold * 1.13,
    lt1_ratio_inferred: 0.885,
    uncertainty_status: 'calibrated',
  },
})
