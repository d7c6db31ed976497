import { shiftDateKey, type DateKey } from '@/lib/time'
import { isHeldBy, type Left } from '../body/injury'
import { planEntryFromSchedule, standsForRace } from '../entries/plan-entries'
import { PURPOSE_LABELS } from '../load/training-days'
import { isOnHill } from '../workout/hills'
import type { DayBook } from './day-book'
import { openKm, plannedSession, wasRun, type PlannedSession } from './sessions'

/** What a day still asks of a body that is hurt, or that has a race before or behind it */

const HARD = new Set(
  (['threshold', 'critical', 'interval', 'speed', 'sprint'] as const).map((effort) => PURPOSE_LABELS[effort]),
)
export const isHard = ({ isRun, isRace, effort, name }: PlannedSession): boolean =>
  isRun && !isRace && (HARD.has(effort) || isOnHill(name))
export const isLong = ({ name }: Pick<PlannedSession, 'name'>): boolean => /长距离|长跑/.test(name)

const isDemanding = (session: PlannedSession) =>
  session.isRun && (isHard(session) || isLong(session) || session.plan.details?.planKeySession === true)

// ---- Around a race ----

/** A long race asks for rested legs a week ahead, a short one for three days; afterwards the legs want theirs. */
const LONG_RACE_KM = 15
const EASY_DAYS = { long: { before: 7, after: 3 }, short: { before: 3, after: 1 } }
/** From then on every run is a short one. */
const LAST_DAYS = 2
const SHORT_RUN_KM = 5

export function easyDaysAround({ plan: { date }, km }: PlannedSession): { from: DateKey; to: DateKey } {
  const { before, after } = EASY_DAYS[km > LONG_RACE_KM ? 'long' : 'short']
  return { from: shiftDateKey(date, -before), to: shiftDateKey(date, after) }
}

/** The runner's own, still to come or run: one that was let go leaves no tired legs. */
export const racesOf = (book: DayBook): PlannedSession[] =>
  [...new Set(book.source.soloTrainSets.filter(standsForRace).map(({ date }) => date))]
    .flatMap((date) => book.day(date).plans)
    .filter((plan) => plan.isRace && (plan.outcome === 'ahead' || wasRun(plan)))

/** The one for which a day is easy; a plan that leads to a race has seen to that itself. */
function raceNear(
  { plan: { date, details } }: PlannedSession,
  races: readonly PlannedSession[],
): PlannedSession | null {
  const near = races.filter((race) => {
    const { from, to } = easyDaysAround(race)
    return date >= from && date <= to && details?.planRaceDate?.slice(0, 10) !== race.plan.date
  })
  return near.find((race) => race.plan.date === date) ?? near[0] ?? null
}

// ---- Sessions ----

const EASED = { hard: 0.7, long: 0.8, longWithCare: 0.6 }

/** In its place, at an easy pace */
function easyRun({ plan, entry, proposal }: PlannedSession, km: number, today: DateKey): PlannedSession {
  const { slot, scheduledTime, location } = entry.details
  const details = {
    slot,
    scheduledTime,
    location,
    activityType: 'RUN',
    name: '有氧跑',
    category: '有氧',
    trainTask: { targetType: 'DISTANCE', targetValue: { value: km, unit: 'KM' } },
  }
  const { source } = entry
  const eased = plannedSession({ ...planEntryFromSchedule({ ...plan, details }, today), source })
  return proposal ? { ...eased, proposal } : eased
}

/** As far as anybody can tell how the body will be */
const DAYS_AHEAD = 7
export const lastDayFelt = (today: DateKey): DateKey => shiftDateKey(today, DAYS_AHEAD)

/** What is left on a day: how much it hurts tells of today's run alone, and then asks for less. */
function leftOn(date: DateKey, today: DateKey, left: Left): Left {
  if (date < today || date > lastDayFelt(today)) return 'all'
  return left === 'no-run' && date > today ? 'less' : left
}

export interface Circumstances {
  today: DateKey
  /** What the body leaves: `leaveOf` */
  left: Left
  /** Something hurts: that asks for more care than a week that was too much. */
  isHurt?: boolean
  /** `racesOf` */
  races?: readonly PlannedSession[]
}

export interface Ask {
  /** The same object as planned, an easier one in its place, or null where the day doesn't ask for it */
  session: PlannedSession | null
  /** For which it makes way */
  race: PlannedSession | null
}

/** The form in which its day still asks for a session that is open */
export function askOf(
  session: PlannedSession,
  { today, left: leftToday, isHurt = leftToday !== 'all', races = [] }: Circumstances,
): Ask {
  const { plan, isRun, isRace, km } = session
  const left = leftOn(plan.date, today, leftToday)
  if (isHeldBy(left, isRun)) return { session: null, race: null }
  const race = isRace ? null : raceNear(session, races)
  if (race?.plan.date === plan.date) return { session: null, race }
  if (!isRun || isRace || !(race || left === 'less')) return { session, race: null }

  const isLast = race && plan.date >= shiftDateKey(race.plan.date, -LAST_DAYS)
  const most = isLast ? SHORT_RUN_KM : Infinity
  if (!isDemanding(session) && km <= most) return { session, race: null }
  const share = !isLong(session) ? EASED.hard : isHurt || race ? EASED.longWithCare : EASED.long
  const eased = Math.min(isDemanding(session) ? km * share : km, most)
  const leftKm = Math.round(eased - (km - openKm(session)))
  return { session: leftKm > 0 ? easyRun(session, leftKm, today) : null, race }
}
