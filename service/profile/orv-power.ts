import type { AthleteProfile } from '../../src/lib/api/profile.ts'
import { formatClock } from '../../src/lib/durations.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { estimateThresholdPace, PB_PACE_FACTORS } from '../../src/training/ability/estimate.ts'
import { profileFormOf, type ProfileTexts } from '../../src/profile/form.ts'
import { ARCHETYPES, type Archetype } from '../../src/profile/power/summary.ts'
import { lineThrough, loadProfile, raceEffortOver } from '../fitness.ts'
import { round } from '../numbers.ts'

/** How the service rates a runner: one score for the threshold speed, and what follows from it for three kinds. */

// ---- A score is a threshold speed ----

const LOWEST = 32
const HIGHEST = 98
const POINTS_BETWEEN = 2
const SLOWEST = 7 * 60
const FASTEST = 2.8 * 60

const scoreAt = lineThrough([1000 / SLOWEST, LOWEST], [1000 / FASTEST, HIGHEST])
const speedAt = lineThrough([LOWEST, 1000 / SLOWEST], [HIGHEST, 1000 / FASTEST])

// ---- What it is worth ----

/** How far from the threshold the runner's other paces lie, to its slow and to its fast side */
const SPREAD: Record<Archetype, { slow: number; fast: number }> = {
  耐力型: { slow: 0.92, fast: 0.9 },
  均衡型: { slow: 1, fast: 1 },
  速度型: { slow: 1.08, fast: 1.12 },
}

const RACE_METRES = { '100m': 100, '5k': 5000, '10k': 10_000, halfMarathon: 21_097, marathon: 42_195 }
/** Nobody holds back over a hundred metres. */
const SPRINT_EFFORT = 1.62

function pacesOf(threshold: number, archetype: Archetype, hasSprinted = true) {
  const { slow, fast } = SPREAD[archetype]
  const paceAt = (effort: number) => threshold / (1 + (effort - 1) * (effort < 1 ? slow : fast))
  const limits = loadProfile(threshold)
  const paceOf = (name: string) => paceAt(threshold / Number(limits[`${name}_pace_sec_per_km`]))
  const borders = [
    paceAt(0.67),
    paceAt(1 / 1.29),
    paceOf('lt1'),
    threshold,
    paceOf('critical_speed'),
    paceOf('mas'),
    paceOf('speed_endurance'),
  ].map((pace) => round(pace, 1))
  const bands = borders.map((slowS, index) => {
    const fastS = borders[index + 1]
    if (fastS === undefined)
      return hasSprinted
        ? { status: 'open', slow_s: slowS, fast_s: round(paceAt(SPRINT_EFFORT), 1) }
        : { status: 'empty' }
    return { status: 'closed', slow_s: slowS, fast_s: fastS, lap400_s: round(0.2 * (slowS + fastS)) }
  })
  const races = Object.entries(RACE_METRES).map(([key, metres]) => {
    const effort = metres < 400 ? SPRINT_EFFORT : raceEffortOver(metres, threshold)
    const pace = paceAt(effort)
    const prediction = {
      time_s: round((pace * metres) / 1000, metres < 400 ? 1 : 0),
      pace_sec_per_km: round(pace, 1),
      speed_mps: round(1000 / pace, 2),
    }
    return [key, prediction]
  })
  return {
    pace_bands: Object.fromEntries(bands.map((band, index) => [`Z${index + 1}`, band])),
    race_predictions: Object.fromEntries(races),
  }
}

const vdotOf = (threshold: number) =>
  estimateThresholdPace({ lactateThresholdPace: formatClock(threshold) })!.vdot

/** Every level for every kind */
export const orvPowerTable = () =>
  ARCHETYPES.flatMap((archetype) =>
    Array.from({ length: (HIGHEST - LOWEST) / POINTS_BETWEEN + 1 }, (_, step) => {
      const level = LOWEST + step * POINTS_BETWEEN
      const threshold = 1000 / speedAt(level)
      return { orv_level: level, archetype, vdot: vdotOf(threshold), ...pacesOf(threshold, archetype) }
    }),
  )

// ---- One runner ----

/** Whoever races short distances better than long ones is fast. */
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

/** Null for someone of whom nothing is known; without a time of theirs there is no score, but what the watch says. */
export function orvPowerOf(
  profile: AthleteProfile,
  today: DateKey,
  { watchThreshold, isStale }: { watchThreshold: number | null; isStale: boolean },
) {
  const form = profileFormOf(profile, today)
  const estimate = estimateThresholdPace(form)
  if (!estimate)
    return watchThreshold && { has_anchor: false, watch_threshold_pace_sec_per_km: watchThreshold }
  const { ltSec: threshold, vdot } = estimate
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
    ...pacesOf(threshold, archetype, hasSprinted),
  }
}
