import type { AiPlanSession } from '@/lib/api/plan-sessions'
import type { PlanDay, PlanSkeleton, PlanWeek } from '@/lib/api/plan-skeleton'
import { sumOf } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import type { CalendarDay } from '@/training/days/runner-calendar'
import { doneKmText, longestActivity, plannedKmText } from '@/training/days/day-text'
import { isDone, isDropped, remainingKm, sessionShapeOf, type PlannedSession } from '@/training/days/sessions'
import type { ProfileBar } from '@/training/session/bars'
import { amountNotInName, type SessionFacts } from '@/training/session/facts'
import { plannedShape } from '@/training/session/planned-shape'
import { findIntensityKeySession, sessionMainZone } from '@/training/session/texts'
import { dayAdjustmentLabel } from '../changes/adjustments'
import { runKmOf, withOutcomes } from '../calendar-days'
import type { PlanSessionRef } from '@/training/plan/session-ref'
import { reasonsOf } from '@/training/plan/reasons'
import {
  isPlanRunSession,
  isRaceSession,
  nonRunningText,
  raceTitle,
  sessionTitle,
} from '@/training/plan/words'
import { planSessionFacts, workoutOf } from '@/training/plan/workout'
import { zoneStyle } from '@/training/plan/zone'
import type { VersionedWeek } from '@/training/plan/versions'
import { planDayKey } from '@/training/plan/weeks'

/** A week of the plan as a poster: a column for each day, and its sessions in words */

export interface PosterSession {
  session: AiPlanSession
  sessionRef: PlanSessionRef
  name: string
  /** The amount, unless the name says it: 8 公里 or 6 × 1000 米 */
  amount: string
  facts: SessionFacts
  /** As it was run, else as it is planned */
  bars: readonly ProfileBar[]
  isRun: boolean
  /** Its colour, and a deeper one for text, as CSS variables */
  zone: Record<string, string>
  /** 关键课, 激活; empty if it isn't a key session */
  key: string
  /** 必做, 可舍弃 */
  priority: string
  why: string
  /** The day or the session was changed, so `why` may be about the original. */
  isChanged: boolean
  /** 力量, 技术, 骑行: what it trains other than running */
  beside: string
  /** If none of these three is true, the session is still to do, or its day hasn't been read yet. */
  isDone: boolean
  isMissed: boolean
  /** It needn't be done any more, for example because of an injury. */
  isSkipped: boolean
  /** Kilometres run for it on its day */
  doneKm: number
}

interface ColumnPart {
  color: string
  /** Warm-up, recovery or cool-down */
  rest: boolean
  km: number
  /** It was missed, or needn't be run any more. */
  isFaint?: boolean
}

export interface PosterDay {
  date: DateKey
  plan: PlanDay
  /** The same day in the runner's calendar */
  calendarDay: CalendarDay
  /** A race that the plan doesn't lead to */
  race: PlannedSession | null
  sessions: PosterSession[]
  /** What the column is called: 有氧跑, 比赛 */
  name: string
  /** The training called `name` was done. */
  isMainDone: boolean
  /** Kilometres, or a character such as 力 or 休 if there are none */
  figure: string
  doneKm: number
  /** The part of `doneKm` that was run neither for `sessions` nor for `race` */
  otherKm: number
  hasTrained: boolean
  isMissed: boolean
  /** The column from the bottom up: what was run (`ink`), then what wasn't (`pencil`) */
  ink: ColumnPart[]
  pencil: ColumnPart[]
  /** How the day was changed: 日历里改的; null if it wasn't */
  changed: string | null
}

// ---- Sessions ----

const KEY_WORDS: Record<string, string | undefined> = {
  KEY: '关键课',
  ACTIVATION: '激活',
  RECOVERY: '恢复',
  SUPPORT: '辅助',
  TECHNIQUE: '技术',
}
const PRIORITIES: Record<string, string | undefined> = { required: '必做', optional: '可舍弃' }

/** The week's key runs; if the plan names none, the first run with repetitions */
function keySessionsOf(week: PlanWeek): ReadonlySet<AiPlanSession> {
  const runs = week.days.flatMap(({ sessions }) => sessions ?? []).filter(isPlanRunSession)
  const keys = runs.filter(
    (session) => session.sessionRole === 'KEY' || findIntensityKeySession(week, session),
  )
  if (keys.length) return new Set(keys)
  return new Set(runs.filter((session) => planSessionFacts(session).reps).slice(0, 1))
}

const RACE_ZONE = { '--zone': 'var(--race-ink)', '--zone-deep': 'var(--race-ink)' }
/** A race is drawn as a single block. */
const RACE = [{ key: '0', grow: 1, height: 100, color: RACE_ZONE['--zone'], rest: false }]

type Race = Pick<PlanSkeleton, 'raceDate' | 'raceProject'>

function sessionsOf(
  week: VersionedWeek,
  day: PlanDay,
  calendarDay: CalendarDay,
  records: readonly PlannedSession[],
  keys: ReadonlySet<AiPlanSession>,
  race: Race,
) {
  const date = planDayKey(day)
  return (day.sessions ?? []).map((session, index): PosterSession => {
    const record = records[index]!
    const { outcome, ran } = record
    const isDone = outcome === 'done' || outcome === 'likely'
    const design = findIntensityKeySession(week, session)
    const isRace = isRaceSession(session, date, race.raceDate)
    const name = isRace ? raceTitle(race.raceProject) : sessionTitle(session, design)
    const facts = planSessionFacts(session)
    const isRun = isPlanRunSession(session)
    const planned = isRace ? RACE : isRun ? plannedShape(workoutOf(session).trainTask) : []
    return {
      session,
      sessionRef: { planId: week.planId, date, index },
      name,
      amount: amountNotInName(name, facts, Boolean(facts.pace) && !isDone && !isDropped(record)),
      facts,
      bars: isDone && ran?.isRun ? sessionShapeOf(ran) : planned,
      isRun,
      zone: isRace ? RACE_ZONE : zoneStyle(sessionMainZone(session)),
      key: keys.has(session) ? (KEY_WORDS[session.sessionRole ?? ''] ?? '间歇') : '',
      priority: PRIORITIES[design?.priority ?? ''] ?? '',
      why: reasonsOf(session, design)?.lead ?? '',
      isChanged: Boolean(day.originalDay || session.userEdited),
      beside: nonRunningText(session),
      isDone,
      isMissed: outcome === 'missed',
      isSkipped: isDropped(record),
      doneKm: ran?.isRun && calendarDay.sessions.includes(ran) ? ran.km : 0,
    }
  })
}

// ---- Columns ----

/** One block for each kind of bar, the easiest at the bottom */
function stackOf(bars: readonly ProfileBar[], km: number): ColumnPart[] {
  const length = sumOf(bars.map(({ grow }) => grow))
  const blocks = new Map<string, ColumnPart & { height: number }>()
  for (const { color, rest = false, height, grow } of bars) {
    const name = `${color} ${rest}`
    const block = blocks.get(name) ?? { color, rest, height, km: 0 }
    // A session that is planned only by time is as high as an easy run that takes as long.
    block.km += km ? (grow / length) * km : grow
    blocks.set(name, block)
  }
  return Array.from(blocks.values()).sort((a, b) => a.height - b.height)
}

const kmOf = (blocks: readonly ColumnPart[]) => sumOf(blocks.map(({ km }) => km))

/** If no more than this share of the planned distance is missing, nothing is drawn for it. */
const SHORTFALL = 0.1

function remainingBlocks(planned: ColumnPart[], doneKm: number): ColumnPart[] {
  const km = kmOf(planned) - doneKm
  if (!doneKm) return planned
  return km > SHORTFALL * kmOf(planned) ? [{ ...planned.at(-1)!, rest: false, km }] : []
}

const stacksOf = (sessions: readonly PosterSession[]) =>
  sessions.flatMap(({ bars, facts }) => stackOf(bars, facts.km))

/** Kilometres run for no session make up for missed sessions, but not for those still to come. */
function pencilOf(runs: readonly PosterSession[], otherKm: number): ColumnPart[] {
  const missed = remainingBlocks(stacksOf(runs.filter(({ isMissed }) => isMissed)), otherKm)
  const skipped = stacksOf(runs.filter(({ isSkipped }) => isSkipped))
  const ahead = runs.filter(({ isDone, isMissed, isSkipped }) => !isDone && !isMissed && !isSkipped)
  return [
    ...ahead.flatMap((session) => remainingBlocks(stacksOf([session]), session.doneKm)),
    ...[...missed, ...skipped].map((block) => ({ ...block, isFaint: true })),
  ]
}

const raceBlocks = (race: PlannedSession | null): ColumnPart[] =>
  race && !race.ran
    ? [{ color: race.color, rest: false, km: remainingKm(race), isFaint: race.outcome !== 'ahead' }]
    : []

const raceKmOf = (race: PlannedSession | null) => (race?.ran ? race.ran.km : 0)

const mainOf = (sessions: readonly PosterSession[]) =>
  sessions.find(({ key }) => key) ?? [...sessions].sort((a, b) => b.facts.km - a.facts.km)[0]

function figureOf(doneKm: number, plannedKm: number, main: PosterSession | undefined): string {
  if (doneKm) return doneKmText(doneKm)
  if (plannedKm) return plannedKmText(plannedKm)
  if (!main) return '休'
  return main.isRun ? '练' : main.beside.slice(0, 1)
}

export function posterDays(
  week: VersionedWeek,
  race: Race,
  calendarDayOf: (date: DateKey) => CalendarDay,
): PosterDay[] {
  const keys = keySessionsOf(week)
  return week.days.map((plan) => {
    const date = planDayKey(plan)
    const calendarDay = calendarDayOf(date)
    const records = withOutcomes(plan.sessions ?? [], calendarDay, race.raceDate)
    const sessions = sessionsOf(week, plan, calendarDay, records, keys, race)
    const isOwnRace = date === race.raceDate?.slice(0, 10)
    const other = isOwnRace ? null : (calendarDay.plans.find(({ isRace }) => isRace) ?? null)
    const runs = sessions.filter(({ isRun }) => isRun)
    const done = calendarDay.sessions.filter(isDone)
    const doneKm = runKmOf(calendarDay)
    const otherKm = Math.max(
      0,
      doneKm - sumOf([...sessions.map((session) => session.doneKm), raceKmOf(other)]),
    )
    const main = mainOf(sessions)
    const longest = longestActivity(done)
    const hasTrained = done.length > 0
    const isOver = sessions.every(({ isMissed, isSkipped }) => isMissed || isSkipped)
    return {
      date,
      plan,
      calendarDay,
      race: other,
      sessions,
      name: other || main?.zone === RACE_ZONE ? '比赛' : (main?.name ?? longest?.effort ?? ''),
      isMainDone: other ? other.ran !== null : (main?.isDone ?? hasTrained),
      figure: figureOf(doneKm, sumOf([...runs.map(({ facts }) => facts.km), other?.km ?? 0]), main),
      doneKm,
      otherKm,
      hasTrained,
      isMissed: isOver && sessions.length > 0 && !other && !hasTrained,
      ink: done
        .filter(({ isRun }) => isRun)
        .flatMap((session) => stackOf(sessionShapeOf(session), session.km)),
      pencil: [...pencilOf(runs, otherKm), ...raceBlocks(other)],
      changed: dayAdjustmentLabel(plan),
    }
  })
}

// ---- The common scale ----

/** In letters; longer names wrap. */
const LONGEST_COLUMN = 5
/** Shares of the height: one letter of a name, and the space around the name */
const LETTER = 0.075
const AIR = 0.06
const SHORTEST_SCALE = 10

/** How many kilometres the whole height stands for, so that each name fits above its column */
export const posterScale = (days: readonly PosterDay[]): number =>
  Math.max(
    SHORTEST_SCALE,
    ...days.map(({ name, ink, pencil }) => {
      const letters = Math.min(name.length, LONGEST_COLUMN)
      return kmOf([...ink, ...pencil]) / (1 - AIR - letters * LETTER)
    }),
  )
