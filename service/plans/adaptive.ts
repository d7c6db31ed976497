import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, mondayOf, monthDayLabel, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { daySummary } from '../../src/training/days/eased-day.ts'
import type { PlannedSession } from '../../src/training/days/sessions.ts'
import { allowsRuns, isRuledOutBy } from '../../src/training/body/injury.ts'
import { completedShareOf, ENOUGH_DONE_SHARE } from '../../src/training/entries/likeness.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { isOnWatch } from '../devices/coros-sessions.ts'
import { answers, isReasonAnswered, keepsPlanDespite } from '../figures/plan-answers.ts'
import {
  adjustedSession,
  easyDaysAround,
  isAfterRace,
  races,
  racesOf,
  type Race,
} from '../figures/adjusting.ts'
import {
  bodySignals,
  isForbidding,
  lastPredictableDay,
  limitsOn,
  REST_DAYS,
  type Signal,
} from '../figures/limits.ts'
import { calendarAt } from '../figures/glance-calendar.ts'
import { glanceAt, runsOfDays, type Glance } from '../figures/glance.ts'
import { unfinishedOn, whyEasy } from '../figures/plan.ts'
import { dayText } from '../figures/words.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { changeDays, unfinishedTrainSets, type DayChange } from './calendar-days.ts'
import { easedSessionsOf, easedSessionsText, easierDetails, type EasedSession } from './easing.ts'
import { daysOf, planOn, type SavedPlan } from './saved-plans.ts'

/** Offers easier days if the body, a race, or what was actually run speaks against the plan. */

const DAYS_BACK = 7
const MAX_MISSED = 1
/** More than this share of the planned distance is too much. */
const FAR_MORE = 1.25
/** After an answer, the runner usually isn't asked again for the same reason for so many days. */
const QUIET_DAYS = 3

// ---- Why ----

function raceSignal(race: Race, today: DateKey): Signal {
  const { date, name, isOver, about } = race
  return {
    code: 'RACE',
    title: isOver ? '刚比完赛' : `${dayText(date, today)}有比赛`,
    detail: `${monthDayLabel(date)}跑${isOver ? '了' : ''}${name}，计划里还没排这场`,
    about,
    /** Somebody who keeps to the plan before a race is asked once more after it, about the easy days that follow. */
    until: shiftDateKey(isOver ? easyDaysAround(race).to : date, 1),
  }
}

/** Was most of the session run, although no run is linked to it? */
const wasMostlyRun = (glance: Glance, { plan }: PlannedSession) =>
  calendarAt(glance)
    .day(plan.date)
    .claims.some(
      ({ plan: claimed, run }) =>
        claimed.plan.id === plan.id &&
        completedShareOf(claimed.entry.details, run.entry.raw) > ENOUGH_DONE_SHARE,
    )

function signalsOfRuns(glance: Glance, saved: SavedPlan): Signal[] {
  const { today } = glance
  const weekAgo = shiftDateKey(today, -DAYS_BACK)
  /** Days on which the runner didn't follow the plan don't count. */
  const since = [weekAgo, daysOf(saved)[0]!.date, saved.followedSince ?? ''].sort().at(-1)!
  const planned = daysOf(saved).filter(({ date }) => date >= since && date < today)
  const missed = datesFrom(since, daysBetween(since, today))
    .filter((day) => limitsOn(glance, day).allowed === 'all' && !isAfterRace(glance, day))
    .flatMap((day) => unfinishedOn(glance, day).filter(({ isRun }) => isRun))
    // A session that should have been easier or dropped, for instance because of a race, doesn't count as missed.
    .filter((session) => adjustedSession(glance, session).session === session)
    .filter((session) => saved.trainSetIds.has(session.plan.id) && !wasMostlyRun(glance, session))
  const raceDays = new Set(racesOf(calendarAt(glance)).map(({ date }) => date))
  const runs = runsOfDays(glance, DAYS_BACK + 1).filter(
    ({ day }) => day >= since && day < today && !raceDays.has(day),
  )
  const km = Math.round(sumOf(runs.map(({ entry }) => entry.distanceKm ?? 0)))
  const plannedKm = sumOf(
    planned
      // Days that were made easier count as they were planned.
      .flatMap((day) => ((day.adjustment?.source === 'ADAPTIVE' && day.originalDay) || day).sessions)
      .map(({ activityType, distanceKm = 0 }) => (activityType === 'RUN' ? distanceKm : 0)),
  )
  const signals: (Signal | false)[] = [
    missed.length > MAX_MISSED &&
      limitsOn(glance).allowed === 'all' && {
        code: 'MISSED',
        title: `${missed.length} 节课没练成`,
        detail: `这 ${DAYS_BACK} 天有 ${missed.length} 节课没有训练记录`,
        about: 'missed',
      },
    km > plannedKm * FAR_MORE && {
      code: 'MORE_THAN_PLANNED',
      title: '跑得比计划多',
      detail: `这 ${DAYS_BACK} 天跑了 ${km} 公里，计划是 ${Math.round(plannedKm)} 公里`,
      about: 'more',
    },
  ]
  return signals.filter((signal) => signal !== false)
}

// ---- What would change ----

const daysUntil = (first: DateKey, last: DateKey) => datesFrom(first, daysBetween(first, last) + 1)

/** Other sessions on these days stay as they are. */
function dayChanges(saved: SavedPlan, glance: Glance, eased: readonly EasedSession[]): DayChange[] {
  const diary = diaryOf(glance.world, saved.userId)
  return [...new Set(eased.map(({ date }) => date))].map((date) => {
    const before = unfinishedTrainSets(diary, date).flatMap(({ details }) => details ?? [])
    const after = before.flatMap((details) => {
      const change = eased.find((one) => one.before.plan.details === details)
      return change ? easierDetails(saved, glance, change) : details
    })
    return { date, before, after }
  })
}

/**
 * The coach's draft if the runner asks for less training: for the next days, or for next week. If the body or a race
 * requires less anyway, he drafts what the home page offers.
 */
export function draftEasierDays(world: World, userId: number, isNextWeek = false): DayChange[] {
  const glance = glanceAt(world, userId)
  const { today } = glance
  const saved = planOn(world, userId, today)
  if (!saved) return []
  const dates = isNextWeek
    ? datesFrom(shiftDateKey(mondayOf(today), 7))
    : daysUntil(today, lastPredictableDay(today))
  const offered = easedSessionsOf(saved, glance, dates, false)
  return dayChanges(saved, glance, offered.length ? offered : easedSessionsOf(saved, glance, dates, true))
}

// ---- Offer and answer ----

/** The offered days as each runner was shown them. If they would differ by now, a new offer has to be generated. */
const shown = worldPart('plan-adaptive', () => new Map<number, string | null>())

function situationOf(world: World, userId: number) {
  const glance = glanceAt(world, userId)
  const { today } = glance
  const saved = planOn(world, userId, today)
  if (!saved) return null
  /**
   * If today is still to be eased although the runner has accepted, for instance because they restored the day, the
   * offer comes again.
   */
  const isDue = easedSessionsOf(saved, glance, [today], false).length > 0
  const isNew = ({ about }: Signal) =>
    !(isDue ? keepsPlanDespite(glance, about) : isReasonAnswered(glance, about))
  const ofBody = bodySignals(glance).filter(isNew)
  const ofRuns = signalsOfRuns(glance, saved).filter(isNew)
  const soon = lastPredictableDay(today)
  /** If the easy days around a race have begun or begin soon, the offer extends to the last of them. */
  const lastDays = races(glance)
    .map(easyDaysAround)
    .flatMap(({ from, to }) => (from <= soon ? to : []))
  const dates = daysUntil(today, [soon, ...lastDays].sort().at(-1)!)
  const eased = easedSessionsOf(saved, glance, dates, ofRuns.length > 0)
  const racesConsidered = new Set(eased.flatMap(({ race }) => race ?? []))
  const signals = [...ofBody, ...ofRuns, ...Array.from(racesConsidered, (race) => raceSignal(race, today))]
  return { glance, saved, signals, eased }
}
type Situation = NonNullable<ReturnType<typeof situationOf>>

/**
 * Is the session still to be done? Other sessions stay in the calendar, too: those that an injury forbids, a race for
 * instance. The offer doesn't list them as remaining.
 */
const isStillToDo = (glance: Glance, date: DateKey, details: TrainSetDetails) =>
  !isRuledOutBy(limitsOn(glance, date).allowed, details) &&
  unfinishedOn(glance, date).some(({ plan }) => plan.details === details)

const daysShown = ({ glance, saved, eased }: Situation) =>
  dayChanges(saved, glance, eased).map(({ date, before, after }) => {
    const remaining = after.filter(
      (details) => !before.includes(details) || isStillToDo(glance, date, details),
    )
    return {
      date,
      beforeSummary: daySummary(before),
      afterSummary: daySummary(remaining),
      restDay: !remaining.length,
    }
  })

/**
 * If the coach forbids running, the runner also hears it about races and a team's sessions, which nobody can ease, and
 * after keeping to the plan.
 */
function reasonToRest(glance: Glance) {
  const signal = bodySignals(glance).find(isForbidding)
  return signal ? { eligible: false, planId: null, summaryLine: signal.title, signals: [signal] } : null
}

/**
 * Without a plan, nothing can be changed, but the runner still hears if today's first session, even a team's, should be
 * easier. Some weeks after a break, only a plan still limits how long their runs are.
 */
function reasonWithoutPlan(glance: Glance) {
  const [session] = unfinishedOn(glance, glance.today)
  const { session: eased, race } = session ? adjustedSession(glance, session) : { session: null, race: null }
  if (!eased || eased === session || (!race && limitsOn(glance).allowed === 'all'))
    return reasonToRest(glance)
  return { eligible: false, planId: null, summaryLine: `${whyEasy(glance)}，先轻松几天`, signals: [] }
}

function stateOf(situation: Situation) {
  if (!situation.signals.length) return { trigger: reasonToRest(situation.glance), pending: null }
  const { saved, eased, glance } = situation
  const { world, userId } = glance
  // What the coach forbids is also said to runners who have answered the offer, whatever else is new.
  const forbidding = bodySignals(glance).filter(
    (one) => isForbidding(one) && situation.signals.every(({ about }) => about !== one.about),
  )
  const signals = [...forbidding, ...situation.signals].map(({ code, title, detail, allowed }) => ({
    code,
    title,
    detail,
    allowed,
  }))
  const summaryLine = signals.map(({ title }) => title).join('，')
  const days = daysShown(situation)
  const restDays = new Set(days.flatMap(({ date, restDay }) => (restDay ? date : [])))
  // The app can't remove a session from the watch.
  const isSent = eased.some(({ before }) => isOnWatch(world, userId, before.plan))
  const rationale =
    easedSessionsText(eased, glance.today, restDays) +
    (situation.signals.some(isForbidding) ? '等教练说能跑了，再照后面的练。' : '') +
    (isSent ? '手表上还有原来那节，改完请在高驰日历里删掉。' : '')
  return {
    trigger: { eligible: days.length > 0, planId: saved.id, summaryLine, signals },
    pending:
      shown(world).get(userId) === JSON.stringify(days)
        ? {
            planId: saved.id,
            status: days.length ? 'PENDING' : 'NO_CHANGE',
            headline: summaryLine,
            coachRationale: days.length ? rationale : null,
            signals,
            days,
          }
        : null,
  }
}

/** If the offer would change today's session, it is generated even if the runner didn't request it. */
export function easierDaysOffer(world: World, userId: number, isRequested = false) {
  const situation = situationOf(world, userId)
  if (situation && (isRequested || situation.eased.some(({ date }) => date === situation.glance.today)))
    shown(world).set(userId, JSON.stringify(daysShown(situation)))
  if (!situation) return { trigger: reasonWithoutPlan(glanceAt(world, userId)), pending: null }
  return stateOf(situation)
}

export function answerEasierDaysOffer(world: World, userId: number, isWanted: boolean): DateKey[] {
  const situation = situationOf(world, userId)
  if (!situation) return []
  const { saved, signals, eased, glance } = situation
  const changes = isWanted && stateOf(situation).pending ? dayChanges(saved, glance, eased) : []
  if (isWanted && !changes.length) return []
  if (isWanted) {
    const reason = signals.map(({ title }) => title).join('，')
    changeDays(world, userId, changes, { source: 'ADAPTIVE', reason })
  }
  // Somebody who mustn't run is asked again soon: tomorrow or, if they accept, once the days of rest are over.
  const soon = shiftDateKey(
    glance.today,
    allowsRuns(limitsOn(glance).allowed) ? QUIET_DAYS : isWanted ? REST_DAYS : 1,
  )
  const answered = new Map(answers(world).get(userId))
  for (const { about, until = soon, isOfDoctor } of signals)
    answered.set(about, { until: isWanted ? soon : until, keepsPlan: !isWanted && !isOfDoctor })
  answers(world).set(userId, answered)
  shown(world).set(userId, null)
  return changes.map(({ date }) => date)
}
