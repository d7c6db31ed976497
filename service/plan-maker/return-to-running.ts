import { lineThrough } from '../fitness.ts'
import type { PlanRunner } from './records.ts'

/** How runners return after injuries, breaks and long races, and how beginners start */

export interface ReturnRamp {
  /** For each week, the share of a usual week's kilometres and of the longest run */
  shares: number[]
  /** How many of the first weeks contain nothing fast */
  calmWeeks: number
}

/** Each week has 15 % of a usual week more than the one before. */
const growingFrom = (share: number): number[] => (share < 1 ? [share, ...growingFrom(share + 0.15)] : [])

export const AFTER_INJURY = {
  NORMAL: { shares: [1], calmWeeks: 1 },
  REDUCED: { shares: growingFrom(0.6), calmWeeks: 3 },
  STOPPED: { shares: [0, 0, ...growingFrom(0.35)], calmWeeks: 6 },
} satisfies Record<string, ReturnRamp>

export const BEGINNER_KM = 20
const CALM_WEEKS = 2
/**
 * The share of usual kilometres in the first week after a break of so many weeks. It is low because tendons adapt more
 * slowly than the heart and lungs.
 */
const firstShareAfter = lineThrough([2, 0.7], [3, 0.5], [8, 0.4], [26, 0.2])
/** After a longer race, runners need as much rest as after a marathon; after short ones, `pause` is missing. */
export const TIRING_RACE_KM = 30
const AFTER_MARATHON = { firstShare: 0.3, calmWeeks: 3 }
const AFTER_RACE = { firstShare: 0.7, calmWeeks: 1 }

function afterPause({ weeks, raceKm, weeksSince }: NonNullable<PlanRunner['pause']>): ReturnRamp {
  const { firstShare, calmWeeks } = raceKm
    ? raceKm > TIRING_RACE_KM
      ? AFTER_MARATHON
      : AFTER_RACE
    : { firstShare: firstShareAfter(weeks), calmWeeks: CALM_WEEKS }
  return {
    shares: growingFrom(firstShare).slice(weeksSince),
    calmWeeks: Math.max(0, calmWeeks - weeksSince),
  }
}

/** The shares begin with the first week of the block. */
export function returnRampOf(
  { injury, pause, weekKm, startsEasy }: PlanRunner,
  isFirstBlock: boolean,
): ReturnRamp {
  const ways: ReturnRamp[] = [
    { shares: [], calmWeeks: isFirstBlock && weekKm < BEGINNER_KM ? CALM_WEEKS : 0 },
  ]
  if (injury) ways.push(AFTER_INJURY[injury.status])
  if (pause) ways.push(afterPause(pause))
  if (startsEasy) ways.push({ shares: [], calmWeeks: CALM_WEEKS })
  const length = Math.max(...ways.map(({ shares }) => shares.length))
  return {
    shares: Array.from({ length }, (_, week) => Math.min(...ways.map(({ shares }) => shares[week] ?? 1))),
    calmWeeks: Math.max(...ways.map(({ calmWeeks }) => calmWeeks)),
  }
}
