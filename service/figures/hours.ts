import { zonedTimeOfDay } from '../../src/lib/time.ts'
import { people } from '../people.ts'
import { memoize, runsOfDays, type Glance } from './glance.ts'

/** At what time of day somebody runs. */

const TWELVE_WEEKS = 84
const MIN = 8
const PARTS: readonly [until: number, name: string][] = [
  [5, '凌晨'],
  [11, '早上'],
  [13, '中午'],
  [18, '下午'],
  [24, '晚上'],
]

/** How many runs began in each hour of the day; null if there are too few to tell */
export const startHours = memoize((glance) => {
  const { timezone } = people(glance.world).get(glance.userId)!
  const counts = Array.from({ length: 24 }, () => 0)
  const runs = runsOfDays(glance, TWELVE_WEEKS)
  for (const { activity } of runs) {
    counts[Number(zonedTimeOfDay(activity.item.trainResult.date, timezone).slice(0, 2))]! += 1
  }
  return runs.length < MIN ? null : counts
})

/** 早上 6 点 */
export const hourName = (hour: number): string =>
  `${PARTS.find(([until]) => hour < until)![1]} ${hour > 12 ? hour - 12 : hour} 点`

export function hoursFigures(glance: Glance) {
  const counts = startHours(glance)
  if (!counts) return {}
  const most = Math.max(...counts)
  return { usual: hourName(counts.indexOf(most)), runs: most }
}
