import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween, mondayOf, monthDayLabel, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { describeDaySessions } from '../../src/plans/changes/adjustments.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { injuriesOf } from '../body/injuries.ts'
import { glanceAt, runsOfDays } from '../figures/glance.ts'
import { plansOn } from '../figures/plan.ts'
import { todayOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'
import { weekOf } from './calendar.ts'
import { changeDays, openSessionsOn, type DayChange } from './day-changes.ts'
import { daysOf, planOn, type KeptPlan } from './library.ts'
import type { PlanDay, PlanSession } from '../maker/records.ts'
import { easyStretch, runOf } from '../maker/runs.ts'
import { detailsOf } from '../runs/plan-sessions.ts'

/** The coming days, as far as what was really run speaks against them */

interface Signal {
  code: string
  title: string
  detail: string
}

const DAYS_BACK = 7
const DAYS_AHEAD = 5
const MOST_MISSED = 1
/** Of what was planned */
const FAR_MORE = 1.25
/** Nobody is asked every day. */
const QUIET_DAYS = 3

const isKey = ({ sessionRole, activityType }: PlanSession) => sessionRole === 'KEY' && activityType === 'RUN'

/** Who trains less for it, or not at all */
const injuryOf = (world: World, userId: number) =>
  injuriesOf(world, userId).find(({ status }) => status === 'REDUCED' || status === 'STOPPED')

function signalsFor(world: World, kept: KeptPlan, today: DateKey): Signal[] {
  const { userId } = kept
  const weekAgo = shiftDateKey(today, -DAYS_BACK)
  const first = daysOf(kept)[0]!.date
  /** Before it began, nothing spoke against it. */
  const since = first > weekAgo ? first : weekAgo
  const isRecent = ({ date }: { date: DateKey }) => date >= since && date < today
  const planned = daysOf(kept)
    .filter(isRecent)
    .flatMap(({ sessions }) => sessions)
  const glance = glanceAt(world, userId)
  const missed = datesFrom(since, daysBetween(since, today))
    .flatMap((day) => plansOn(glance, day))
    .filter(({ plan }) => kept.trainSetIds.has(plan.id))
  const runs = runsOfDays(glance, DAYS_BACK + 1).filter(({ day }) => day >= since && day < today)
  const km = Math.round(sumOf(runs.map(({ entry }) => entry.distanceKm ?? 0)))
  const plannedKm = sumOf(
    planned.map(({ activityType, distanceKm = 0 }) => (activityType === 'RUN' ? distanceKm : 0)),
  )
  const injury = injuryOf(world, userId)
  const site = injury?.bodySite.split(' · ')[0]
  const signals: (Signal | false | undefined)[] = [
    injury && {
      code: 'INJURY',
      title: `${site}还在疼`,
      detail: `${site}从 ${monthDayLabel(injury.startedOn)}起不舒服，还没恢复`,
    },
    missed.length > MOST_MISSED && {
      code: 'MISSED',
      title: `${missed.length} 节课没练成`,
      detail: `这 ${DAYS_BACK} 天有 ${missed.length} 节课没有训练记录`,
    },
    km > plannedKm * FAR_MORE && {
      code: 'MORE_THAN_PLANNED',
      title: '跑得比计划多',
      detail: `这 ${DAYS_BACK} 天跑了 ${km} 公里，计划是 ${Math.round(plannedKm)} 公里`,
    },
  ]
  return signals.filter((signal): signal is Signal => Boolean(signal))
}

const EASED = { key: 0.7, long: 0.8, longWhenHurt: 0.6 }

/** Repeats become an easy run, the long run a shorter one. */
function eased(session: PlanSession, { plan, threshold }: KeptPlan, isHurt: boolean): PlanSession {
  const isLong = session.purpose.startsWith('长距离')
  const share = !isLong ? EASED.key : isHurt ? EASED.longWhenHurt : EASED.long
  const km = Math.round(session.distanceKm! * share)
  const frame = { bands: plan.paceBandTable, threshold }
  return runOf([easyStretch(km, frame, 'work')], frame, {
    sessionRole: 'SUPPORT',
    slot: session.slot,
    purpose: isLong ? '长距离' : '有氧跑',
    coachIntent: '全程能聊天，一疼就停',
  })
}

function easedSessions(world: World, kept: KeptPlan, { sessions }: PlanDay) {
  const isHurt = injuryOf(world, kept.userId) !== undefined
  return sessions.map((session) => (isKey(session) ? eased(session, kept, isHurt) : session))
}

const inCalendar = (kept: KeptPlan, date: DateKey, sessions: readonly PlanSession[]) =>
  sessions.map((session) => detailsOf(kept, weekOf(kept, date), session))

/** The week's long run is among them, however early in the week it is. */
function lastDayAhead(today: DateKey): DateKey {
  const [soon, sunday] = [shiftDateKey(today, DAYS_AHEAD), shiftDateKey(mondayOf(today), 6)]
  return soon > sunday ? soon : sunday
}

function hardDaysAhead(kept: KeptPlan, today: DateKey, last = lastDayAhead(today)): PlanDay[] {
  return daysOf(kept).filter(({ date, sessions }) => date > today && date <= last && sessions.some(isKey))
}

/** What the coach offers when the runner herself asks for less: in the next days, or in the week after this one */
export function easierDays(world: World, userId: number, isNextWeek = false): DayChange[] {
  const today = todayOf(world, userId)
  const kept = planOn(world, userId, today)
  if (!kept) return []
  const diary = diaryOf(world, userId)
  const sunday = shiftDateKey(mondayOf(today), 6)
  const days = isNextWeek ? hardDaysAhead(kept, sunday, shiftDateKey(sunday, 7)) : hardDaysAhead(kept, today)
  return days.map((day) => ({
    date: day.date,
    before: openSessionsOn(diary, day.date).flatMap(({ details }) => details ?? []),
    after: inCalendar(kept, day.date, easedSessions(world, kept, day)),
  }))
}

interface EasedDay {
  before: PlanDay
  sessions: PlanSession[]
}

const books = worldPart(
  'plan-adaptive',
  () => new Map<number, { days: EasedDay[] | null; quietUntil: DateKey }>(),
)

function situationOf(world: World, userId: number) {
  const today = todayOf(world, userId)
  const book = books(world).get(userId)
  const kept = planOn(world, userId, today)
  if (!kept || (book && today < book.quietUntil)) return null
  const signals = signalsFor(world, kept, today)
  return { kept, signals, hard: hardDaysAhead(kept, today), days: book?.days ?? null }
}

export function adaptiveState(world: World, userId: number) {
  const situation = situationOf(world, userId)
  if (!situation?.signals.length) return { trigger: null, pending: null }
  const { kept, signals, hard, days } = situation
  const summaryLine = signals.map(({ title }) => title).join('，')
  return {
    trigger: { eligible: hard.length > 0, planId: kept.id, summaryLine, signals },
    pending: days && {
      planId: kept.id,
      status: days.length ? 'PENDING' : 'NO_CHANGE',
      headline: `${summaryLine}，这几天收一收`,
      coachRationale: '先把强度换成轻松跑，长距离短一点；身体跟上了，后面的周照原计划走。',
      signals,
      days: days.map(({ before, sessions }) => ({
        date: before.date,
        beforeSummary: describeDaySessions(before),
        afterSummary: describeDaySessions({ ...before, sessions }),
        restDay: false,
      })),
    },
  }
}

export function proposeEasing(world: World, userId: number) {
  const situation = situationOf(world, userId)
  const days = situation?.signals.length
    ? situation.hard.map((before) => ({ before, sessions: easedSessions(world, situation.kept, before) }))
    : []
  books(world).set(userId, { days, quietUntil: '' })
  return adaptiveState(world, userId)
}

export function answerEasing(world: World, userId: number, isWanted: boolean): DateKey[] {
  const situation = situationOf(world, userId)
  const days = (isWanted && situation?.days) || []
  if (situation && days.length) {
    const { kept, signals } = situation
    const changes = days.map(({ before: { date }, sessions }) => ({
      date,
      after: inCalendar(kept, date, sessions),
    }))
    const reason = signals.map(({ title }) => title).join('，')
    changeDays(world, userId, changes, { source: 'ADAPTIVE', reason })
  }
  books(world).set(userId, { days: null, quietUntil: shiftDateKey(todayOf(world, userId), QUIET_DAYS) })
  return days.map(({ before }) => before.date)
}
