/*
 * Turns the coach's draft of reported training into items, and the amounts typed for them into
 * numbers, faults and text. `readReportedActivities` checks the tool's result and drops items it
 * can't use. `draftedAmounts` then fills the two text fields, and `reportFault`, `summaryOf` and
 * `hintText` work from the item together with the current text of those fields. Strength sessions
 * take another path: their amounts come from the sets and the typed text is ignored. After
 * storing, `withRecordedValues` brings an item in line with its record.
 */
import { finiteNumberOrNull, isRecord, recordsIn, sumOf, trimmedText, trimmedTextOrNull } from '@/lib/checks'
import type { LoggedExercise, StrengthLogPayload, StrengthRecord, StrengthSet } from '@/lib/api/strength'
import { formatClock, formatHoursClock } from '@/lib/durations'
import { isDateKey, type DateKey } from '@/lib/time'
import { PACE_UNIT_SHORT, paceText } from '@/training/quantities'
import { strengthSetFault } from '@/training/strength/sets'
import { STRENGTH_KINDS } from '@/training/strength/category'
import type { ActivityEntry } from '@/training/entries/entries'
import { slashDate, weekdayName } from '@/training/format'
import type { ToolResult } from '../../process/tool-result'
import { parseTypedNumber } from '@/lib/typed-text'

/** Training that the runner told the coach about. It is only stored once the runner confirms it. */

interface KnownRecord {
  startTime: string
  distanceKm: number | null
  durationSeconds: number | null
}

/**
 * The draft's id stays on the `ReportedItem` around it.
 */
export type StrengthReport = Omit<StrengthLogPayload, 'draftId'>

export interface ReportedItem {
  draftId: string
  date: DateKey
  startTime: string
  activityType: string
  label: string
  distanceKm: number | null
  /**
   * For strength without a time of its own, this comes from the session's minutes: 20 become 1200.
   */
  durationSeconds: number | null
  /** The coach estimated the distance from the duration. */
  isEstimated: boolean
  note: string
  sameDay: readonly KnownRecord[]
  /**
   * Taken from the draft as it is, not worked out from `sameDay`.
   */
  looksDuplicate: boolean
  /**
   * Set for each item of the strength tool and null for those of the other one.
   */
  strength: StrengthReport | null
}

export interface ReportedActivities {
  /**
   * Has at least one item when it comes from `readReportedActivities`.
   */
  items: readonly ReportedItem[]
  conversationId: number | null
  attachmentId: number | null
}

// ---- What the coach drafted ----

const readSet = (set: Record<string, unknown>): StrengthSet => ({
  weightKg: finiteNumberOrNull(set.weightKg),
  reps: finiteNumberOrNull(set.reps),
  rpe: finiteNumberOrNull(set.rpe),
  durationSec: finiteNumberOrNull(set.durationSec),
  restSec: finiteNumberOrNull(set.restSec),
  distanceM: finiteNumberOrNull(set.distanceM),
  rounds: finiteNumberOrNull(set.rounds),
})

const readExercise = (exercise: Record<string, unknown>): LoggedExercise => ({
  exerciseId: trimmedTextOrNull(exercise.exerciseId),
  name: trimmedText(exercise.name),
  nameZh: trimmedTextOrNull(exercise.nameZh),
  target: trimmedTextOrNull(exercise.target),
  bodyPart: trimmedTextOrNull(exercise.bodyPart),
  equipment: trimmedTextOrNull(exercise.equipment),
  sets: recordsIn(exercise.sets).map(readSet),
})

/**
 * Both ends are allowed; null and anything below 1 are not.
 */
const isWithin = (value: number | null, most: number): value is number =>
  value !== null && value >= 1 && value <= most
/**
 * For the whole session, not for each exercise.
 */
const MAX_SETS = 40
/**
 * A set needs an amount of work. Weight, effort or rest alone don't make one, but a 0 does count
 * as given.
 */
const isDone = ({ reps, durationSec, distanceM, rounds }: StrengthSet) =>
  [reps, durationSec, distanceM, rounds].some((amount) => amount !== null)

/**
 * All or nothing: one exercise without a name or sets, or one set without an amount, refuses the
 * session, so that the runner never confirms a shortened version of it.
 */
function readStrength(value: unknown): StrengthReport | null {
  if (!isRecord(value) || !isDateKey(value.date)) return null
  const [title, kind] = [trimmedText(value.title), trimmedText(value.kind)]
  const [durationMin, rpe] = [finiteNumberOrNull(value.durationMin), finiteNumberOrNull(value.rpe)]
  const exercises = recordsIn(value.exercises).map(readExercise)
  const isSound =
    title &&
    STRENGTH_KINDS.some((known) => known === kind) &&
    exercises.length > 0 &&
    exercises.every(({ name, sets }) => name && sets.length && sets.every(isDone)) &&
    sumOf(exercises.map(({ sets }) => sets.length)) <= MAX_SETS
  if (!isSound || !isWithin(durationMin, 240) || !isWithin(rpe, 10)) return null
  const { date } = value
  const startTime = trimmedTextOrNull(value.startTime)
  return { date, startTime, title, kind, durationMin, rpe, note: trimmedTextOrNull(value.note), exercises }
}

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/**
 * Returns a list of one or none, so that `flatMap` drops unusable items and keeps the others.
 */
function readItem(item: Record<string, unknown>, isStrength: boolean): ReportedItem[] {
  const { draftId, date } = item
  if (typeof draftId !== 'string' || !draftId || !isDateKey(date)) return []
  const strength = isStrength ? readStrength(item.strengthSession) : null
  // Strength is stricter than other training: it needs a readable session and a UUID as the
  // draft's id, where others accept any text that isn't empty.
  if (isStrength && !(strength && UUID.test(draftId))) return []
  return [
    {
      draftId,
      date,
      startTime: trimmedText(item.startTime),
      activityType: trimmedText(item.activityType) || 'OTHER',
      label: trimmedText(item.label) || '训练',
      distanceKm: finiteNumberOrNull(item.distanceKm),
      durationSeconds: finiteNumberOrNull(item.durationSeconds) ?? (strength && strength.durationMin * 60),
      isEstimated: item.distanceEstimated === true,
      note: trimmedText(item.note),
      sameDay: recordsIn(item.sameDayRecords).map((record) => ({
        startTime: trimmedText(record.startTime),
        distanceKm: finiteNumberOrNull(record.distanceKm),
        durationSeconds: finiteNumberOrNull(record.durationSeconds),
      })),
      looksDuplicate: item.looksDuplicate === true,
      strength,
    },
  ]
}

/**
 * The tools whose drafts are read here, and whether their items must contain a strength session.
 */
const TOOLS: Readonly<Record<string, boolean>> = {
  proposeManualActivity: false,
  proposeStrengthConditioningActivity: true,
}

export function readReportedActivities({ record }: ToolResult, tool: string): ReportedActivities | null {
  if (!(tool in TOOLS) || record.status !== 'draft') return null
  const items = recordsIn(record.items).flatMap((item) => readItem(item, TOOLS[tool]!))
  const conversationId = finiteNumberOrNull(record.conversationId)
  return items.length
    ? { items, conversationId, attachmentId: finiteNumberOrNull(record.attachmentId) }
    : null
}

// ---- What the runner types ----

/** Minutes, or as on a clock: 25, 44:18, 1:05:00 */
export function parseTypedSeconds(text: string): number | null {
  // Chinese keyboards type the full-width colon.
  const typed = text.trim().replaceAll('：', ':')
  // Decimals are allowed: 0.5 is 30 seconds. What rounds to 0 becomes null, like unreadable text.
  if (/^\d+(\.\d+)?$/.test(typed)) return Math.round(Number(typed) * 60) || null
  // Two or three parts of at most two digits. The first may exceed 59, so 90:00 is 5400 seconds.
  if (!/^\d{1,2}(:\d{1,2}){1,2}$/.test(typed)) return null
  return typed.split(':').reduce((seconds, part) => seconds * 60 + Number(part), 0) || null
}

export function parseTypedKm(text: string): number | null {
  const km = parseTypedNumber(text)
  return Number.isFinite(km) && km > 0 ? km : null
}

/**
 * Also fills the field for the time, so `parseTypedSeconds` has to understand the result: 3000
 * gives 50, which is read as 3000 again. Only whole minutes below an hour lose the colon.
 */
export function durationText(seconds: number): string {
  if (seconds >= 3600) return formatHoursClock(seconds)
  return seconds % 60 ? formatClock(seconds) : String(seconds / 60)
}

export interface TypedAmounts {
  distance: string
  duration: string
}
/**
 * Both null and 0 leave the field empty, which `reportFault` treats as not filled in.
 */
export const draftedAmounts = ({ distanceKm, durationSeconds }: ReportedItem): TypedAmounts => ({
  distance: distanceKm ? String(distanceKm) : '',
  duration: durationSeconds ? durationText(durationSeconds) : '',
})

/** Takes the values of the stored record, which may have been corrected since. */
export function withRecordedValues(
  item: ReportedItem,
  { date, distanceKm, durationSeconds }: Pick<ActivityEntry, 'date' | 'distanceKm' | 'durationSeconds'>,
  log?: StrengthRecord,
): ReportedItem {
  // Strength sessions hold whole minutes: 2658 seconds become 44, and a missing time becomes 0.
  const durationMin = Math.round((durationSeconds ?? 0) / 60)
  const strength = item.strength && { ...item.strength, durationMin }
  // The distance remains an estimate only if the record still has the drafted one. Title and
  // exercises change only if a log is given.
  return {
    ...item,
    date,
    distanceKm,
    durationSeconds,
    isEstimated: item.isEstimated && distanceKm === item.distanceKm,
    strength: strength && log ? { ...strength, title: log.title, exercises: log.exercises } : strength,
  }
}

/** Why the session can't be stored; empty if it can. Unreadable amounts are refused: they would be stored as null. */
export function reportFault({ strength }: ReportedItem, { distance, duration }: TypedAmounts): string {
  // The first fault in the order of the exercises and their sets.
  if (strength)
    return strength.exercises.flatMap(({ sets }) => sets.map(strengthSetFault)).find(Boolean) ?? ''
  // Blank fields pass these two checks, so that one of them may stay empty; the last line refuses
  // two blank ones. A typed 0 is refused here, because it is read as null.
  if (duration.trim() && !parseTypedSeconds(duration)) return '时长格式：25 或 44:18'
  if (distance.trim() && !parseTypedKm(distance)) return '日期、时长或距离有误'
  return distance.trim() || duration.trim() ? '' : '时长和距离至少填一项'
}

// ---- In words ----

/** 3/9 周一 07:00 */
export const reportedStartText = ({ date, startTime }: ReportedItem): string =>
  [slashDate(date), weekdayName(date), startTime].filter(Boolean).join(' ')

/**
 * Compares text, not numbers: with a draft of 10, typing 10.0 ends the estimate, and typing 10
 * again restores it.
 */
export const isStillEstimated = (item: ReportedItem, { distance }: TypedAmounts): boolean =>
  item.isEstimated && distance === draftedAmounts(item).distance

/**
 * The unit is added only to a bare number of minutes; 44:18 and times from an hour on stand alone.
 */
const minutesText = (seconds: number) =>
  seconds % 60 || seconds >= 3600 ? durationText(seconds) : `${seconds / 60} 分钟`

export function summaryOf(item: ReportedItem, typed: TypedAmounts): string {
  const { strength, activityType } = item
  const [km, seconds] = [parseTypedKm(typed.distance), parseTypedSeconds(typed.duration)]
  if (strength) {
    const sets = sumOf(strength.exercises.map((exercise) => exercise.sets.length))
    return `${strength.durationMin} 分钟 · ${strength.exercises.length} 项动作 · ${sets} 组`
  }
  // A pace needs a run with both amounts; for other activities it is left out.
  const pace =
    activityType === 'RUN' && km && seconds
      ? paceText(seconds / km, { marks: 'closed', unit: PACE_UNIT_SHORT })
      : ''
  // Shows the number that was understood, so 9,5 appears as 9.5. Unreadable text is left out, as
  // if the field were blank.
  const distance = km ? `${isStillEstimated(item, typed) ? '约 ' : ''}${km} 公里` : ''
  return [distance, seconds && minutesText(seconds), pace].filter(Boolean).join(' · ')
}

export function hintText(item: ReportedItem, typed: TypedAmounts): string {
  if (item.strength) return '不计入跑步负荷'
  // Only a run with a readable distance and time escapes the note about the load. If the time of
  // an estimated run is cleared, both hints appear.
  const isRun =
    item.activityType === 'RUN' && parseTypedKm(typed.distance) && parseTypedSeconds(typed.duration)
  return [isStillEstimated(item, typed) && '距离按时长估算，可编辑', !isRun && '不计入负荷']
    .filter(Boolean)
    .join('；')
}

export function duplicateText({ sameDay }: ReportedItem): string {
  // Missing values are skipped, and a record without any disappears from the list. Distances keep
  // at most two decimals: 9.876 becomes 9.88.
  const records = sameDay.map(({ startTime, distanceKm, durationSeconds }) =>
    [
      startTime,
      distanceKm && `${Math.round(distanceKm * 100) / 100} 公里`,
      durationSeconds && `${Math.round(durationSeconds / 60)} 分钟`,
    ]
      .filter(Boolean)
      .join(' '),
  )
  return `当日已有相似记录：${records.filter(Boolean).join('；')}`
}
