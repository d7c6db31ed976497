import { lineThrough } from '../fitness.ts'
import type { PlanRunner } from './records.ts'

/** How runners return after injuries and breaks, and how beginners start */

export interface ReturnRamp {
  /** For each week, the share of a usual week's kilometres and of the longest run */
  shares: number[]
  /** How many of the first weeks contain nothing fast */
  calmWeeks: number
}

export const AFTER_INJURY = {
  NORMAL: { shares: [1], calmWeeks: 1 },
  REDUCED: { shares: [0.6, 0.7, 0.8, 0.9], calmWeeks: 3 },
  STOPPED: { shares: [0, 0, 0.35, 0.5, 0.65, 0.8], calmWeeks: 6 },
} satisfies Record<string, ReturnRamp>

export const BEGINNER_KM = 20
const CALM_WEEKS = 2
/** The return takes as many weeks as the break, up to this number. */
const MAX_WEEKS_BACK = 6
/**
 * The share of usual kilometres in the first week after a break of so many weeks. It is low because tendons adapt more
 * slowly than the heart and lungs.
 */
const firstShareAfter = lineThrough([2, 0.7], [3, 0.5], [10, 0.5], [26, 0.3])

function afterPause({ weeks, weeksSince }: NonNullable<PlanRunner['pause']>): ReturnRamp {
  const steps = Math.min(weeks, MAX_WEEKS_BACK)
  const first = firstShareAfter(weeks)
  const shares = Array.from({ length: steps }, (_, week) => first + ((1 - first) * week) / steps)
  return { shares: shares.slice(weeksSince), calmWeeks: Math.max(0, CALM_WEEKS - weeksSince) }
}

/** The shares begin with the first week of the block. */
export function returnRampOf({ injury, pause, weekKm }: PlanRunner, isFirstBlock: boolean): ReturnRamp {
  const ways: ReturnRamp[] = [
    { shares: [], calmWeeks: isFirstBlock && weekKm < BEGINNER_KM ? CALM_WEEKS : 0 },
  ]
  if (injury) ways.push(AFTER_INJURY[injury.status])
  if (pause) ways.push(afterPause(pause))
  const length = Math.max(...ways.map(({ shares }) => shares.length))
  return {
    shares: Array.from({ length }, (_, week) => Math.min(...ways.map(({ shares }) => shares[week] ?? 1))),
    calmWeeks: Math.max(...ways.map(({ calmWeeks }) => calmWeeks)),
  }
}
