import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import { formatClock } from '../../src/lib/durations.ts'
import type { DateKey } from '../../src/lib/time.ts'
import {
  estimateThresholdPace,
  parseClockTime,
  PB_PACE_FACTORS,
} from '../../src/training/ability/estimate.ts'
import { personalBestFieldOf, profileFormOf, type ProfileTexts } from '../../src/profile/form.ts'
import { ARCHETYPES, type Archetype } from '../../src/profile/power/summary.ts'
import { readPaceAnchors, zone1PaceLimit, zone2PaceLimit } from '../../src/training/zones/anchors.ts'
import { lineThrough, loadProfile, raceEffortOver } from '../fitness.ts'
import { round } from '../numbers.ts'

/** Rates a runner by the threshold speed: a score, paces, and race times, which also depend on the type of runner. */

// ---- A score is a threshold speed ----

const LOWEST = 32
const HIGHEST = 98
const POINTS_BETWEEN = 2
const SLOWEST = 7 * 60
const FASTEST = 2.8 * 60

const scoreAt = lineThrough([1000 / SLOWEST, LOWEST], [1000 / FASTEST, HIGHEST])
const speedAt = lineThrough([LOWEST, 1000 / SLOWEST], [HIGHEST, 1000 / FASTEST])

// ---- Paces and race times ----

/** How far race efforts are from the threshold in long and in short races; 1 for a balanced runner */
const SPREAD: Record<Archetype, { long: number; short: number }> = {
  耐力型: { long: 0.92, short: 0.9 },
  均衡型: { long: 1, short: 1 },
  速度型: { long: 1.08, short: 1.12 },
}

/** The effort over a hundred metres */
const SPRINT_EFFORT = 1.62

/** All zones but the fastest depend only on the threshold. */
function bandsOf(threshold: number, hasSprinted: boolean) {
  const anchors = readPaceAnchors(loadProfile(threshold))
  const { lt1, lt2, critical, mas, speedEndurance } = anchors
  const borders = [zone1PaceLimit(lt2), zone2PaceLimit(lt2), lt1, lt2, critical, mas, speedEndurance].map(
    (pace) => round(pace!, 1),
  )
  const bands = borders.map((slowS, index) => {
    const fastS = borders[index + 1]
    if (fastS === undefined)
      return hasSprinted
        ? { status: 'open', slow_s: slowS, fast_s: round(threshold / SPRINT_EFFORT, 1) }
        : { status: 'empty' }
    return { status: 'closed', slow_s: slowS, fast_s: fastS, lap400_s: round(0.2 * (slowS + fastS)) }
  })
  return Object.fromEntries(bands.map((band, index) => [`Z${index + 1}`, band]))
}

const RACE_KM = {
  '100m': 0.1,
  '5k': 5,
  '10k': 10,
  halfMarathon: 21.0975,
  marathon: 42.195,
}

/** `ran` has times that the runner has achieved, in seconds: no prediction is slower than these. */
function predictionsOf(threshold: number, archetype: Archetype, ran: ReadonlyMap<string, number>) {
  const { long, short } = SPREAD[archetype]
  const predictions = Object.entries(RACE_KM).map(([distance, km]) => {
    const effort = km < 1 ? SPRINT_EFFORT : raceEffortOver(km * 1000, threshold)
    const expected = (threshold * km) / (1 + (effort - 1) * (effort < 1 ? long : short))
    const seconds = Math.min(expected, ran.get(distance) ?? Infinity)
    const prediction = {
      time_s: round(seconds, km < 1 ? 1 : 0),
      pace_sec_per_km: round(seconds / km, 1),
      speed_mps: round((1000 * km) / seconds, 2),
    }
    return [distance, prediction]
  })
  return Object.fromEntries(predictions)
}

const NOT_RUN: ReadonlyMap<string, number> = new Map()

const pacesOf = (threshold: number, archetype: Archetype, { hasSprinted = true, ran = NOT_RUN } = {}) => ({
  pace_bands: bandsOf(threshold, hasSprinted),
  race_predictions: predictionsOf(threshold, archetype, ran),
})

const vdotOf = (threshold: number) =>
  estimateThresholdPace({ lactateThresholdPace: formatClock(threshold) })!.vdot

/** All levels for all types of runners */
export const orvPowerTable = () =>
  ARCHETYPES.flatMap((archetype) =>
    Array.from({ length: (HIGHEST - LOWEST) / POINTS_BETWEEN + 1 }, (_, step) => {
      const level = LOWEST + step * POINTS_BETWEEN
      const threshold = 1000 / speedAt(level)
      return { orv_level: level, archetype, vdot: vdotOf(threshold), ...pacesOf(threshold, archetype) }
    }),
  )

// ---- One runner ----

/**
 * Runners whose short races are clearly better than their long ones are of the fast type; the other way round, of the
 * enduring type.
 */
function archetypeOf(form: ProfileTexts): Archetype {
  const [five, ten, half, marathon] = (['pb5k', 'pb10k', 'pbHalfMarathon', 'pbMarathon'] as const).map(
    (key) => estimateThresholdPace({ [key]: form[key] })?.ltSec,
  )
  const short = five ?? ten
  const long = marathon ?? half
  if (!short || !long || Math.abs(short - long) < 3) return '均衡型'
  return short < long ? '速度型' : '耐力型'
}

const PILLAR_TILT: Record<Archetype, number> = { 耐力型: -2.4, 均衡型: 0.6, 速度型: 3.1 }

/**
 * If the profile has neither a threshold pace nor a race time from which to estimate it, there is no score. The result
 * is then the watch's threshold, or null if that isn't known.
 */
export function orvPowerOf(
  profile: AthleteProfile,
  today: DateKey,
  {
    watchThreshold = null,
    isStale = false,
    recentTimes,
  }: { watchThreshold?: number | null; isStale?: boolean; recentTimes: ReadonlyMap<string, number> },
) {
  const form = profileFormOf(profile, today)
  const estimate = estimateThresholdPace(form)
  if (!estimate)
    return watchThreshold && { has_anchor: false, watch_threshold_pace_sec_per_km: watchThreshold }
  const { ltSec: threshold, vdot, basis } = estimate
  // If the rating is based on a race time, the prediction for that distance isn't slower than that time.
  const own = personalBestFieldOf(basis)
  const seconds = own && parseClockTime(form[own.field])
  const ran = new Map(recentTimes)
  if (own && seconds) ran.set(own.distance, Math.min(seconds, ran.get(own.distance) ?? Infinity))
  const archetype = archetypeOf(form)
  const score = round(scoreAt(1000 / threshold), 1)
  const hasSprinted = Boolean(form.pb100m || form.pb200m || form.pb400m)
  const known = PB_PACE_FACTORS.filter(({ key }) => form[key]).length
  const tilt = PILLAR_TILT[archetype]
  return {
    has_anchor: true,
    orv_score: score,
    orv_band_half: isStale ? 3.6 : round(2.8 - known * 0.4, 1),
    vdot,
    archetype,
    lt1_pace_sec_per_km: round(threshold * 1.13),
    lt2_pace_sec_per_km: threshold,
    has_short_data: Boolean(form.pb800m || form.pb1500m),
    has_sprint_data: hasSprinted,
    pillars: {
      vo2max_6m: { score: round(score + tilt, 1) },
      threshold_60m: { score },
      durability_180m: { score: round(score - tilt * 1.3, 1) },
    },
    ...pacesOf(threshold, archetype, { hasSprinted, ran }),
  }
}
