import { toHalfWidth } from '@/lib/typed-text'
import { vdotFromEffort } from './vdot'
import { formatPaceMarks } from '../quantities'

/** Estimates a runner's threshold pace from a best time, unless the pace itself is given. */

export type BestTimeKey = 'pb5k' | 'pb10k' | 'pbHalfMarathon' | 'pbMarathon'

export interface EstimateInput extends Partial<Record<BestTimeKey, string>> {
  /** Per kilometre */
  lactateThresholdPace?: string
  /** The key of the best time that is preferred to the others */
  preferredDist?: string
}

export interface ThresholdEstimate {
  /** Seconds per kilometre */
  ltSec: number
  vdot: number
  source: 'threshold' | 'performance'
  /** The field on which the estimate is based */
  basis: BestTimeKey | 'lactateThresholdPace'
  zones: { name: string; pace: string; color: string }[]
}

/** A race's average pace times `factor` is the threshold pace. The distance that is trusted most comes first. */
export const PB_PACE_FACTORS: readonly { key: BestTimeKey; km: number; factor: number }[] = [
  { key: 'pb10k', km: 10, factor: 1.02 },
  { key: 'pbHalfMarathon', km: 21.0975, factor: 0.96 },
  { key: 'pb5k', km: 5, factor: 1.07 },
  { key: 'pbMarathon', km: 42.195, factor: 0.9 },
]

const zone = (name: string, offset: number, intensity: string) => ({
  name,
  offset,
  color: `var(--intensity-${intensity})`,
})
/** `offset` is the difference from the threshold pace, in seconds per kilometre; see `easierBy` for slow runners. */
export const ESTIMATED_PACE_ZONES = [
  zone('恢复', 68, 'recovery'),
  zone('有氧', 38, 'aerobic'),
  zone('阈值', 0, 'threshold'),
  zone('间歇', -18, 'interval'),
  zone('速度', -32, 'speed'),
]

/** Seconds of 4:30, 4'30", 4′30″ or 1:05:30; null for 0:00 and for anything that can't be read as a time */
export function parseClockTime(value: unknown): number | null {
  const text = toHalfWidth(String(value ?? ''))
    .trim()
    .replaceAll(/['’′]/g, ':')
    .replaceAll(/["”″]/g, '')
  const parts = text.split(':').map(Number)
  const [, ...belowSixty] = parts
  const isClock =
    (parts.length === 2 || parts.length === 3) &&
    parts.every((part) => part >= 0 && part < Infinity) &&
    belowSixty.every((part) => part < 60)
  return (isClock && Math.round(parts.reduce((total, part) => total * 60 + part, 0))) || null
}

const FAST_ENOUGH = 270
/**
 * For thresholds slower than 4'30", easy paces are slower by the same share as there. With the same seconds, easy runs
 * would be so fast that plans count them as hard.
 */
const easierBy = (offset: number, ltSec: number) =>
  offset > 0 ? Math.round(offset * Math.max(1, ltSec / FAST_ENOUGH)) : offset

const HOUR = 3600
const vdotOf = (km: number, seconds: number) => Math.round(vdotFromEffort(km * 1000, seconds)!)

function thresholdOf(input: EstimateInput): Pick<ThresholdEstimate, 'ltSec' | 'vdot' | 'basis'> | null {
  const typed = parseClockTime(input.lactateThresholdPace)
  // The threshold is what one can hold for an hour.
  if (typed) return { ltSec: typed, vdot: vdotOf(HOUR / typed, HOUR), basis: 'lactateThresholdPace' }
  const preferred = PB_PACE_FACTORS.filter(({ key }) => key === input.preferredDist)
  for (const { key, km, factor } of [...preferred, ...PB_PACE_FACTORS]) {
    const seconds = parseClockTime(input[key])
    if (seconds) return { ltSec: Math.round((seconds / km) * factor), vdot: vdotOf(km, seconds), basis: key }
  }
  return null
}

export function estimateThresholdPace(input: EstimateInput): ThresholdEstimate | null {
  const threshold = thresholdOf(input)
  if (!threshold || threshold.ltSec < 120 || threshold.ltSec > 720) return null
  const { ltSec, basis } = threshold
  return {
    ...threshold,
    source: basis === 'lactateThresholdPace' ? 'threshold' : 'performance',
    zones: ESTIMATED_PACE_ZONES.map(({ name, offset, color }) => ({
      name,
      pace: formatPaceMarks(ltSec + easierBy(offset, ltSec)),
      color,
    })),
  }
}

/** The race times that match a threshold pace, in seconds */
export const equivalentTimes = (ltSec: number) =>
  Object.fromEntries(
    PB_PACE_FACTORS.map(({ key, km, factor }) => [key, Math.round((ltSec * km) / factor)]),
  ) as Record<BestTimeKey, number>
