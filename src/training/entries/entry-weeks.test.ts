/*
 * Checks how a built entry list is split into Monday-based weeks, and what each week sums up, is
 * called and lists. The same entries serve both tests: they mix runs, a ride, two kinds of load
 * and planned sessions over four weeks.
 */
import { describe, expect, it } from 'vitest'
import { buildTrainingEntries } from './entries'
import { groupEntriesByWeek } from './entry-weeks'
import { activity, plan, today } from '../test-records'

describe('weeks', () => {
  const paceLoad = { trainLoadMethod: 'external-pace-load-v1.6.0', avgTrainLoad: 50.4 }
  const entries = buildTrainingEntries(
    [
      activity(1, {}, { ...paceLoad, distance: 10, caloricExpenditure: 600.4 }),
      activity(2, { date: '2026-03-11T06:00:00' }, { ...paceLoad, distance: 5.5 }),
      activity(3, {}, { distance: 5, trainLoadMethod: 'hr-trimp-v1', avgTrainLoad: 40 }),
      activity(4, { activityType: 'RIDE' }, { distance: 30 }),
      activity(5, { date: '2026-03-02T06:00:00' }),
      activity(6, { date: '2025-12-29T06:00:00' }),
    ],
    [plan(7), plan(8, { date: '2026-03-16' })],
    today,
  )

  it('add up only what can be added, and say what they leave out', () => {
    // Index 1 is the current week, as the plan for 3/16 opens a newer one. Loads are rounded after
    // adding: 50.4 + 50.4 = 100.8 gives 101, where rounding each first would give 100. The heart
    // rate load is only counted as left out.
    expect(groupEntriesByWeek(entries, '2026-03-09')[1]!.totals).toEqual({
      distanceKm: 20.5,
      runCount: 3,
      load: 101,
      calories: 600,
      otherSports: ['另有 1 次骑行'],
      exclusions: ['另有 1 次骑行', '1 次负荷未计入'],
      plannedRemaining: 0,
      plannedOverdue: 1,
    })
  })

  it('are called 上周, 本周 or 下周, others by their Monday, and list their entries in the requested order', () => {
    const weeks = groupEntriesByWeek(entries, '2026-03-09', 'asc')
    expect(weeks.map(({ title, rangeLabel }) => `${title} ${rangeLabel}`)).toEqual([
      '下周 3/16 – 3/22',
      '本周 3/9 – 3/15',
      '上周 3/2 – 3/8',
      '12/29 那周 12/29 – 1/4',
    ])
    // The last entry is the oldest, from 2025-12-29. Limited to December, its week stops at 12/31.
    const [atYearsEnd] = groupEntriesByWeek(entries.slice(-1), '2026-03-09', 'desc', '2025-12')
    expect(atYearsEnd!.rangeLabel).toBe('12/29 – 12/31')
    expect(weeks[1]!.items.map(({ id }) => id)).toEqual([7, 1, 3, 4, 2])
    // An entry without a valid date still gets a group, whose key also serves as its title.
    expect(groupEntriesByWeek([{ ...entries[0]!, date: '' }], '2026-03-09')).toMatchObject([
      { key: '', title: '' },
    ])
  })
})
