/*
 * Draws the training load of the last fourteen days, marks the days with a hard run, and tells how
 * many days have passed since the latest of them.
 */
import type { LoadTrendDay } from '../../../src/lib/api/schedule.ts'
import { daysBetween, shiftDateKey } from '../../../src/lib/time.ts'
import { isHard } from '../../figures/which-run.ts'
import { activitiesOf, runsOfDays } from '../../figures/glance.ts'
import { loadTrend } from '../../training/loads.ts'
import type { ConceptPicture } from '../index.ts'

const DAYS = 14

export default {
  concept: 'supercompensation',
  draw(glance) {
    const { world, today } = glance
    const hardDays = runsOfDays(glance, DAYS)
      .filter(isHard)
      .map(({ day }) => day)
    // Taking the final entry relies on the runs being in date order. Without a hard run it is
    // undefined, and the spread below then adds no `lastHardDaysAgo`.
    const last = hardDays.at(-1)
    const range = { from: shiftDateKey(today, 1 - DAYS), to: today, today }
    const days: readonly LoadTrendDay[] = loadTrend(world, activitiesOf(glance), range).days
    return {
      data: {
        ...(last && { lastHardDaysAgo: daysBetween(last, today) }),
        days: days.map(({ date, dailyLoad }) => ({
          date,
          load: dailyLoad,
          hard: hardDays.includes(date),
        })),
      },
    }
  },
} satisfies ConceptPicture
