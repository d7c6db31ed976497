/*
 * Checks which session leads the day and which notes stand beside it. A table row describes a
 * morning by its plans, runs, injuries and clock; `leadFactsOf` sends it through `runnerCalendar`
 * and `dayLeadOf` and reduces the answer to four values. The rows therefore depend on how the
 * calendar matches runs with plans, not only on the choice of the lead. The last two tests first
 * adjust a day with `withAllowance` or `withProposals`. Expected values name plans and runs by the
 * ids that the fixtures give them.
 */
import { expect, test } from 'vitest'
import type { TrainResultItem, TrainSet, TrainSetDetails } from '@/lib/api/records'
import type { MemberStatus, OpenInjury } from '@/lib/api/status'
import { activity, plan, runner, today } from '../test-records'
import { runnerCalendar, withAllowance, withProposals } from './runner-calendar'
import { dayLeadOf } from './lead'
import { proposedSession, unfinishedSessions } from './sessions'

const km = (value: number) => ({ trainTask: { targetType: 'DISTANCE', targetValue: { value, unit: 'KM' } } })
const own = (id: number, details: TrainSetDetails, more: Partial<TrainSet> = {}) =>
  plan(id, { date: today, details, ...more })
/**
 * The `teamId` is what makes `leadFactsOf` file the plan under the team sessions instead of the
 * runner's own.
 */
const ofTeam = (id: number, scheduledTime: string, location: string) =>
  own(id, { ...km(10), scheduledTime, location }, { teamId: 2 })
const run = (id: number, clock: string, distance: number, record = {}) =>
  activity(id, { date: `${today}T${clock}:00+08:00`, ...record }, { distance })

/**
 * An injury starts with the status NORMAL, so a row that sets only `trend` or `painScore` shows
 * what that one field changes. Ids follow the order of the arguments.
 */
const body = (...injuries: Partial<OpenInjury>[]): MemberStatus => ({
  name: '',
  injuries: injuries.map((injury, index) => ({
    id: index + 1,
    bodySite: '右膝',
    status: 'NORMAL',
    ...injury,
  })),
  checkin: { overall: 'OK', at: `${today}T05:00:00+08:00` },
  recentRuns: [],
  weekRuns: 0,
  weekKm: 0,
})
const WELL = body()

const long = own(1, km(28))
const easy = own(2, km(7))
const race = own(3, { ...km(21.1), raceGoalId: 'a', scheduledTime: '07:30' })
const dawn = ofTeam(4, '07:00', '四桥南口')
const dusk = ofTeam(5, '19:30', '镜湖码头')
const strength = own(6, { activityType: 'STRENGTH' })
const core = own(7, { activityType: 'OTHER', conditioningKind: 'CORE' })

interface Morning {
  plans?: TrainSet[]
  runs?: TrainResultItem[]
  status?: MemberStatus
  clock?: string
}
/**
 * A row without `status` passes undefined on, and `dayLeadOf` then works with an empty list of
 * injuries.
 */
const UNKNOWN = undefined

function leadFactsOf({ plans = [], runs = [], status = UNKNOWN, clock = '05:30' }: Morning) {
  const isTeams = ({ teamId }: TrainSet) => teamId !== undefined
  // A new object for each row, because `runnerCalendar` keeps its calendars by the identity of the
  // source.
  const source = {
    trainResults: runs,
    soloTrainSets: plans.filter((one) => !isTeams(one)),
    teamTrainSets: plans.filter(isTeams),
  }
  const day = runnerCalendar(source, today, { id: runner, joined: '' }).day(today)
  // Minutes since midnight: 16:00 gives 960. The team session at 07:00 (420) can be joined until
  // 480, so by then it ranks behind the one at 19:30.
  const [hours = 0, minutes = 0] = clock.split(':').map(Number)
  const { stopped, session, done, caution, beside } = dayLeadOf(day, status, hours * 60 + minutes)
  // A planned session appears as its bare id, a finished day as `run` with the activity's id. The
  // third value is the injury's status, so NORMAL there still means that a caution is shown.
  return [
    stopped ? '停练' : '',
    session ? session.plan.id : done ? `run ${done.entry.id}` : null,
    caution?.status ?? null,
    beside.join('，'),
  ]
}

// With training stopped and nothing done, the lead is still the planned session that comes first,
// but the other sessions aren't counted. More than half finishes a session today: 17 of 28 km
// does, while 2.8 of 7 km leaves 4.2. One finished activity is mentioned only beside a session
// that is still to do; without one it is itself the lead, so the note starts at two.
test.each<[string, Morning, unknown[]]>([
  ['a day without training has no lead', { status: WELL }, ['', null, null, '']],
  [
    'a runner who must rest isn’t sent running',
    { plans: [long], status: body({ status: 'STOPPED' }) },
    ['停练', 1, null, ''],
  ],
  [
    'a runner who must rest isn’t sent to a race either',
    { plans: [long, race], status: body({ status: 'STOPPED' }) },
    ['停练', 3, null, ''],
  ],
  ['as long as injuries aren’t known, the session stays as planned', { plans: [long] }, ['', 1, null, '']],
  ['a race comes before a long run', { plans: [long, race], status: WELL }, ['', 3, null, '另有 1 节']],
  [
    'after a race nothing is left to do that day',
    {
      plans: [long, race],
      runs: [run(1, '06:50', 3.2), run(2, '07:31', 21.4)],
      status: WELL,
      clock: '10:00',
    },
    ['', 'run 2', null, '今日已练 2 次'],
  ],
  [
    'the runner’s own session comes first, and the team’s next meeting is named beside it',
    { plans: [dusk, dawn, easy], status: WELL },
    ['', 2, null, '另有 2 节 · 跑团 07:00 四桥南口'],
  ],
  [
    'a team’s session without a time or place is named beside the runner’s own',
    {
      plans: [own(8, { ...km(8), name: '5 × 1000 米' }, { teamId: 2 }), easy],
      status: WELL,
    },
    ['', 2, null, '另有 1 节 · 跑团 5 × 1000 米'],
  ],
  [
    'in the afternoon, the team’s evening session comes before its morning session',
    { plans: [dawn, dusk], status: WELL, clock: '16:00' },
    ['', 5, null, '另有 1 节'],
  ],
  [
    'an injury with which the runner should train less is a caution',
    { plans: [long], status: body({ status: 'REDUCED' }) },
    ['', 1, 'REDUCED', ''],
  ],
  [
    'a pain that gets worse is a caution',
    { plans: [long], status: body({ trend: 'WORSE' }) },
    ['', 1, 'NORMAL', ''],
  ],
  [
    'a pain too strong for running is a caution',
    { plans: [race], status: body({ painScore: 6 }) },
    ['', 3, 'NORMAL', ''],
  ],
  [
    'a pain that stays the same is no caution',
    { plans: [long], status: body({ trend: 'SAME' }) },
    ['', 1, null, ''],
  ],
  [
    'a linked run of more than half the session finishes the day',
    {
      plans: [{ ...easy, completionPercentage: 54 }],
      runs: [run(1, '06:30', 3.8, { correspondingTrainSetId: 2 })],
      status: WELL,
    },
    ['', 'run 1', null, ''],
  ],
  [
    'a run of more than half the session finishes the day even if nobody has linked it',
    { plans: [long], runs: [run(1, '06:30', 17)], status: body({ status: 'REDUCED' }) },
    ['', 'run 1', null, ''],
  ],
  [
    'after less than half the session, the rest is still to run',
    {
      plans: [{ ...easy, completionPercentage: 40 }],
      runs: [run(1, '06:30', 2.8, { correspondingTrainSetId: 2 })],
      status: WELL,
    },
    ['', 2, null, '今日已练 1 次，还剩 4.2 公里'],
  ],
  [
    'a run and strength training finish the day even if nobody has linked them to their sessions',
    {
      plans: [easy, strength],
      runs: [run(1, '06:30', 7), run(2, '18:00', 0, { activityType: 'STRENGTH' })],
      status: WELL,
    },
    ['', 'run 1', null, '今日已练 2 次'],
  ],
  [
    'a jog in the morning isn’t the team’s evening session',
    { plans: [dusk], runs: [run(1, '06:30', 10)], status: WELL, clock: '09:00' },
    ['', 5, null, '今日已练 1 次'],
  ],
])('%s', (_, morning, expected) => expect(leadFactsOf(morning)).toEqual(expected))

// `withAllowance` marks the run and the strength session as `rested`, which leaves core training
// as the only unfinished one. The lead is still chosen from rested sessions too, and equal ranks
// keep their order, so the run leads. Only core training counts as another session.
test('with too much pain for running, core training is still to do, but the run comes first and is marked as ruled out', () => {
  const source = { trainResults: [], soloTrainSets: [easy, strength, core], teamTrainSets: [] }
  const day = withAllowance(runnerCalendar(source, today, { id: runner, joined: '' }).day(today), 'no-run')
  expect(unfinishedSessions(day.sessions).map(({ plan: { id } }) => id)).toEqual([core.id])
  const { session, ruledOutBy, beside } = dayLeadOf(day, body({ painScore: 6 }), 0)
  expect([session?.plan.id, ruledOutBy, beside]).toEqual([easy.id, 'injury', ['另有 1 节']])
})

test('a proposed session comes first only on a day with nothing else', () => {
  const day = runnerCalendar({ trainResults: [], soloTrainSets: [easy], teamTrainSets: [] }, today, {
    id: runner,
    joined: '',
  })
  const proposal = proposedSession({ id: 9, generatedPlanId: 1, date: today, details: km(8) }, today)
  // `withProposals` doesn't compare dates, so the same proposal can be added to both days. Beside
  // the runner's own session it ranks last; on the empty day it leads.
  const leading = (date: string) => dayLeadOf(withProposals(day.day(date), [proposal]), WELL, 0).session?.key
  expect([today, '2026-03-12'].map(leading)).toEqual(['personal-plan-2', 'proposal-9'])
  // Without a second argument nothing is allowed, so the 7 km planned and the 8 km proposed both
  // drop out.
  expect(withAllowance(withProposals(day.day(today), [proposal])).plannedKm).toBe(0)
})
