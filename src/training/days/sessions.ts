import { type TrainSet, type TrainSetDetails } from '@/lib/api/records'
import { finiteNumberOrNull, trimmedText } from '@/lib/checks'
import type { PlanProposal } from '@/lib/api/generated-plans'
import type { DateKey } from '@/lib/time'
import { PURPOSE_LABELS } from '../load/training-days'
import { classifyRunIntensityByName } from '../entries/entry-effort'
import { planEntryKey, type ActivityEntry, type PlanEntry } from '../entries/entries'
import { activityShape } from '../entries/activity-shape'
import { ENOUGH_DONE_SHARE } from '../entries/likeness'
import { isPlannedRace, planEntryFromSchedule, workoutIntensity } from '../entries/plan-entries'
import { INTENSITY_HEIGHTS, type ProfileBar } from '../session/bars'
import { amountNotInName, type SessionFacts } from '../session/facts'
import { plannedShape } from '../session/planned-shape'
import { isPlannedRun } from '../workout/sport'
import { intensityColor, zoneColors } from '../zones/anchors'
import { sortByPriority } from './order'

/** The sessions of a calendar day: what was done is drawn in ink, what is planned in pencil. */

interface CommonSession {
  /** Unique */
  key: string
  name: string
  km: number
  isRun: boolean
  isAfternoon: boolean
  /** Minutes since midnight; null if only the day or half of it is known */
  startMinute: number | null
  color: string
  /** For example 恢复, 比赛 or 骑行 */
  effort: string
}

export interface DoneSession extends CommonSession {
  kind: 'done'
  entry: ActivityEntry
  isRace: boolean
  /** A short run beside a much longer activity */
  isMinor: boolean
}

/**
 * What became of a planned session. `likely`: a run that nobody has linked clearly was it; `skipped`: the runner left
 * it out; `rested`: it needn't be done, because of an injury or after a race.
 */
export type SessionOutcome = 'ahead' | 'done' | 'likely' | 'missed' | 'declined' | 'skipped' | 'rested'

export interface PlannedSession extends CommonSession {
  kind: 'planned'
  /** Null if only the day is known */
  half: 'AM' | 'PM' | null
  entry: PlanEntry
  plan: TrainSet
  isRace: boolean
  facts: SessionFacts
  /** The amount, unless the name says it: 8 公里 or 6 × 1000 米 */
  target: string
  /** 0 to 100; null if nothing was done for it, or it isn't known how much */
  completion: number | null
  outcome: SessionOutcome
  /** The activity that is linked to the session or clearly was it; null if none is loaded */
  ran: DoneSession | null
  /** Kilometres that were run today, but are too few to count as the session */
  begunKm?: number
  /** Set while the session waits for the runner's yes */
  proposal?: PlanProposal
}

export type CalendarSession = DoneSession | PlannedSession

export const isDone = (session: CalendarSession): session is DoneSession => session.kind === 'done'
export const isPlanned = (session: CalendarSession): session is PlannedSession => session.kind === 'planned'

export const isProposed = (session: CalendarSession): boolean =>
  isPlanned(session) && session.proposal !== undefined

export const isSkipped = ({ plan }: PlannedSession): boolean => plan.details?.planSkipped === true

/** At least part of it was done, not counting `begunKm`. */
export const wasBegun = ({ ran, outcome }: PlannedSession): boolean => ran !== null || outcome === 'done'

/** Neither done nor called off */
export const isUnfinished = (outcome: SessionOutcome): boolean => outcome === 'ahead' || outcome === 'missed'

/** Sessions that are still to do, and those that were missed on past days, ordered by `sortByPriority` */
export const unfinishedSessions = (sessions: readonly CalendarSession[], minute = 0): PlannedSession[] =>
  sortByPriority(
    sessions.filter(isPlanned).filter(({ outcome }) => isUnfinished(outcome)),
    minute,
  )

/** The planned kilometres that haven't been done */
export const remainingKm = ({ km, completion, begunKm = 0 }: PlannedSession): number =>
  km * (1 - (completion ?? 0) / 100) - begunKm

/** Such a session is still shown beside its run. A team's session counts as done once anything was run for it. */
export const isPartlyDone = ({ entry, completion }: PlannedSession): boolean =>
  entry.source === 'personal' && completion !== null && completion > 0 && completion < 100

/** So little was run that the rest is still to do that day. Nobody continues a race. */
export const isCutShort = (session: PlannedSession): boolean =>
  !session.isRace && isPartlyDone(session) && session.completion! <= 100 * ENOUGH_DONE_SHARE

const NOON = 12 * 60

// ---- Done ----

/** 07:30 as minutes since midnight; null if it isn't a time */
function minuteOfClock(clock: string): number | null {
  const [, hours, minutes] = /^(\d\d):(\d\d)$/.exec(clock) ?? []
  return hours ? Number(hours) * 60 + Number(minutes) : null
}

const RACE = { isRace: true, color: 'var(--race-ink)', effort: '比赛' }

/** Marks a run as a race, even if its record doesn't. */
export const asRace = (run: DoneSession): DoneSession => ({ ...run, ...RACE })

export function doneSession(entry: ActivityEntry, isRace: boolean): DoneSession {
  const startMinute = minuteOfClock(entry.clock)
  const intensity = classifyRunIntensityByName(entry)
  const isRunning = entry.isRun && intensity !== 'strength'
  const color = isRunning ? intensityColor(intensity) : 'var(--muted-foreground)'
  const effort = isRunning && intensity !== 'unknown' ? PURPOSE_LABELS[intensity] : entry.activityLabel
  return {
    kind: 'done',
    key: `activity-${entry.id}`,
    entry,
    name: entry.name,
    km: entry.distanceKm ?? 0,
    isRun: entry.isRun,
    isAfternoon: (startMinute ?? 0) >= NOON,
    startMinute,
    color,
    effort,
    isRace: false,
    isMinor: false,
    ...(isRace && RACE),
  }
}

// ---- Planned ----

const MORNING = /早上|上午|早晨|清晨|晨跑/
const AFTERNOON = /下午|傍晚|晚上/
const WEEKDAY = /^(?:周|星期)[一二三四五六日天]\s*/

/** The half of the day with which a text begins, after a weekday at most: 周二 早上轻松跑 */
function halfFromText(text: string | null | undefined): 'AM' | 'PM' | null {
  const words = trimmedText(text).replace(WEEKDAY, '')
  const [isMorning, isAfternoon] = [MORNING.test(words), AFTERNOON.test(words)]
  if (isMorning === isAfternoon) return null
  if (isMorning) return words.search(MORNING) === 0 ? 'AM' : null
  return words.search(AFTERNOON) === 0 ? 'PM' : null
}

function halfOfPlan(details: TrainSetDetails, startMinute: number | null): 'AM' | 'PM' | null {
  if (startMinute !== null) return startMinute >= NOON ? 'PM' : 'AM'
  const slot = trimmedText(details.slot).toUpperCase()
  if (slot === 'AM' || slot === 'PM') return slot
  return halfFromText(details.name) ?? halfFromText(details.description)
}

function completionOf({ completionPercentage }: TrainSet): number | null {
  const percentage = finiteNumberOrNull(completionPercentage)
  return percentage === null ? null : Math.min(100, Math.max(0, Math.round(percentage)))
}

/** From the run's category, or else from its workout */
const runIntensity = ({ intensity, details }: PlanEntry, name: string) =>
  intensity === 'unknown' ? workoutIntensity(details, name) : intensity

export function plannedSession(entry: PlanEntry): PlannedSession {
  const plan = (entry.raw ?? entry.rawTeam)!
  const { details, facts } = entry
  const name = (entry.raw && facts.title) || entry.name || '有计划'
  const startMinute = minuteOfClock(trimmedText(details.scheduledTime))
  const isRun = isPlannedRun(details)
  const intensity = isRun ? runIntensity(entry, name) : 'unknown'
  const half = halfOfPlan(details, startMinute)
  return {
    kind: 'planned',
    key: planEntryKey(entry),
    entry,
    plan,
    name,
    km: facts.km,
    isRun,
    isRace: false,
    half,
    isAfternoon: half === 'PM',
    startMinute,
    color: isRun ? intensityColor(intensity) : 'var(--muted-foreground)',
    effort: isRun ? PURPOSE_LABELS[intensity] : entry.activityLabel,
    ...(isPlannedRace(plan) && RACE),
    facts,
    target: amountNotInName(name, facts),
    completion: completionOf(plan),
    outcome: 'ahead',
    ran: null,
  }
}

/** A session that the coach proposes looks like any other plan, but is marked as a proposal. */
export function proposedSession(proposal: PlanProposal, today: DateKey): PlannedSession {
  const { id, date, ordinal, details } = proposal
  const plan: TrainSet = { id, date: date.slice(0, 10), ordinal, details }
  return { ...plannedSession(planEntryFromSchedule(plan, today)), key: `proposal-${id}`, proposal }
}

/** It wasn't run, and needn't be any more. */
export const isDropped = ({ outcome }: PlannedSession): boolean =>
  outcome === 'skipped' || outcome === 'declined' || outcome === 'rested'

/** 比赛, 计划, 待确认, 不练, 已不参加, 完成 40% */
export function sessionStateText(session: PlannedSession): string {
  const { isRace, completion, proposal, outcome } = session
  if (outcome === 'rested' || isSkipped(session)) return '不练'
  if (proposal) return '待确认'
  if (outcome === 'declined') return '已不参加'
  const isDone = outcome === 'done' && !isPartlyDone(session)
  if (isRace) return isDone ? '比赛 · 已完成' : '比赛'
  if (isDone) return '已完成'
  return completion ? `完成 ${completion}%` : '计划'
}

export const sessionColors = ({ color }: CalendarSession) => zoneColors(color)

// ---- Shapes ----

const shapes = new WeakMap<CalendarSession, ProfileBar[]>()

/** The distance and effort of each part; calculated once, when it is first drawn */
export function sessionShapeOf(session: CalendarSession): ProfileBar[] {
  let shape = shapes.get(session)
  if (!shape) {
    const { color } = session
    shape = isDone(session)
      ? activityShape(session.entry.raw, session.entry.intensity)
      : plannedShape(session.entry.details.trainTask)
    if (shape.length <= 1 || session.isRace) {
      shape = [
        { key: '0', grow: 1, height: shape[0]?.height ?? INTENSITY_HEIGHTS.unknown, color, rest: false },
      ]
    }
    shapes.set(session, shape)
  }
  return shape
}

/** One effort from beginning to end, as far as is known; races always count as such. */
export const hasEvenEffort = (session: CalendarSession): boolean => sessionShapeOf(session).length === 1
