/*
 * Checks which sessions `easedDay` strikes from a day and how the day's distance changes. Each
 * case gives the planned sessions and the coach's texts for before and after. `shown` builds the
 * calendar day from them, adds a proposal if there is one, and shortens the result to one text:
 * the struck positions, a bar, then the kilometres before and after.
 */
import { expect, test } from 'vitest'
import type { AdaptivePreviewDay } from '@/lib/api/generated-plans'
import type { TrainSet, TrainSetDetails } from '@/lib/api/records'
import { activity, plan, runner, today } from '../test-records'
import { easedDay } from './eased-day'
import { runnerCalendar, withProposals } from './runner-calendar'
import { proposedSession } from './sessions'

const run = (name: string, value: number, more: TrainSetDetails = {}): TrainSetDetails => ({
  name,
  trainTask: { targetType: 'DISTANCE', targetValue: { value, unit: 'KM' } },
  ...more,
})
const TEMPO = run('节奏跑', 15.1)
const JOG = run('慢跑', 6.5)
/**
 * Without a distance it adds nothing to the day's kilometres, so striking it alone leaves the
 * total as it was.
 */
const LIFT: TrainSetDetails = { name: '下肢力量', activityType: 'STRENGTH' }
/**
 * The goal id makes the summary item 比赛 21.1 公里 whatever the session is called, so the texts below
 * must use that wording.
 */
const RACE = run('城市半马', 21.1, { raceGoalId: 'a' })
/**
 * Counts towards the day's distance but can't be struck: 15.1 + 10 = 25.1 before, and 10 when the
 * runner's own run goes.
 */
const TEAM = run('跑团课', 10)

interface Case {
  own: readonly TrainSetDetails[]
  teams?: TrainSetDetails
  /**
   * Counts in both totals although the coach's texts needn't list it: 15.1 + 6.5 = 21.6 becomes 11
   * + 6.5 = 17.5.
   */
  proposed?: TrainSetDetails
  /** Kilometres that were run for the first session */
  done?: number
  /**
   * Without this text a session can't be confirmed by its wording. It then changes only on a rest
   * day or as the only candidate that isn't a race.
   */
  before?: string
  after?: string
  /**
   * Strikes the runner's own sessions that `after` lacks, with no further proof needed. 休息 counts
   * as 0 km, which is shown as an empty total.
   */
  restDay?: boolean
}

/** The sessions that are struck, and the day's distance */
function shown({ own, teams, proposed, done, before, after, restDay }: Case): string {
  // Ids count from 1, so the run made from `done` points to the first session by its id 1 and
  // takes that plan off the day.
  const sets = own.map((details, index): TrainSet => plan(index + 1, { date: today, details }))
  const source = {
    trainResults: done
      ? [activity(1, { date: `${today}T07:00:00+08:00`, correspondingTrainSetId: 1 }, { distance: done })]
      : [],
    soloTrainSets: sets,
    teamTrainSets: teams ? [plan(8, { date: today, details: teams, teamId: 2 })] : [],
  }
  const planned = runnerCalendar(source, today, { id: runner, joined: '' }).day(today)
  const waiting = proposed && { id: 9, generatedPlanId: 1, date: today, details: proposed }
  const day = waiting ? withProposals(planned, [proposedSession(waiting, today)]) : planned
  const preview: AdaptivePreviewDay = { date: today, beforeSummary: before, afterSummary: after, restDay }
  const { changed, before: was, after: becomes } = easedDay(day, preview)
  // `indexOf` compares by reference, so a session must still hold the very object from the case; a
  // copy would print 0. Struck sessions come longest first, which is why a jog listed before a
  // tempo run gives "2 1".
  return `${changed.map((session) => own.indexOf(session.plan.details!) + 1).join(' ')} | ${was.km}→${becomes.km}`
}

/**
 * Sessions are matched by their exact text, so names, amounts, spaces and separators must be what
 * the calendar itself would write for `TEMPO` and `JOG`.
 */
const BOTH = '节奏跑 15.1 公里 · 慢跑 6.5 公里'

// In the first case 慢跑 6.5 公里 is in both texts, so only the tempo run is struck, and 15.1 + 6.5 =
// 21.6 becomes 11 + 6.5 = 17.5. Nothing before the arrow beside a number after it means that the
// distance stays the same. Nothing after it means 0 km or a distance that isn't known, as for a
// run by time. With nothing on either side, no session could be named with certainty and the day
// is left alone.
test.each<[string, Case, string]>([
  [
    'a second run stays',
    { own: [TEMPO, JOG], before: BOTH, after: '有氧跑 11 公里 · 慢跑 6.5 公里' },
    '1 | 21.6→17.5',
  ],
  ['the longer run stays', { own: [TEMPO, JOG], before: BOTH, after: '节奏跑 15.1 公里' }, '2 | 21.6→15.1'],
  [
    'both runs change',
    { own: [JOG, TEMPO], before: BOTH, after: '有氧跑 11 公里 · 慢跑 5 公里' },
    '2 1 | 21.6→16',
  ],
  [
    'strength training beside a run stays',
    { own: [TEMPO, LIFT], before: '节奏跑 15.1 公里 · 下肢力量', after: '有氧跑 11 公里 · 下肢力量' },
    '1 | 15.1→11',
  ],
  [
    'only strength training is dropped, so the distance stays',
    { own: [TEMPO, LIFT], before: '节奏跑 15.1 公里 · 下肢力量', after: '节奏跑 15.1 公里' },
    '2 | →15.1',
  ],
  [
    'all sessions of a rest day are dropped',
    { own: [TEMPO, LIFT], after: '休息', restDay: true },
    '1 2 | 15.1→',
  ],
  [
    'a run before a race is dropped, not the race',
    { own: [RACE, JOG], before: '比赛 21.1 公里 · 慢跑 6.5 公里', after: '比赛 21.1 公里' },
    '2 | 27.6→21.1',
  ],
  [
    'a race that isn’t named stays, because the run beside it may be what changes',
    { own: [RACE, JOG], after: '比赛日，早上放松慢跑 3 公里' },
    '2 | 27.6→24.1',
  ],
  [
    'a team’s session stays, even if the runner’s own day becomes a rest day',
    { own: [TEMPO], teams: TEAM, after: '休息', restDay: true },
    '1 | 25.1→10',
  ],
  [
    'a session that waits for the runner’s yes stays',
    { own: [TEMPO], proposed: JOG, before: '节奏跑 15.1 公里', after: '有氧跑 11 公里' },
    '1 | 21.6→17.5',
  ],
  [
    'what was done isn’t struck',
    { own: [TEMPO, JOG], done: 15.1, before: '慢跑 6.5 公里', after: '慢跑 5 公里' },
    '2 | 6.5→5',
  ],
  [
    'lighter strength training doesn’t change the distance',
    { own: [TEMPO, LIFT], before: '节奏跑 15.1 公里 · 下肢力量', after: '节奏跑 15.1 公里 · 核心 20 分钟' },
    '2 | →15.1',
  ],
  ['a run by time has no distance', { own: [TEMPO], after: '轻松跑 40 分钟' }, '1 | 15.1→'],
  [
    'a day’s only session changes, whatever it is called',
    { own: [TEMPO], before: '强度课', after: '轻松跑 9 公里' },
    '1 | 15.1→9',
  ],
  [
    'one of two sessions is named as it is planned, so the other one changes',
    { own: [TEMPO, JOG], after: '慢跑 6.5 公里 · 骑车' },
    '1 | 21.6→',
  ],
  [
    'the sessions have other names, so it isn’t clear which one stays',
    { own: [TEMPO, JOG], before: '强度课 · 放松跑', after: '有氧跑 11 公里 · 放松跑 6.5 公里' },
    ' | →',
  ],
  [
    'a sentence doesn’t say what stays',
    { own: [TEMPO, JOG], before: BOTH, after: '强度课改成 9 公里轻松跑，其余不变' },
    ' | →',
  ],
  [
    'one of two equal runs is dropped, but not a certain one',
    { own: [JOG, JOG], before: '慢跑 6.5 公里 · 慢跑 6.5 公里', after: '慢跑 6.5 公里' },
    ' | →',
  ],
  [
    'one of two equal runs becomes shorter, but not a certain one',
    { own: [JOG, JOG, LIFT], before: '慢跑 6.5 公里 · 下肢力量', after: '慢跑 5 公里 · 慢跑 6.5 公里' },
    ' | →',
  ],
  [
    'a run becomes equal to the one beside it',
    { own: [TEMPO, run('有氧跑', 11)], after: '有氧跑 11 公里 · 有氧跑 11 公里' },
    '1 | 26.1→22',
  ],
  [
    'the change was accepted on another device',
    { own: [run('有氧跑', 11), JOG], before: BOTH, after: '有氧跑 11 公里 · 慢跑 6.5 公里' },
    ' | →',
  ],
  [
    'the run that stays was edited on another device',
    {
      own: [TEMPO, JOG],
      before: '节奏跑 15.1 公里 · 慢跑 8 公里',
      after: '有氧跑 11 公里 · 慢跑 8 公里',
    },
    '1 | 21.6→17.5',
  ],
  ['nothing is said about the change', { own: [TEMPO, JOG], before: BOTH }, ' | →'],
])('%s', (_, given, expected) => expect(shown(given)).toBe(expected))
