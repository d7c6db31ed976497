/*
 * Describes a morning by what is planned, done, hurt and offered, builds the day and its lead with
 * the real helpers, and compares all that the advice says as one string. Its parts keep a fixed
 * order: the text, rest, the offer, the status of the injury, and whether the session is ruled
 * out. Parts that don't apply drop out, so an empty string means that nothing is said about the
 * session.
 */
import { expect, test } from 'vitest'
import type { TrainSetDetails } from '@/lib/api/records'
import type { MemberStatus, OpenInjury } from '@/lib/api/status'
import type { AllowedTraining } from '@/training/body/injury'
import { easedDay } from '@/training/days/eased-day'
import { dayLeadOf } from '@/training/days/lead'
import { runnerCalendar } from '@/training/days/runner-calendar'
import { activity, plan, runner, today } from '@/training/test-records'
import { adviceFor } from './advice'

const km = (value: number) => ({ trainTask: { targetType: 'DISTANCE', targetValue: { value, unit: 'KM' } } })
const RUN = km(10)
/**
 * Same distance as `RUN`; the goal's id alone sets the race apart.
 */
const RACE = { ...km(10), raceGoalId: 'a' }
/**
 * Has a name because an offer that leaves the first session alone quotes the name of the one it
 * changes.
 */
const JOG = { name: '慢跑', ...km(5) }
const LIFT = { activityType: 'STRENGTH' }
const SWIM = { activityType: 'SWIM' }

interface Morning {
  session?: TrainSetDetails
  /** A second one, later that day */
  beside?: TrainSetDetails
  /**
   * Applies to both sessions: they get a team's id and move to the team's list.
   */
  isTeams?: boolean
  hasRun?: boolean
  injury?: Partial<OpenInjury>
  /** What the coach allows after what the runner told him */
  byCoach?: AllowedTraining
  /**
   * `afterSummary` words what the day would become; `restDay` offers a day off instead.
   */
  offered?: { afterSummary?: string; restDay?: boolean }
  /**
   * Changes the advice only if the next session is a team's run and not a race.
   */
  isHurtSomewhere?: boolean
}

function adviceOn(morning: Morning) {
  const { session, beside, isTeams, hasRun, injury, byCoach, offered } = morning
  // The ids follow the slots, 1 for `session` and 2 for `beside`, so two sessions on the same day
  // stay distinct. An empty slot adds nothing.
  const planned = [session, beside].flatMap((details, index) =>
    details ? plan(index + 1, { date: today, details, ...(isTeams && { teamId: 2 }) }) : [],
  )
  const source = {
    trainResults: hasRun ? [activity(1, { date: `${today}T06:30:00+08:00` }, { distance: 10 })] : [],
    soloTrainSets: isTeams ? [] : planned,
    teamTrainSets: isTeams ? planned : [],
  }
  // A case gives only the fields of the injury that matter to it, so the cast lets this partial
  // record pass as a full status.
  const body = { injuries: injury ? [{ id: 1, bodySite: '右膝', ...injury }] : [] } as unknown as MemberStatus
  const day = runnerCalendar(source, today, { id: runner, joined: '' }).day(today)
  // What the coach allows is used twice: here it can rule the session out, and below it comes with
  // the reason that the advice quotes.
  const lead = dayLeadOf(day, body, 0, byCoach)
  // The spread has to come first, so that the eased day replaces the raw `offered` of the case.
  // The trigger is the same for every case and names no plan, so wherever its line is absent from
  // the result, the advice has held it back.
  const { text, isRest, offer, caution } = adviceFor({
    ...morning,
    lead,
    offered: offered && easedDay(day, { date: today, ...offered }),
    trigger: { summaryLine: '刚比完赛，先轻松几天' },
    prohibition: byCoach && { allowed: byCoach, reason: '教练说先不跑' },
  })
  return [text, isRest && '休息', offer && '看日历', caution?.status, lead.ruledOutBy && '划掉']
    .filter(Boolean)
    .join(' · ')
}

// In the case of the dropped second run, the offer changes 慢跑 but not the session that leads. The
// text therefore names 慢跑, and as nothing is left of it, ends in 不练. The leading run stays as
// planned, so REDUCED is missing from the result although the injury is there. With 停练 the coach's
// reason is missing too, because a stopped runner isn't told twice.
test.each<[string, Morning, string]>([
  ['a run of a runner without a plan gets the reason to run less', { session: RUN }, '刚比完赛，先轻松几天'],
  ['a race stays as it is', { session: RACE }, ''],
  [
    'an easier session is offered',
    { session: RUN, offered: { afterSummary: '有氧跑 6 公里' } },
    '建议改成有氧跑 6 公里 · 看日历',
  ],
  [
    'only the day’s second run is dropped',
    {
      session: { name: '有氧跑', ...km(10) },
      beside: JOG,
      injury: { status: 'REDUCED' },
      offered: { afterSummary: '有氧跑 10 公里' },
    },
    '建议慢跑不练 · 看日历',
  ],
  [
    'a run beside a race gets shorter',
    { session: RACE, beside: JOG, offered: { afterSummary: '比赛 10 公里 · 慢跑 3 公里' } },
    '建议慢跑改成慢跑 3 公里 · 看日历',
  ],
  [
    'a run beside one by time gets shorter',
    {
      session: { name: '有氧跑', trainTask: { targetType: 'TIME', targetValue: { duration: 'PT40M' } } },
      beside: JOG,
      offered: { afterSummary: '有氧跑 40 分钟 · 慢跑 3 公里' },
    },
    '建议慢跑改成慢跑 3 公里 · 看日历',
  ],
  ['a day of rest is offered', { session: RUN, offered: { restDay: true } }, '建议休息 · 休息 · 看日历'],
  [
    'a team’s run can’t be made easier',
    { session: RUN, isTeams: true, offered: { restDay: true } },
    '刚比完赛，先轻松几天',
  ],
  [
    'a runner who says that they are hurt should skip the team’s run',
    { session: RUN, isTeams: true, isHurtSomewhere: true },
    '建议休息 · 休息',
  ],
  [
    'an injury is shown above the session that it rules out',
    { session: RUN, injury: { status: 'REDUCED', painScore: 6 } },
    'REDUCED · 划掉',
  ],
  ['the coach rules out a run', { session: RUN, byCoach: 'nothing' }, '教练说先不跑 · 休息 · 划掉'],
  ['the coach rules out a race', { session: RACE, byCoach: 'nothing' }, '教练说先不跑 · 休息 · 划掉'],
  ['the coach rules out all training', { session: SWIM, byCoach: 'nothing' }, '教练说先不跑 · 休息 · 划掉'],
  [
    'with a sore knee, the coach rules out lifting',
    { session: LIFT, byCoach: 'no-run' },
    '教练说先不跑 · 休息 · 划掉',
  ],
  ['with a sore knee, a swim stays', { session: SWIM, byCoach: 'no-run' }, ''],
  ['the coach is quoted on a day without a session', { byCoach: 'nothing' }, '教练说先不跑 · 休息'],
  ['what was done stays done', { hasRun: true, byCoach: 'nothing' }, ''],
  [
    'an injury with 停练 says enough by itself',
    { session: RUN, injury: { status: 'STOPPED' }, byCoach: 'nothing' },
    '划掉',
  ],
])('%s', (_, morning, expected) => expect(adviceOn(morning)).toBe(expected))
