import { bestEffortDistanceLabel, formatEffortTime, type BestEffortAxis } from './efforts'

/** The scale of the ability chart, and which distances stand out */

interface AbilityScale {
  low: number
  high: number
  /** Whole numbers; each gets a thin line. */
  ticks: number[]
}

const SMALLEST_SPAN = 6

export function abilityScale(axes: readonly BestEffortAxis[], current: number | null): AbilityScale {
  const values = axes.flatMap(({ bestVdot, recentVdot }) => [bestVdot, recentVdot ?? bestVdot])
  if (current !== null) values.push(current)
  const [least, most] = [Math.min(...values), Math.max(...values)]
  let low = Math.floor(least - Math.max(2, (most - least) * 0.6))
  let high = Math.ceil(most + 1)
  const missing = Math.max(0, SMALLEST_SPAN - (high - low)) / 2
  low = Math.floor(low - missing)
  high = Math.ceil(high + missing)
  const step = Math.max(1, Math.round((high - low) / 3))
  const top = high - Math.round(step / 2)
  return { low, high, ticks: [top, top - step, top - 2 * step].filter((value) => value > low) }
}

const highest = (axes: readonly BestEffortAxis[], valueOf: (axis: BestEffortAxis) => number) =>
  axes.reduce<BestEffortAxis | null>(
    (most, axis) => (most && valueOf(most) >= valueOf(axis) ? most : axis),
    null,
  )

export const strongestDistanceOf = (axes: readonly BestEffortAxis[]) =>
  highest(axes, ({ bestVdot }) => bestVdot)

const TIED = 0.05

/** The distance at which recent ability is the smallest share of the best; null if the gap is nowhere above `TIED` */
export const mostDeclinedDistanceOf = (axes: readonly BestEffortAxis[]) =>
  highest(
    axes.filter(({ bestVdot, recentVdot }) => recentVdot !== null && recentVdot < bestVdot - TIED),
    ({ bestVdot, recentVdot }) => -recentVdot! / bestVdot,
  )

/** Recent ability below this share of the best is worth mentioning. */
const CLOSE = 0.995

/** 5 公里最强、800 米最弱；近 90 天 3000 米差距最大（11:41 / 10:09） */
export function abilityCurveText(axes: readonly BestEffortAxis[], recentDays: number): string {
  const weakest = highest(axes, ({ bestVdot }) => -bestVdot)
  const furthest = mostDeclinedDistanceOf(axes)
  const nameOf = (axis: BestEffortAxis | null) => axis && bestEffortDistanceLabel(axis.distanceM)
  const parts = [`${nameOf(strongestDistanceOf(axes))}最强、${nameOf(weakest)}最弱`]
  if (furthest && furthest.recentVdot! < furthest.bestVdot * CLOSE) {
    const times = [furthest.recent, furthest.best].map((effort) => formatEffortTime(effort?.elapsedSeconds))
    parts.push(`近 ${recentDays} 天 ${nameOf(furthest)}差距最大（${times.join(' / ')}）`)
  }
  return parts.join('；')
}
