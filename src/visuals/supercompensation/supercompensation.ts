import type { Point, Scale } from '@/charts/plot'
import { numberIn, recordsIn, type Fields } from '../frame/record'

/** A model of performance after a hard session: first lower, then higher than before, then the same again */

const bell = (days: number, centre: number, width: number) => Math.exp(-(((days - centre) / width) ** 2) / 2)

/** Performance so many days after the session; 0 is the level before it. */
export function supercompensationAt(days: number): number {
  if (days <= 0) return 0
  const sinks = 1 - Math.exp(-3 * days)
  return sinks * (0.55 * bell(days, 3.8, 1.1) - bell(days, 1, 0.6))
}

/** The day by which the effect is gone */
const LAST_DAY = 7.5
export const DAY_SPAN = { from: -0.6, to: LAST_DAY }
export const SCALE: Scale = { low: -1.3, high: 0.85, ticks: [] }
/** The days on which the next hard session helps most */
export const BEST_DAYS = { from: 3, to: 4.7 }
const STEPS = 90

export const curve: readonly Point[] = [
  [DAY_SPAN.from, 0],
  ...Array.from({ length: STEPS + 1 }, (_, step): Point => {
    const day = (step / STEPS) * LAST_DAY
    return [day, supercompensationAt(day)]
  }),
]
const clamped = (clamp: (value: number) => number) => curve.map(([day, value]): Point => [day, clamp(value!)])
export const curveBelowLevel = clamped((value) => Math.min(0, value))
export const curveAboveLevel = clamped((value) => Math.max(0, value))

// ---- The runner ----

const DAYS_SHOWN = 14

interface Day {
  load: number
  isHard: boolean
}

export interface Supercompensation {
  /** Days since the last hard session; null if none is known */
  lastHard: number | null
  /** Oldest first; null if no day has a load */
  days: { shown: readonly Day[]; heaviest: number } | null
}

export function readSupercompensation(data: Fields): Supercompensation {
  const lastHard = numberIn(data.lastHardDaysAgo) ?? -1
  const days = recordsIn(data.days).flatMap(({ load, hard }): Day[] => {
    const known = numberIn(load)
    return known === undefined ? [] : [{ load: known, isHard: hard === true }]
  })
  return {
    lastHard: lastHard >= 0 ? lastHard : null,
    days: days.some(({ load }) => load > 0)
      ? { shown: days.slice(-DAYS_SHOWN), heaviest: Math.max(1, ...days.map(({ load }) => load)) }
      : null,
  }
}

/** The day on which the curve has risen to the old level again */
const RECOVERED_AFTER = 2.1
const STAGES: readonly (readonly [until: number, message: string])[] = [
  [0, '刚练完，能力先往下掉'],
  [RECOVERED_AFTER, '还没补回来'],
  [BEST_DAYS.from, '补回来了，还在往上走'],
  [BEST_DAYS.to, '这两天，比练之前更强'],
  [LAST_DAY, '多出来的，正在退回去'],
  [Infinity, '回到原来的水平了'],
]

export const supercompensationHeadline = ({ lastHard }: Supercompensation): string =>
  lastHard === null ? '练完先掉，歇好了才涨' : STAGES.find(([until]) => lastHard <= until)![1]

/** Where on the curve the runner is; `day` is null beyond its end. */
export function stageOf({ lastHard }: Supercompensation) {
  if (lastHard === null) return null
  if (lastHard > LAST_DAY) return { text: `上次大课 ${lastHard} 天前，已回原水平附近`, figure: '', day: null }
  return lastHard
    ? { text: '大课后', figure: `第 ${lastHard} 天`, day: lastHard }
    : { text: '今天刚练完大课', figure: '', day: 0 }
}
