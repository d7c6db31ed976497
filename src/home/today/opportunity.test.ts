/*
 * Checks which single offer home picks from recent runs and the plans of this week and the next,
 * and how the line below its title reads. Everything is measured from a fixed morning, and offers
 * are compared by key, which is also what a dismissal remembers.
 */
import { expect, test } from 'vitest'
import type { TrainResultItem, TrainSet } from '@/lib/api/records'
import { opportunityLine, pickOpportunity } from './opportunity'

const TODAY = '2026-12-23'
const now = Date.parse(`${TODAY}T08:00:00+08:00`)
const HOUR = 3_600_000
/**
 * `hoursAgo` moves only the time of syncing; the run itself stays at 06:00 today. `more` comes
 * last and can replace any field.
 */
const run = (id: number, hoursAgo: number, more: object = {}): TrainResultItem => ({
  trainResult: {
    id,
    userId: 7,
    date: `${TODAY}T06:00:00+08:00`,
    activityType: 'RUN',
    setType: 'SINGLE',
    entrySource: 'DEVICE',
    createdAt: new Date(now - hoursAgo * HOUR).toISOString(),
    ...more,
  },
})
const plan = (date: string): TrainSet => ({ id: 1, date })

const offerOf = (
  activities: TrainResultItem[],
  plans: TrainSet[],
  { today = TODAY, dismissed = [] as string[] } = {},
) =>
  pickOpportunity({
    userId: 7,
    activities,
    plans,
    week: { dateFrom: '2026-12-21', dateTo: '2026-12-27' },
    today,
    now,
    isDismissed: (key) => dismissed.includes(key),
  })
const pick = (...given: Parameters<typeof offerOf>) => offerOf(...given)?.key

test('of the runs synced in the last three days, the newest that wasn’t dismissed is offered for analysis', () => {
  // Run 3 is just past the limit of 72 hours. Runs 4 and 5 are the newest, but one was entered by
  // hand and the other belongs to someone else, so neither may win.
  const runs = [
    run(1, 1),
    run(2, 48),
    run(3, 72.1),
    run(4, 0, { entrySource: 'MANUAL' }),
    run(5, 0, { userId: 8 }),
  ]
  // The week is empty here as well, so this also shows that a run goes before the offer of a plan.
  expect(pick(runs, [])).toBe('activity:1')
  // The plan on Friday fills the week, so that once both runs are dismissed nothing else steps in.
  expect(pick(runs, [plan('2026-12-25')], { dismissed: ['activity:1'] })).toBe('activity:2')
  expect(pick(runs, [plan('2026-12-25')], { dismissed: ['activity:1', 'activity:2'] })).toBeUndefined()
})

test('until Thursday of an empty week, the sessions of the next week are announced, or a plan is offered if there are none', () => {
  expect(pick([], [])).toBe('week:2026-12-21')
  // 25 December is a Friday, one day too late.
  expect(pick([], [], { today: '2026-12-25' })).toBeUndefined()
  expect(pick([], [plan('2026-12-27')])).toBeUndefined()
  // The 30th lies in the next week, and the key names that week's Monday, the 28th.
  expect(pick([], [plan('2026-12-30')])).toBe('nextweek:2026-12-28')
  // Dismissing the announcement doesn't bring up the offer of a plan instead.
  expect(pick([], [plan('2026-12-30')], { dismissed: ['nextweek:2026-12-28'] })).toBeUndefined()
})

// Spaces around a name are trimmed. Without a name, the line is built from the day, the start and
// the distance, with 12.21 rounded to 12.2.
test.each<[string, TrainResultItem[], TrainSet[], string]>([
  ['a named run', [run(1, 1, { name: ' 滨江晨跑 ' })], [], '滨江晨跑'],
  [
    'a run without a name',
    [{ ...run(1, 1), summary: { distance: 12.21 } }],
    [],
    '今天 06:00 跑步 · 12.2 公里',
  ],
  ['an empty week', [], [], '可排一周或录入已有安排'],
  ['an empty week before a planned one', [], [plan('2026-12-30')], '本周余下无安排'],
])('the line below the title of an offer describes %s', (_, activities, plans, line) => {
  expect(opportunityLine(offerOf(activities, plans)!, TODAY)).toBe(line)
})
