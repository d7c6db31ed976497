/*
 * Builds sample activities and plans through the same conversions that the list uses, then checks
 * the pairing rules on them: which drops are refused and with what text, in what order partners
 * are offered, and what the notice counts. The rules work on plain entries, so nothing is mounted
 * and no service is started.
 */
import { expect, test } from 'vitest'
import type { TrainResult, TrainSet } from '@/lib/api/records'
import { activityEntryFromRecord } from '@/training/entries/activity-entries'
import { planEntryFromSchedule, planEntryFromTeamPlan } from '@/training/entries/plan-entries'
import { activity, plan, runner, today } from '@/training/test-records'
import { dropRejection, linkCandidates, pairCandidates, pairFilterNotice } from './pairing'

const run = (id: number, record: Partial<TrainResult> = {}) => activityEntryFromRecord(activity(id, record))
const own = (id: number, date: string, activityType = 'RUN', more: Partial<TrainSet> = {}) =>
  planEntryFromSchedule(plan(id, { date, details: { activityType }, ...more }), today)
/**
 * `engagedUsers` decides whether the team plan is meant for the runner; an empty list makes it one
 * that can't be matched on any day.
 */
const ofTeam = (id: number, date: string, engagedUsers = [runner]) =>
  planEntryFromTeamPlan(
    plan(id, { teamId: 3, date, engagedUsers, details: { activityType: 'RUN' } }),
    today,
    runner,
  )

const done = run(1) // on March 10th

// The last two columns are the text when the plan is dragged and when the activity is. A row
// without the last one expects the same text both ways. The row with two obstacles shows that an
// existing plan is reported before a different sport.
test.each([
  ['a personal plan on another day', own(2, '2026-02-17'), done, '', ''],
  ['a team plan two days later', ofTeam(2, '2026-03-12'), done, '', ''],
  ['a team plan three days later', ofTeam(2, '2026-03-13'), done, '团队计划须在训练日期前后两天内'],
  ['a team plan that isn’t for the runner', ofTeam(2, '2026-03-10', []), done, '只能配对排给自己的团队计划'],
  [
    'another sport, and an activity that already has a plan',
    own(2, '2026-03-10', 'RIDE'),
    run(1, { correspondingTrainSetId: 5 }),
    '这次训练已经配过计划了',
  ],
  [
    'another sport',
    own(2, '2026-03-10', 'RIDE'),
    done,
    '项目对不上：拖来的是骑行，这次训练是跑步',
    '项目对不上：这节课是骑行，拖来的是跑步',
  ],
])(
  'whether a plan can be dropped on an activity, and the other way round: %s',
  (_, session, entry, reason, reversed = reason) => {
    expect([dropRejection(session, entry), dropRejection(entry, session)]).toEqual([reason, reversed])
  },
)

test('two activities, or two plans, are never linked', () => {
  expect([dropRejection(done, run(2)), dropRejection(own(1, today), own(2, today))]).toEqual([null, null])
})

test('the nearest plans are offered first, and a notice counts plans of another sport and team plans on distant days', () => {
  const entries = [
    done,
    own(2, '2026-02-17'),
    own(3, '2026-03-09'),
    own(4, '2026-03-11'),
    ofTeam(5, '2026-03-12'),
    own(6, '2026-03-10', 'RIDE'),
    ofTeam(7, '2026-03-13'),
    ofTeam(8, '2026-03-10', []),
  ]
  const offered = pairCandidates(entries, done).map((candidate) => [candidate.plan.id, candidate.daysApart])
  // Plans 4 and 3 are both one day away, so the later one leads. A personal plan has no limit of
  // days, so plan 2 is still offered at 21 days.
  expect(offered).toEqual([
    [4, 1],
    [3, 1],
    [5, 2],
    [2, 21],
  ])
  // Plan 6 is the ride and plan 7 the team plan three days away. Plan 8 isn't for the runner, so
  // it is in neither count.
  expect(pairFilterNotice(entries, done)).toBe(
    '另有 1 节不是跑步、1 节团队计划不在前后两天内，配不上这次训练',
  )
  // The first four entries are the activity and plans 2 to 4, which are all candidates, so there
  // is nothing to report.
  expect(pairFilterNotice(entries.slice(0, 4), done)).toBe('')
})

test('a plan can be linked with activities of the same sport that have no plan yet; those of the same day come first', () => {
  const entries = [
    run(1, { date: '2026-03-12T06:30:00+08:00' }),
    run(2, { date: '2026-03-11T06:30:00+08:00' }),
    run(3),
    run(4, { date: '2026-03-10T18:00:00+08:00' }),
    run(5, { correspondingTrainSetId: 9 }),
    run(6, { activityType: 'RIDE' }),
  ]
  // Activities 4 and 3 share the plan's day, the evening one first; 1 and 2 follow, newest first.
  // 5 has a plan already and 6 is a ride.
  expect(linkCandidates(entries, own(7, '2026-03-10')).map(({ id }) => id)).toEqual([4, 3, 1, 2])
})
