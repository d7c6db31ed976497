/*
 * Checks how a calendar day is put together from runs and plans: which session a run is taken for,
 * what is still to do, and which kilometres and summary follow. Most tests give a small schedule
 * to `dayOf`, which builds a calendar and reads one day of it, and then compare outcomes, keys or
 * totals. Links and the runner's own decisions come before any likeness between run and session.
 * The date matters throughout, since a past day is judged by other limits than today and turns
 * what wasn't done from `ahead` into `missed`.
 */
import { expect, test } from 'vitest'
import type { ScheduleData, TrainResult, TrainResultItem, TrainSet } from '@/lib/api/records'
import { buildTrainingEntries } from '../entries/entries'
import { activity, plan, runner, today } from '../test-records'
import { pairKey } from './claims'
import { remainingKmOf, runnerCalendar, withoutSettled, withProposals } from './runner-calendar'
import { daySummaryText } from './day-text'
import { proposedSession, type SessionOutcome } from './sessions'

/**
 * A day before `today`. A `plan` that is given no date falls on it too, which many tests rely on.
 */
const DAY = '2026-03-10'
const at = (clock: string) => ({ date: `${DAY}T${clock}:00+08:00` })
/**
 * Lists that a test leaves out are empty. The source is a new object on each call, so no calendar
 * is reused from an earlier one.
 */
const dayOf = (training: Partial<ScheduleData>, date = DAY) =>
  runnerCalendar({ trainResults: [], soloTrainSets: [], teamTrainSets: [], ...training }, today, {
    id: runner,
    joined: '',
  }).day(date)
const keysOf = (training: Partial<ScheduleData>) => dayOf(training).sessions.map(({ key }) => key)

// Both plans are linked to the run and therefore `done`. At 100 percent the plan is hidden behind
// its run; at 40 percent it is partly done and stays in the list beside it.
test('a session that was done is shown only as its run, unless part of the session is left', () => {
  const trainResults = [activity(1, { ...at('07:10'), correspondingTrainSetId: 5 }, { distance: 8 })]
  const withPlan = (completionPercentage: number) =>
    keysOf({ trainResults, soloTrainSets: [plan(5, { completionPercentage })] })
  expect(withPlan(100)).toEqual(['activity-1'])
  expect(withPlan(40)).toEqual(['activity-1', 'personal-plan-5'])

  // The team link is read from a field of its own, and hides the team's session in the same way.
  const forTeam = [activity(1, { ...at('07:10'), correspondingTeamTrainSetId: 6 })]
  expect(keysOf({ trainResults: forTeam, teamTrainSets: [plan(6, { teamId: 2 })] })).toEqual(['activity-1'])
})

// Neither run is linked. 8 of 8 km makes plan 5 `likely`, which settles it. 3 of 8 km is less than
// half, so plan 6 is merely begun, keeps its outcome and stays in the list.
test('lists leave out a session if a run clearly was that session, and keep one that was only begun', () => {
  const details = { trainTask: { targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } } }
  const training = {
    trainResults: [activity(1, at('07:10'), { distance: 8 }), activity(2, { date: today }, { distance: 3 })],
    soloTrainSets: [plan(5, { details }), plan(6, { details, date: today })],
    teamTrainSets: [],
  }
  const calendar = runnerCalendar(training, today, { id: runner, joined: '' })
  const entries = buildTrainingEntries(training.trainResults, training.soloTrainSets, today)
  expect(withoutSettled(entries, [calendar]).map(({ kind, id }) => [kind, id])).toEqual([
    ['activity', 2],
    ['plan', 6],
    ['activity', 1],
  ])
})

test('a team’s session that the runner declined is no longer planned', () => {
  const details = { trainTask: { targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } } }
  const totals = (declinedUsers: number[]) => {
    // `declinedUsers` is compared with the id that `dayOf` passes as the calendar's runner, so
    // only an entry with that id removes the 8 km.
    const day = dayOf({ teamTrainSets: [plan(6, { teamId: 2, date: today, declinedUsers, details })] }, today)
    return [day.plannedKm, daySummaryText(day)]
  }
  expect(totals([])).toEqual([8, expect.stringContaining('8')])
  expect(totals([runner])).toEqual([0, '未安排'])
})

test('a skipped session adds no kilometres, and a proposed one is marked', () => {
  const details = {
    name: '有氧跑',
    trainTask: { targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } },
  }
  const skipped = dayOf(
    { soloTrainSets: [plan(5, { date: today, details: { ...details, planSkipped: true } })] },
    today,
  )
  expect([skipped.plannedKm, daySummaryText(skipped)]).toEqual([0, '不练 · 有氧跑'])
  const proposal = { id: 3, generatedPlanId: 9, date: `${today}T00:00:00`, details }
  // The skipped plan adds 0 km and the proposal 8. The summary then names the proposal rather than
  // the skipped session.
  const both = withProposals(skipped, [proposedSession(proposal, today)])
  expect([both.plannedKm, daySummaryText(both)]).toEqual([8, '待确认 · 有氧跑 · 8 公里'])

  // A proposed session that was run without being accepted counts as run.
  const trainResults = [activity(1, { date: `${today}T07:10:00+08:00` }, { distance: 7.6 })]
  // The run of 7.6 km belongs to no plan, so it is free to be matched with the proposal of 8 km,
  // which then is `likely` and adds nothing.
  const run = withProposals(dayOf({ trainResults }, today), [proposedSession(proposal, today)])
  expect([run.plannedKm, daySummaryText(run)]).toEqual([0, expect.not.stringContaining('待确认')])

  // The remaining kilometres contain neither proposals nor missed sessions.
  const missed = dayOf({ soloTrainSets: [plan(6, { details })] })
  const open = dayOf({ soloTrainSets: [plan(7, { date: today, details })] }, today)
  // Only `open` adds its 8 km to the sum: `missed` is neither today nor in the future, and in
  // `both` the plan was skipped and the rest is a proposal.
  expect([missed.plannedKm, remainingKmOf([missed, both, open])]).toEqual([8, 8])
})

/**
 * One block of equal repetitions, each given by its distance in metres.
 */
const steps = (times: number, metres: number) => ({
  repeatance: times,
  children: [{ targetType: 'DISTANCE', targetValue: { value: metres, unit: 'M' } }],
})
/**
 * Each segment is a work bout of its own, so `laps(1, 7000)` stands for a steady run and `laps(7,
 * 980)` for seven repetitions.
 */
const laps = (times: number, metres: number) => {
  const segments = Array.from({ length: times }, (_, place) => ({
    segmentId: `${place}`,
    role: 'WORK',
    distanceM: metres,
    durationS: 100,
  }))
  const workBouts = segments.map(({ segmentId }) => [segmentId])
  return { revision: 'a', segments, structure: { type: 'INTERVAL', workBouts } }
}
const hills = { name: '上坡', trainTask: steps(7, 1000) }
const easy = { name: '有氧跑', trainTask: steps(1, 7000) }
const short = { name: '有氧跑', trainTask: steps(1, 3000) }
/**
 * 8 km and six strides of 100 m make 8.6 km, the length of the run in the row that uses it.
 */
const strides = { name: '有氧跑', trainTask: { children: [...steps(1, 8000).children, steps(6, 100)] } }
const race = { ...easy, raceGoalId: 'a', trainTask: steps(1, 10_000) }
/**
 * Takes over the `raceGoalId` of `race`; a test that needs a second race has to give it another
 * one.
 */
const marathon = { ...race, trainTask: steps(1, 42_195) }
/**
 * Links a run to plan 5, the id under which the table below creates its session.
 */
const OWN = { correspondingTrainSetId: 5 }
/**
 * Fields that are present but null must count as no link, just like fields that are absent.
 */
const NO_LINK = { correspondingTrainSetId: null, correspondingTeamTrainSetId: null }

// The limits that the rows pin down: 4 of 7 km (57 percent) is enough today, but not on a past
// day. A run at 07:10 is 140 minutes ahead of a session at 09:30, which rules it out today; on a
// past day that rules it out only for the race. 28 km is 66 percent of a marathon and counts, 20
// km is 47 percent and doesn't. 8 of 10 km before a race might be the warm-up, so the race stays
// open.
test.each<[string, string, Partial<TrainSet>, Partial<TrainResult>, number, SessionOutcome]>([
  ['a run of about the same length was the session', today, { details: easy }, {}, 6.8, 'likely'],
  ['a short jog isn’t the session', today, { details: easy }, {}, 3, 'ahead'],
  ['more than half of the session is enough today', today, { details: easy }, {}, 4, 'likely'],
  [
    'on a past day, a run of little more than half the session isn’t the session',
    DAY,
    { details: easy },
    {},
    4,
    'missed',
  ],
  [
    'a run that is 800 metres longer than a short session is still the session',
    DAY,
    { details: short },
    {},
    3.8,
    'likely',
  ],
  [
    'a steady run is no interval session',
    today,
    { details: hills },
    { segmentation: laps(1, 7000) },
    7,
    'ahead',
  ],
  [
    'a run with the same repetitions is the interval session',
    today,
    { details: hills },
    { segmentation: laps(7, 980) },
    9,
    'likely',
  ],
  [
    'a run without laps, such as one that was entered by hand, counts by its distance',
    today,
    { details: hills },
    {},
    7,
    'likely',
  ],
  ['a ride is no run', today, { details: easy }, { activityType: 'RIDE' }, 7, 'ahead'],
  [
    'a session for the afternoon may be run in the morning',
    today,
    { details: { ...easy, slot: 'PM' } },
    {},
    7,
    'likely',
  ],
  [
    'today, a run that starts more than two hours before the session isn’t the session',
    today,
    { details: { ...easy, scheduledTime: '09:30' } },
    {},
    7,
    'ahead',
  ],
  [
    'on a past day, an easy run counts even if it started long before the planned time',
    DAY,
    { details: { ...easy, scheduledTime: '09:30' } },
    {},
    7,
    'likely',
  ],
  [
    'an easy run with strides counts even if the watch didn’t mark them',
    today,
    { details: strides },
    { segmentation: laps(1, 8600) },
    8.6,
    'likely',
  ],
  [
    'a race counts as run, whatever its laps look like',
    today,
    { details: race },
    { segmentation: laps(3, 3000) },
    10.1,
    'likely',
  ],
  [
    'a race that was broken off after more than half counts as run',
    today,
    { details: marathon },
    {},
    28,
    'likely',
  ],
  ['less than half of a race doesn’t count', DAY, { details: marathon }, {}, 20, 'missed'],
  [
    'a run of two thirds of the race isn’t the race if it started long before, even on a past day',
    DAY,
    { details: { ...marathon, scheduledTime: '09:30' } },
    {},
    28,
    'missed',
  ],
  ['a run that may have been the warm-up isn’t the race', today, { details: race }, {}, 8, 'ahead'],
  [
    'a run that the runner marked as unplanned isn’t the session',
    today,
    { details: easy },
    { markedUnplanned: true },
    7,
    'ahead',
  ],
  ['a run whose links are null can still be the session', today, { details: easy }, NO_LINK, 7, 'likely'],
  ['a linked run is the session, however different they are', today, { details: hills }, OWN, 2, 'done'],
  [
    'today, a session that was cut short still has to be finished',
    today,
    { details: easy, completionPercentage: 40 },
    OWN,
    3,
    'ahead',
  ],
  [
    'a linked run of nearly the whole session is enough',
    today,
    { details: easy, completionPercentage: 94 },
    OWN,
    6.6,
    'done',
  ],
  [
    'a session that the runner skipped stays skipped even after a run of the same length',
    today,
    { details: { ...easy, planSkipped: true } },
    {},
    7,
    'skipped',
  ],
  ['on a past day, a session without a similar run was missed', DAY, { details: easy }, {}, 3, 'missed'],
])('%s', (_, date, planned, record, distance, outcome) => {
  const run = activity(1, { date: `${date}T07:10:00+08:00`, ...record }, { distance })
  const day = dayOf({ trainResults: [run], soloTrainSets: [plan(5, { date, ...planned })] }, date)
  // Read from `plans`, since `sessions` leaves out a plan that a linked run of the day carried out
  // in full.
  expect(day.plans.map((one) => one.outcome)).toEqual([outcome])
  // Only unfinished sessions add kilometres.
  expect(day.plannedKm > 0).toBe(outcome === 'ahead' || outcome === 'missed')
})

test('a run counts for only one session; if it is linked, that session may be on another day', () => {
  const at7 = (id: number, distance: number, record = {}) =>
    activity(id, { date: `${today}T07:10:00+08:00`, ...record }, { distance })
  // Two equal sessions today; plan 7 below is on `DAY`, where the last check looks for it.
  const twice = [5, 6].map((id) => plan(id, { date: today, details: easy }))
  const outcomes = (trainResults: TrainResultItem[], date = today) =>
    dayOf({ trainResults, soloTrainSets: [...twice, plan(7, { details: easy })] }, date).plans.map(
      ({ outcome, ran }) => [outcome, ran?.entry.id],
    )
  expect(outcomes([at7(1, 7)])).toEqual([
    ['likely', 1],
    ['ahead', undefined],
  ])
  // Each run is used up by one session, so the second session gets the second run, though both
  // runs would fit either.
  expect(outcomes([at7(1, 7), at7(2, 6.8)])).toEqual([
    ['likely', 1],
    ['likely', 2],
  ])
  // The run took place today, but links are collected over all days, so the session on the earlier
  // day is `done` and names that run.
  expect(outcomes([at7(1, 7, { correspondingTrainSetId: 7 })], DAY)).toEqual([['done', 1]])
})

test('after a race, only a race over another distance is still to do that day', () => {
  const other = { ...race, raceGoalId: 'b' }
  // In order: the race that was run, a race of 5 km, a second entry for the 10 km race, and an
  // easy run. The linked run of 10.1 km settles the first. The third is as long as the first and
  // so counts as the same race, though its `raceGoalId` differs; only the 5 km are left.
  const planned = [race, { ...other, trainTask: steps(1, 5000) }, other, easy]
  const soloTrainSets = planned.map((details, place) => plan(5 + place, { date: today, details }))
  const run = activity(1, { date: `${today}T07:10:00+08:00`, correspondingTrainSetId: 5 }, { distance: 10.1 })
  const { plans, plannedKm } = dayOf({ trainResults: [run], soloTrainSets }, today)
  const outcomes = new Map(plans.map(({ plan: { id }, outcome }) => [id, outcome]))
  expect([5, 6, 7, 8].map((id) => outcomes.get(id))).toEqual(['done', 'ahead', 'rested', 'rested'])
  expect(plannedKm).toBe(5)
})

// By length alone the long run would win, since it is planned with exactly the 28 km that were
// run. The race takes the run all the same, and because a race was run that day, the long run is
// `rested`.
test('if a race was broken off, the run counts for the race, not for the long run planned for the same day', () => {
  const long = { ...easy, slot: 'AM', trainTask: steps(1, 28_000) }
  const planned = [long, { ...marathon, scheduledTime: '07:30' }]
  const soloTrainSets = planned.map((details, place) => plan(5 + place, { date: today, details }))
  const run = activity(1, { date: `${today}T07:31:00+08:00` }, { distance: 28 })
  const { plans } = dayOf({ trainResults: [run], soloTrainSets }, today)
  expect(plans.map(({ isRace, outcome }) => [isRace, outcome])).toEqual([
    [true, 'likely'],
    [false, 'rested'],
  ])
})

// 15 km is about 36 percent of a marathon, which matches the completion stored below. The run
// without a link needs more than half of the distance to be recognised, hence 28 km.
test.each<[string, Partial<TrainResult>, number, SessionOutcome]>([
  ['linked', OWN, 15, 'done'],
  ['not linked', {}, 28, 'likely'],
])(
  'a race that was broken off is over even if plan and profile both list it, with its run %s',
  (_, link, km, is) => {
    const soloTrainSets = [
      plan(5, { date: today, details: marathon, completionPercentage: 36 }),
      plan(6, { date: today, details: { ...marathon, raceGoalId: 'b' } }),
    ]
    const run = activity(1, { date: `${today}T07:10:00+08:00`, ...link }, { distance: km })
    const { plans, plannedKm } = dayOf({ trainResults: [run], soloTrainSets }, today)
    // The set leaves open which of the two entries gets the run; what matters is that the other
    // one is `rested` and no kilometres remain.
    expect([new Set(plans.map(({ outcome }) => outcome)), plannedKm]).toEqual([new Set([is, 'rested']), 0])
  },
)

// 21.3 km is also just over half of 42.195 (50.5 percent), enough to pass for a marathon that was
// broken off. The race whose length fits better has to win.
test('a runner who switched from the marathon to the half marathon has run the half marathon, not part of the marathon', () => {
  const half = { ...marathon, raceGoalId: 'b', trainTask: steps(1, 21_100) }
  const soloTrainSets = [plan(5, { date: today, details: marathon }), plan(6, { date: today, details: half })]
  const trainResults = [activity(1, { date: `${today}T07:10:00+08:00` }, { distance: 21.3 })]
  const { plans } = dayOf({ trainResults, soloTrainSets }, today)
  expect(plans.find(({ outcome }) => outcome === 'likely')?.plan.id).toBe(6)
})

test('of two equal sessions, a run counts for the one in the same half of the day, but never for one from which it was unlinked', () => {
  const soloTrainSets = ['AM', 'PM'].map((slot, place) =>
    plan(5 + place, { date: today, details: { ...easy, slot } }),
  )
  // The run starts at 19:10, so it belongs to the second session, although the first one is just
  // as long and comes earlier in the list.
  const trainResults = [activity(1, { date: `${today}T19:10:00+08:00` }, { distance: 7 })]
  const outcomes = (unlinked = new Set<string>()) =>
    runnerCalendar({ trainResults, soloTrainSets, teamTrainSets: [] }, today, {
      id: runner,
      joined: '',
      unlinked,
    })
      .day(today)
      .plans.map(({ outcome }) => outcome)
  expect(outcomes()).toEqual(['ahead', 'likely'])
  // Both pairs are excluded, so the run can't fall back on the other session and both are still to
  // do.
  expect(outcomes(new Set([pairKey(1, 5), pairKey(1, 6)]))).toEqual(['ahead', 'ahead'])
})

test('a day without a session is a rest day if a plan covers it', () => {
  // The session on 18 March covers its week from Monday the 16th, but only up to the race on the
  // 21st, not to Sunday the 22nd. The 20th is therefore a rest day and the 22nd isn't. No session
  // covers the week of the 25th.
  const inPlan = { planWeek: 3, planRaceDate: '2026-03-21' }
  const soloTrainSets = ['2026-03-10', '2026-03-18'].map((date, place) =>
    plan(place + 1, { date, details: { ...easy, ...inPlan } }),
  )
  const textOn = (date: string) => daySummaryText(dayOf({ soloTrainSets }, date))
  expect([today, '2026-03-20', '2026-03-22', '2026-03-25'].map(textOn)).toEqual([
    '休息',
    '休息',
    '未安排',
    '未安排',
  ])
  // This week has no session, but the plan has one next week.
  expect(daySummaryText(dayOf({ soloTrainSets: soloTrainSets.slice(1) }, today))).toBe('休息')
})

// In the second row the linked session itself isn't in the schedule; the link alone shows that the
// run was done for a plan. In the third, the plan belongs to another day and has no effect on this
// one.
test.each([
  ['a day with a planned session isn’t free', { soloTrainSets: [plan(1)] }, false],
  [
    'a day on which a planned session was run isn’t free',
    { trainResults: [activity(2, { ...at('07:00'), correspondingTrainSetId: 1 })] },
    false,
  ],
  [
    'a day with nothing but an unplanned run is free',
    { trainResults: [activity(2, at('07:00'))], soloTrainSets: [plan(1, { date: today })] },
    true,
  ],
])('%s', (_, training, isFree) => {
  expect(dayOf(training).isFree).toBe(isFree)
})

// In the last two rows the name is the only clue. If it mentions both morning and evening, the
// session isn't for the afternoon.
test.each([
  [{ slot: 'PM' }, true],
  [{ slot: 'am' }, false],
  [{ scheduledTime: '18:30' }, true],
  [{ name: '周二 晚上轻松跑' }, true],
  [{ name: '早上拉伸 晚上跑' }, false],
])('a session with %o is for the afternoon: %s', (details, isAfternoon) => {
  expect(dayOf({ soloTrainSets: [plan(5, { details })] }).sessions[0]!.isAfternoon).toBe(isAfternoon)
})

test('the longest run represents its day, and a warm-up beside it is minor', () => {
  // The runs start at 6:00, 7:00 and 8:00 and take 100 minutes each, so the 20 km come to 5:00 per
  // kilometre.
  const runs = [2.5, 20, 8].map((distance, place) =>
    activity(place + 1, at(`0${place + 6}:00`), { distance, exerciseTime: 'PT1H40M' }),
  )
  const day = dayOf({ trainResults: runs })
  // 2.5 km is below both limits, 3 km and 0.4 * 20 = 8 km. The run of 8 km is below neither.
  expect(day.sessions.map((session) => session.kind === 'done' && session.isMinor)).toEqual([
    true,
    false,
    false,
  ])
  // Start and pace are those of the longest run, while the count at the end includes the minor
  // one.
  expect(daySummaryText(day)).toMatch(/^7:00 · 5'00" \/公里 · .*3 趟$/)
})

test('a run and a session that aren’t linked are offered as a pair, unless there are several of both', () => {
  const runs = (...ids: number[]) => ids.map((id) => activity(id, at('07:00'), { distance: 8 }))
  const claims = (trainResults = runs(1), soloTrainSets = [plan(5)]) =>
    dayOf({ trainResults, soloTrainSets }).claims.map(({ run, plan: { key } }) => `${run.key} ${key}`)
  expect(claims()).toEqual(['activity-1 personal-plan-5'])
  // Jogs of 3 and 4 km. On a past day neither is long enough to be taken for the 7 km session, so
  // both are offered.
  const jogs = [1, 2].map((id) => activity(id, at('06:40'), { distance: 2 + id }))
  expect(claims(jogs, [plan(5, { details: easy })])).toHaveLength(2)
  // The run of 8 km is close to the planned 7 km and leaves the two jogs without an offer.
  expect(claims([...jogs, ...runs(3)], [plan(5, { details: easy })])).toEqual(['activity-3 personal-plan-5'])
  // With two runs and two sessions nothing tells which belong together, so no pair is offered.
  expect(claims(runs(1, 2), [plan(5), plan(6)])).toEqual([])
  expect(claims([activity(1, { ...at('07:00'), markedUnplanned: true })])).toEqual([])
  expect(claims(runs(1), [plan(5, { details: { activityType: 'STRENGTH' } })])).toEqual([])
})
