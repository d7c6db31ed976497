/*
 * Checks which week a plan shows on a day and which number that day's week has, when fewer weeks
 * are drafted than the plan is long.
 */
import { expect, test } from 'vitest'
import { shiftDateKey } from '@/lib/time'
import type { PlanWeek } from '@/lib/api/plan-skeleton'
import { weekAt, weekNumberAt } from './weeks'

/**
 * Three drafted weeks, 2 to 22 March. The test passes a length of 5 weeks, so the plan ends on 5
 * April.
 */
const weeks = [1, 2, 3].map((week) => ({
  week,
  days: Array.from({ length: 7 }, (_, day) => ({
    date: shiftDateKey('2026-03-02', (week - 1) * 7 + day),
  })),
})) as PlanWeek[]

test.each([
  ['before the plan', '2026-03-01', 1, null],
  ['that is the plan’s first', '2026-03-02', 1, 1],
  ['in a drafted week', '2026-03-15', 2, 2],
  ['after the last drafted week', '2026-03-23', 3, 4],
  ['in the plan’s last week', '2026-04-05', 3, 5],
  ['after the plan’s end', '2026-04-06', 3, null],
])(
  'on a day %s (%s), the plan shows its week %i, and the day’s week number is %s',
  (_, date, shown, number) => {
    // 23 March is one day past the drafted weeks, which rounds up to one week: 3 + 1 = 4. 6 April
    // is 15 days past, giving 3 + 3 = 6, beyond 5 and so null.
    expect([weekAt(weeks, date)?.week, weekNumberAt(weeks, date, 5)]).toEqual([shown, number])
  },
)
