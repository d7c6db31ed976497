import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { isRuledOutBy, type AllowedTraining } from '../../src/training/body/injury.ts'
import type { RunnerCalendar } from '../../src/training/days/runner-calendar.ts'
import {
  plannedSession,
  remainingKm,
  wasBegun,
  type PlannedSession,
} from '../../src/training/days/sessions.ts'
import { activityEntryFromRecord } from '../../src/training/entries/activity-entries.ts'
import { isPlannedRace, planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { PURPOSE_LABELS } from '../../src/training/load/training-days.ts'
import { mentionsHill } from '../../src/training/workout/hills.ts'
import { TIRING_RACE_KM } from '../plan-maker/return-to-running.ts'
import { keepsPlanDespite } from './plan-answers.ts'
import { limitsOn } from './limits.ts'
import { calendarAt } from './glance-calendar.ts'
import { memoize, type Glance } from './glance.ts'

/**
 * Makes planned sessions easier or drops them, because of the runner's body or a race around that time. Most reasons
 * don't count while the runner keeps to the plan despite them.
 */

const HARD = new Set(
  (['threshold', 'critical', 'interval', 'speed', 'sprint'] as const).map((effort) => PURPOSE_LABELS[effort]),
)
export const isHard = ({ isRun, isRace, effort, name }: PlannedSession): boolean =>
  isRun && !isRace && (HARD.has(effort) || mentionsHill(name))
export const isLong = ({ name }: Pick<PlannedSession, 'name'>): boolean => /长距离|长跑/.test(name)

export const isDemanding = (session: PlannedSession) =>
  session.isRun &&
  !session.isRace &&
  (isHard(session) || isLong(session) || session.plan.details?.planKeySession === true)

/** 有氧跑 + 6 × 100 米 */
const hasStrides = ({ isRun, name }: PlannedSession): boolean => isRun && /\+ \d+ ×/.test(name)

export const isRecovery = ({ isRun, effort }: PlannedSession) => isRun && effort === PURPOSE_LABELS.recovery

// ---- Around a race ----

/** A race that is still to come or was run */
export interface Race {
  date: DateKey
  name: string
  km: number
  isOver: boolean
  /** The key of the runner's answer in `answers`, if they were offered easy days because of the race */
  about: string
}

/**
 * The days without hard training before and after a race longer than `above` kilometres; the first row that fits counts.
 * Until so many days after it as `short` says, and on the last days before it, training runs are short, and strength
 * training is only for core and mobility.
 */
const EASY_DAYS = [
  { above: TIRING_RACE_KM, before: 7, after: 21, short: 14 },
  { above: 15, before: 7, after: 7, short: 3 },
  { above: 0, before: 3, after: 1, short: 1 },
]
const LAST_DAYS = 2
const SHORT_RUN_KM = 5

export function easyDaysAround({ date, km }: Race) {
  const { before, after, short } = EASY_DAYS.find(({ above }) => km > above) ?? EASY_DAYS.at(-1)!
  return {
    from: shiftDateKey(date, -before),
    to: shiftDateKey(date, after),
    short: { from: shiftDateKey(date, -LAST_DAYS), to: shiftDateKey(date, short) },
  }
}

/** A longer run counts as a marathon, even if no race was planned. */
const MARATHON_FROM_KM = 40

/**
 * The runner's own races that are still to come or were run, and other runs as long as a marathon. Races that weren't
 * run need no easy days.
 */
export function racesOf({ source, day }: RunnerCalendar): Race[] {
  const entered = [...new Set(source.soloTrainSets.filter(isPlannedRace).map(({ date }) => date))]
    .flatMap((date) => day(date).plans)
    .filter((plan) => plan.isRace && (plan.outcome === 'ahead' || wasBegun(plan)))
    .map(({ plan: { id, date }, name, km, outcome, ran }) => ({
      date,
      name,
      // A linked run counts as the whole race, even if the watch stopped early.
      km: outcome === 'likely' ? Math.min(km, ran!.km) : km,
      isOver: outcome !== 'ahead',
      about: `race ${id} ${date}`,
    }))
  const marathons = source.trainResults
    .map((item) => activityEntryFromRecord(item))
    .filter(({ isRun, distanceKm }) => isRun && (distanceKm ?? 0) > MARATHON_FROM_KM)
    .map(({ raw, distanceKm }) => {
      const date = raw.trainResult.date.slice(0, 10)
      return { date, name: '马拉松', km: distanceKm!, isOver: true, about: `marathon ${date}` }
    })
  return [...entered, ...marathons.filter((run) => entered.every(({ date }) => date !== run.date))]
}

/**
 * The race because of which the session's day should be easy. The race for which the plan was made doesn't count,
 * because the plan already includes the easy days.
 */
function raceNear({ plan: { date, details } }: PlannedSession, races: readonly Race[]): Race | null {
  const near = races.filter((race) => {
    const { from, to } = easyDaysAround(race)
    return date >= from && date <= to && details?.planRaceDate?.slice(0, 10) !== race.date
  })
  return near.find((race) => race.date === date) ?? near[0] ?? null
}

// ---- Sessions ----

const EASED = { hard: 0.7, long: 0.8, longWithCare: 0.6 }

/** An easy run in place of the planned one, or a recovery run if that was planned */
function easyRun(planned: PlannedSession, km: number, today: DateKey): PlannedSession {
  const { plan, entry, proposal } = planned
  const { slot, scheduledTime, location } = entry.details
  const details = {
    slot,
    scheduledTime,
    location,
    activityType: 'RUN',
    ...(isRecovery(planned) ? { name: '恢复跑', category: '恢复' } : { name: '有氧跑', category: '有氧' }),
    trainTask: { targetType: 'DISTANCE', targetValue: { value: km, unit: 'KM' } },
  }
  const { source } = entry
  const eased = plannedSession({ ...planEntryFromSchedule({ ...plan, details }, today), source })
  return proposal ? { ...eased, proposal } : eased
}

export interface Circumstances {
  today: DateKey
  /** How much training is allowed on the session's day */
  allowed: AllowedTraining
  /** The longest run allowed on that day */
  maxKm?: number
  /** Shortens long runs more; by default true unless `allowed` is `all` */
  isHurt?: boolean
  /** From `racesOf` */
  races?: readonly Race[]
}

export interface AdjustedSession {
  /** The planned session itself if nothing changes, an easier one, or null if it is dropped */
  session: PlannedSession | null
  /** The race because of which the session was changed or dropped, perhaps among other reasons */
  race: Race | null
}

/** Decides what becomes of an unfinished session on its day. */
export function adjustSession(
  session: PlannedSession,
  { today, allowed, maxKm = Infinity, isHurt = allowed !== 'all', races = [] }: Circumstances,
): AdjustedSession {
  const { plan, entry, isRun, isRace, km } = session
  if (isRuledOutBy(allowed, entry.details)) return { session: null, race: null }
  const race = isRace ? null : raceNear(session, races)
  if (race?.date === plan.date) return { session: null, race }
  const short = race && easyDaysAround(race).short
  const isShort = short !== null && plan.date >= short.from && plan.date <= short.to
  if (isShort && !isRun && isRuledOutBy('no-run', entry.details)) return { session: null, race }
  if (!isRun || isRace) return { session, race: null }

  const most = Math.min(isShort ? SHORT_RUN_KM : Infinity, maxKm)
  const isTooHard = isDemanding(session) && Boolean(race ?? allowed === 'less')
  const isTooFast = hasStrides(session) && (race?.isOver || (isHurt && allowed === 'less'))
  if (!isTooHard && !isTooFast && km <= most) return { session, race: null }
  const share = !isLong(session) ? EASED.hard : isHurt || race ? EASED.longWithCare : EASED.long
  const eased = Math.min(isTooHard ? km * share : km, most)
  const leftKm = Math.min(remainingKm(session), Math.round(eased - (km - remainingKm(session))))
  return {
    session: leftKm > 0 ? easyRun(session, leftKm, today) : null,
    race: isTooHard || isTooFast || isShort ? race : null,
  }
}

// ---- Of a runner ----

export const races = memoize((glance) =>
  racesOf(calendarAt(glance)).filter(({ about }) => !keepsPlanDespite(glance, about)),
)

/** Is it the day of a race that was run, or one of the easy days after it? */
export const isAfterRace = (glance: Glance, day: DateKey): boolean =>
  races(glance).some((race) => race.isOver && day >= race.date && day <= easyDaysAround(race).to)

export const adjustedSession = (glance: Glance, session: PlannedSession): AdjustedSession =>
  adjustSession(session, {
    today: glance.today,
    ...limitsOn(glance, session.plan.date),
    races: races(glance),
  })
