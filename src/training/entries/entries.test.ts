/*
 * Checks how loaded activities and planned sessions merge into one list, and the questions that
 * are asked about its entries. Records and plans from the shared fixtures go through
 * `buildTrainingEntries`, and the expectations look at which entries survive, in what order, and
 * with which link between a run and its session. A second group of checks calls the small helpers
 * directly. No state is shared between tests; each builds its own records, and `today` and
 * `runner` fix the date and the user.
 */
import { describe, expect, it } from 'vitest'
import type { TrainResultItem, TrainSet } from '@/lib/api/records'
import { activityEntryFromRecord } from './activity-entries'
import {
  buildTrainingEntries,
  daysBetweenDates,
  isRunEntry,
  qualityActivityEntries,
  reuseUnchanged,
} from './entries'
import { planEntryFromSchedule, planEntryStatusText } from './plan-entries'
import { activity, plan, runner, today } from '../test-records'

describe('one list of what was done and what is planned', () => {
  // Reduces each entry to its kind and id, with the source in place of the kind for plans, so that
  // one array comparison covers selection and order together.
  const kept = (
    records: TrainResultItem[],
    personal: TrainSet[],
    team: TrainSet[] = [],
    keepLinked = false,
  ) =>
    buildTrainingEntries(records, personal, today, team, runner, keepLinked).map(
      (entry) => `${entry.kind === 'plan' ? entry.source : entry.kind} ${entry.id}`,
    )

  // A linked personal plan is dropped only if it counts as complete: 95 does, and so does an
  // unknown percentage, while 60 leaves the rest of the session in the list.
  it.each([
    [95, ['activity 1']],
    [null, ['activity 1']],
    [60, ['activity 1', 'personal 5']],
  ])('contains, after a run of %s per cent of its session, %j', (completionPercentage, entries) => {
    const records = [activity(1, { correspondingTrainSetId: 5 })]
    expect(kept(records, [plan(5, { completionPercentage })])).toEqual(entries)
  })

  it('leaves out team sessions that were done, whichever field links them, unless `keepLinkedTeamPlans` is set', () => {
    // With `setType` GROUP, `correspondingTrainSetId` names a team session, so the second record
    // links team plan 6 and not personal plan 6. The third record repeats id 2 and must not give a
    // second entry.
    const records = [
      activity(1, { correspondingTeamTrainSetId: 5 }),
      activity(2, { correspondingTrainSetId: 6, setType: 'GROUP' }),
      activity(2),
    ]
    const team = [plan(5), plan(6), plan(7)]
    expect(kept(records, [plan(6)], team)).toEqual(['activity 1', 'activity 2', 'personal 6', 'team 7'])
    expect(kept(records, [], team, true)).toEqual(['activity 1', 'activity 2', 'team 5', 'team 6', 'team 7'])
  })

  it('is ordered from the newest to the oldest, with planned sessions after the activities of their day', () => {
    // Plans start at midnight, so a run at 00:10 still sorts ahead of the plans of its day, and
    // one at 23:30 the evening before comes after them. Entries that start at the same moment keep
    // the order in which they were added, personal before team.
    const records = [
      activity(1, { date: '2026-03-09T23:30:00' }),
      activity(2, { date: '2026-03-10T00:10:00' }),
    ]
    expect(kept(records, [plan(5)], [plan(6)])).toEqual(['activity 2', 'personal 5', 'team 6', 'activity 1'])
  })

  it('is complete even if a planned session has numbers in place of texts', () => {
    const task = { name: 400, description: 5, children: [{ name: 1, intensityValue: { zone: 5 } }] }
    const odd = {
      name: 5,
      slot: 1,
      purpose: 2,
      category: 3,
      paceRange: 330,
      activityType: 4,
      trainTask: task,
    }
    // Plan 6 follows the odd one to show that the loop goes on after it. Both lists hold the same
    // ids, since personal and team plans are never checked against each other.
    const plans = [plan(5, { details: odd as unknown as TrainSet['details'] }), plan(6)]
    expect(kept([], plans, plans)).toEqual(['personal 5', 'personal 6', 'team 5', 'team 6'])
  })

  // Each build makes new entry objects, so an old object can only come back through
  // `reuseUnchanged`. The records have to be the same objects in both builds, because `raw` is
  // compared by identity.
  it('reuses entries that haven’t changed when more records are loaded', () => {
    const done = activity(1, { correspondingTrainSetId: 5 })
    const other = activity(2)
    const ahead = plan(6)
    const before = buildTrainingEntries([done, other], [ahead], today)
    // Only now is the first activity's session known, so that entry has changed.
    const now = reuseUnchanged(before, buildTrainingEntries([done, other], [ahead, plan(5)], today))
    const sameOf = (id: number) =>
      now.find((entry) => entry.id === id) === before.find((entry) => entry.id === id)
    expect([1, 2, 6].map(sameOf)).toEqual([false, true, true])
  })

  it('shows on a run and on its session how much of the session was done', () => {
    // The run comes first because it starts after midnight, when its session does. The session's
    // generic name gives way to its purpose, and the link keeps 60.4 while the status text rounds
    // it.
    const [done, rest] = buildTrainingEntries(
      [activity(1, { correspondingTrainSetId: 5 })],
      [plan(5, { completionPercentage: 60.4, details: { name: 'AI Generated Session', purpose: '间歇' } })],
      today,
    )
    expect(done).toMatchObject({
      planned: true,
      plan: { id: 5, source: 'personal', name: '间歇', completionPercentage: 60.4, complete: false },
    })
    expect(rest).toMatchObject({ partial: true, overdue: true })
    expect(rest?.kind === 'plan' && planEntryStatusText(rest)).toBe('已完成 60%')
  })
})

it('only hard activities count as quality sessions, and a planned session that names no sport counts as a run', () => {
  const easy = activity(1, {}, { dominantPurpose: 'AEROBIC_BASE' })
  const sprint = activity(2, {}, { dominantPurpose: 'SPRINT_PROXY' })
  const hard = planEntryFromSchedule(plan(3, { details: { category: '速度' } }), today)
  const activities = [easy, sprint].map((item) => activityEntryFromRecord(item))
  // The planned session is hard too, but is left out because activities are filtered first.
  expect(qualityActivityEntries([...activities, hard]).map(({ id }) => id)).toEqual([2])
  expect(isRunEntry(hard)).toBe(true) // names no sport
  expect(isRunEntry(planEntryFromSchedule(plan(4, { details: { activityType: 'OTHER' } }), today))).toBe(
    false,
  )
  expect(isRunEntry(null)).toBe(false)
})

// The huge number makes a check such as "at most 2 days away" fail for an invalid date without a
// separate test. The order of valid dates doesn't matter.
it('an invalid date is further away than any valid one', () => {
  expect(daysBetweenDates('2026-03-01', '2026-02-27')).toBe(2)
  expect(daysBetweenDates('2026-03-01', '')).toBe(Number.MAX_SAFE_INTEGER)
})
