import type { Scale, Tick } from '@/charts/plot'
import { PACE_STEPS, ticksWithin } from '@/charts/plot/scale'
import { formatClock } from '@/lib/durations'
import { positiveNumberOrNull } from '@/lib/checks'
import { paceText, paceWithoutUnit } from '@/training/quantities'
import type { IntensityClass } from '@/training/zones/anchors'
import type { PlannedPaces } from '@/training/activity/pace-bars'
import { boundsOf, type Bounds } from '@/charts/axis-range'

/** A chart of a session's reps, in which the faster ones are higher */

export interface RepPaceBar {
  /** From 1 */
  ordinal: number
  paceSecPerKm: number | null
  distanceM: number
  durationS: number
  avgHeartRate: number | null
  zoneLabel: string
  intensity: IntensityClass
  /** How many whole laps of the watch it contains */
  lapCount: number
}

export const repSpeedOf = ({ paceSecPerKm }: Pick<RepPaceBar, 'paceSecPerKm'>): number | null => {
  const pace = positiveNumberOrNull(paceSecPerKm)
  return pace && 1000 / pace
}

/** Bounds close to the speeds, so that small differences stand out and even the slowest bar can be seen */
export function repSpeedBounds(bars: readonly RepPaceBar[]): Bounds {
  const speeds = bars.flatMap((bar) => repSpeedOf(bar) ?? [])
  const { min, max } = speeds.length ? boundsOf(speeds) : { min: 1, max: 1 }
  const span = Math.max(max - min, max * 0.03)
  const margin = span * 0.35
  return { min: Math.max(0, max - span - margin), max: max + margin / 2 }
}

const MAX_TICKS = 4

/** Includes the planned paces, and has hairlines at round paces. */
export function repScale(bars: readonly RepPaceBar[], planned: PlannedPaces | null | undefined): Scale {
  const { min, max } = repSpeedBounds(bars)
  const [low, high] = planned
    ? [Math.min(min, 1000 / planned[1]), Math.max(max, 1000 / planned[0])]
    : [min, max]
  // In minutes per kilometre, like the steps
  const paces = { min: 1000 / 60 / high, max: 1000 / 60 / Math.max(low, 0.1) }
  const ticks = ticksWithin(paces, [1 / 60, 2 / 60, ...PACE_STEPS], (paces.max - paces.min) / MAX_TICKS)
  return {
    low,
    high,
    ticks: ticks.map((minutes): Tick => ({
      at: 1000 / 60 / minutes,
      text: paceWithoutUnit(minutes * 60),
    })),
  }
}

const distanceText = (metres: number) =>
  metres >= 1000 ? `${(metres / 1000).toFixed(2)} 公里` : `${Math.round(metres)} m`

export const repTextLines = (bar: RepPaceBar): string[] => [
  `第 ${bar.ordinal} 组 · ${bar.zoneLabel}`,
  ...(repSpeedOf(bar) ? [`配速 ${paceText(bar.paceSecPerKm)}`] : []),
  ...(bar.distanceM > 0 ? [`距离 ${distanceText(bar.distanceM)}`] : []),
  ...(bar.durationS > 0 ? [`用时 ${formatClock(bar.durationS)}`] : []),
  ...(bar.avgHeartRate ? [`平均心率 ${Math.round(bar.avgHeartRate)} bpm`] : []),
  ...(bar.lapCount > 1 ? [`由 ${bar.lapCount} 个设备圈拼成`] : []),
]
