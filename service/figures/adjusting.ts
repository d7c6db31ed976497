import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { isRuledOutBy, type AllowedTraining } from '../../src/training/body/injury.ts'
import type { RunnerCalendar } from '../../src/training/days/runner-calendar.ts'
import { plannedSession, remainingKm, wasRun, type PlannedSession } from '../../src/training/days/sessions.ts'
import { activityEntryFromRecord } from '../../src/training/entries/activity-entries.ts'
import { isPlannedRace, planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { PURPOSE_LABELS } from '../../src/training/load/training-days.ts'
import { isOnHill } from '../../src/training/workout/hills.ts'
import { keepsPlan } from './plan-answers.ts'
import { allowedOn, longestKmOn, reasons } from './body.ts'
import { calendarAt } from './glance-calendar.ts'
import { memoize, type Glance } from './glance.ts'

/** In which form a day still asks for its sessions: by the body, by a race before or behind it, and by what the runner said to both */

const HARD = new Set(
  (['threshold', 'critical', 'interval', 'speed', 'sprint'] as const).map((effort) => PURPOSE_LABELS[effort]),
)
export const isHard = ({ isRun, isRace, effort, name }: PlannedSession): boolean =>
  isRun && !isRace && (HARD.has(effort) || isOnHill(name))
export const isLong = ({ name }: Pick<PlannedSession, 'name'>): boolean => /长距离|长跑/.test(name)

export const isDemanding = (session: PlannedSession) =>
  session.isRun &&
  !session.isRace &&
  (isHard(session) || isLong(session) || session.plan.details?.planKeySession === true)

export const isRecovery = ({ isRun, effort }: PlannedSession) => isRun && effort === PURPOSE_LABELS.recovery

// ---- Around a race ----

/** One that is still to come, or that was run */
export interface Race {
  date: DateKey
  name: string
  km: number
  isOver: boolean
  /** What the runner answers when he is offered easy days for it */
  about: string
}

/** A long race asks for rested legs a week ahead, a short one for three days; afterwards the legs want theirs. */
const EASY_DAYS = [
  { above: 30, before: 7, after: 14 },
  { above: 15, before: 7, after: 3 },
  { above: 0, before: 3, after: 1 },
]
/** From then on every run is a short one, and the legs lift nothing. */
const LAST_DAYS = 2
const SHORT_RUN_KM = 5

export function easyDaysAround({ date, km }: Race): { from: DateKey; to: DateKey } {
  const { before, after } = EASY_DAYS.find(({ above }) => km > above) ?? EASY_DAYS.at(-1)!
  return { from: shiftDateKey(date, -before), to: shiftDateKey(date, after) }
}

/** Nobody runs as far to train: whoever did has run a marathon, entered or not. */
const MARATHON_FROM_KM = 40

/** The runner's own, still to come or run: one that was let go leaves no tired legs. */
export function racesOf({ source, day }: RunnerCalendar): Race[] {
  const entered = [...new Set(source.soloTrainSets.filter(isPlannedRace).map(({ date }) => date))]
    .flatMap((date) => day(date).plans)
    .filter((plan) => plan.isRace && (plan.outcome === 'ahead' || wasRun(plan)))
    .map(({ plan: { id, date }, name, km, outcome, ran }) => ({
      date,
      name,
      // Who has linked the run says that it was the whole race: the watch may have stopped.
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

/** The one for which a day is easy; a plan that leads to a race has seen to that itself. */
function raceNear({ plan: { date, details } }: PlannedSession, races: readonly Race[]): Race | null {
  const near = races.filter((race) => {
    const { from, to } = easyDaysAround(race)
    return date >= from && date <= to && details?.planRaceDate?.slice(0, 10) !== race.date
  })
  return near.find((race) => race.date === date) ?? near[0] ?? null
}

// ---- Sessions ----

const EASED = { hard: 0.7, long: 0.8, longWithCare: 0.6 }

/** In its place, at an easy pace; what was to be slower stays so. */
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
  /** What the body leaves on the session's day */
  allowed: AllowedTraining
  /** No run is longer. */
  longestKm?: number
  /** Something hurts: that asks for more care than a week that was too much. */
  isHurt?: boolean
  /** `racesOf` */
  races?: readonly Race[]
}

export interface AdjustedSession {
  /** The same object as planned, an easier one in its place, or null where the day doesn't ask for it */
  session: PlannedSession | null
  /** For which it makes way */
  race: Race | null
}

/** The form in which its day still asks for a session that is open */
export function adjustSession(
  session: PlannedSession,
  { today, allowed, longestKm = Infinity, isHurt = allowed !== 'all', races = [] }: Circumstances,
): AdjustedSession {
  const { plan, entry, isRun, isRace, km } = session
  if (isRuledOutBy(allowed, entry.details)) return { session: null, race: null }
  const race = isRace ? null : raceNear(session, races)
  if (race?.date === plan.date) return { session: null, race }
  const isLast = race && plan.date >= shiftDateKey(race.date, -LAST_DAYS)
  if (isLast && !isRun && isRuledOutBy('no-run', entry.details)) return { session: null, race }
  if (!isRun || isRace) return { session, race: null }

  const most = Math.min(isLast ? SHORT_RUN_KM : Infinity, longestKm)
  const isTooHard = isDemanding(session) && Boolean(race ?? allowed === 'less')
  if (!isTooHard && km <= most) return { session, race: null }
  const share = !isLong(session) ? EASED.hard : isHurt || race ? EASED.longWithCare : EASED.long
  const eased = Math.min(isTooHard ? km * share : km, most)
  const leftKm = Math.round(eased - (km - remainingKm(session)))
  return { session: leftKm > 0 ? easyRun(session, leftKm, today) : null, race }
}

// ---- Of a runner ----

export const races = memoize((glance) =>
  racesOf(calendarAt(glance)).filter(({ about }) => !keepsPlan(glance, about)),
)

/** A day on which the legs are tired, and may walk instead */
export const isAfterRace = (glance: Glance, day: DateKey): boolean =>
  races(glance).some((race) => race.isOver && day >= race.date && day <= easyDaysAround(race).to)

/** Why today is an easy day, where it is one */
export function whyEasy(glance: Glance): string {
  const signal = reasons(glance).find((reason) => reason.signal)?.signal
  if (signal) return signal.detail
  if (isAfterRace(glance, glance.today)) return '刚比完赛'
  return allowedOn(glance) === 'all' ? '快要比赛了' : '你说过不舒服'
}

export const adjustedSession = (glance: Glance, session: PlannedSession): AdjustedSession =>
  adjustSession(session, {
    today: glance.today,
    allowed: allowedOn(glance, session.plan.date),
    longestKm: longestKmOn(glance, session.plan.date),
    races: races(glance),
  })
