/*
 * Keeps a training week as seven day records, changes it press by press, describes it in text and
 * turns it into the day part of the request. A matrix is built from simple day choices or read
 * from storage, and each press returns a new one. The rule shared by all of this is that a resting
 * morning means a resting afternoon. The press functions and readDay maintain it, and
 * trainingDaysOf and profileOf rely on it when they look at the morning alone.
 */
import type { PlanDayProfile } from '@/lib/api/generated-plans'
import { isRecord } from '@/lib/checks'
import { WEEKDAY_SHORT_LABELS } from '@/lib/time'

/** What each weekday holds: a session in the morning, perhaps another in the afternoon, and their limits. */

/** Monday first */
export const WEEKDAYS = [1, 2, 3, 4, 5, 6, 7] as const
/** 周二、周四 */
export const weekdayNames = (days: readonly number[]) =>
  days.map((day) => `周${WEEKDAY_SHORT_LABELS[day - 1]}`).join('、')

/**
 * The order is the order of presses, and the first value is what readDay falls back on. This holds
 * for AFTERNOONS as well.
 */
const MORNINGS = ['rest', 'easy', 'quality', 'lsd'] as const
const AFTERNOONS = ['rest', 'easy', 'quality'] as const
const VENUES = ['any', 'track', 'treadmill', 'road', 'trail', 'gym'] as const
export type SlotKind = (typeof MORNINGS)[number]
export type Venue = (typeof VENUES)[number]

export interface MatrixDay {
  /** `rest` makes the whole day a rest day. */
  am: SlotKind
  pm: (typeof AFTERNOONS)[number]
  /** Between the two sessions */
  gapHours: number
  venue: Venue
  maxDurationMin: number | null
}
/**
 * Has an entry for each weekday from 1 to 7; the lookups with `!` depend on that.
 */
export type DayMatrix = Readonly<Record<number, MatrixDay>>

const GAP = { usual: 7, min: 2, max: 18 }
/**
 * The same object can stand for several days, so it has to be copied before a change, never
 * altered in place.
 */
const REST: MatrixDay = { am: 'rest', pm: 'rest', gapHours: GAP.usual, venue: 'any', maxDurationMin: null }

const matrixOf = (dayOf: (weekday: number) => MatrixDay): DayMatrix =>
  Object.fromEntries(WEEKDAYS.map((weekday) => [weekday, dayOf(weekday)]))

// ---- Which days, if the runner only says how many ----

/** For one to seven days a week */
export const USUAL_WEEKDAYS = [
  [7],
  [3, 7],
  [2, 4, 7],
  [2, 4, 6, 7],
  [2, 3, 4, 6, 7],
  [2, 3, 4, 5, 6, 7],
  [1, 2, 3, 4, 5, 6, 7],
]

export function matrixFromDays(
  weekdays: readonly number[],
  qualityWeekdays: readonly number[],
  count: number,
): DayMatrix {
  // The count matters only without named days and must then be 1 to 7, since other values have no
  // row in the table.
  const days = weekdays.length ? weekdays : USUAL_WEEKDAYS[count - 1]!
  return matrixOf((weekday) => {
    if (!days.includes(weekday)) return REST
    // A hard day becomes a hard morning; the afternoon stays at rest.
    return { ...REST, am: qualityWeekdays.includes(weekday) ? 'quality' : 'easy' }
  })
}

// ---- What a press does ----

const after = <Kind>(kinds: readonly Kind[], kind: Kind): Kind =>
  kinds[(kinds.indexOf(kind) + 1) % kinds.length]!

export function cycleSlot(matrix: DayMatrix, weekday: number, slot: 'am' | 'pm'): DayMatrix {
  const day = matrix[weekday]!
  return { ...matrix, [weekday]: slot === 'am' ? withNextMorning(day) : withNextAfternoon(day) }
}

function withNextMorning(day: MatrixDay): MatrixDay {
  const am = after(MORNINGS, day.am)
  // After `lsd` comes `rest`, which clears the afternoon, venue and time limit. Only the gap is
  // kept for when the day is used again.
  return am === 'rest' ? { ...REST, gapHours: day.gapHours } : { ...day, am }
}

function withNextAfternoon(day: MatrixDay): MatrixDay {
  const pm = after(AFTERNOONS, day.pm)
  // An afternoon session on a rest day would break the rule about mornings, so the morning becomes
  // easy. It stays easy when the afternoon later returns to rest.
  return { ...day, pm, am: pm !== 'rest' && day.am === 'rest' ? 'easy' : day.am }
}

export const roundGapHours = (hours: number) =>
  Math.min(GAP.max, Math.max(GAP.min, Math.round(hours * 2) / 2))

// ---- The week in figures and text ----

export const hasTwoSessions = ({ pm }: MatrixDay) => pm !== 'rest'
export const isDoubleThreshold = ({ am, pm }: MatrixDay) => am === 'quality' && pm === 'quality'

export const trainingDaysOf = (matrix: DayMatrix) =>
  WEEKDAYS.filter((weekday) => matrix[weekday]!.am !== 'rest')
export const qualityDaysOf = (matrix: DayMatrix) =>
  WEEKDAYS.filter((weekday) => matrix[weekday]!.am === 'quality' || matrix[weekday]!.pm === 'quality')

/** 5 天 · 7 练（2 天两练） */
export function matrixText(matrix: DayMatrix): string {
  const days = trainingDaysOf(matrix)
  const twice = days.filter((weekday) => hasTwoSessions(matrix[weekday]!)).length
  return `${days.length} 天 · ${days.length + twice} 练${twice ? `（${twice} 天两练）` : ''}`
}

/** Hours since a session, and the percentage of the muscles' glycogen that is back by then */
const GLYCOGEN = [
  [2, 18],
  [3, 26],
  [4, 33],
  [5, 40],
  [6, 46],
  [7, 52],
  [8, 57],
  [10, 66],
  [12, 74],
  [14, 79],
  [16, 83],
  [18, 87],
] as const

function glycogenBack(hours: number): number {
  // At least 1, so that there is a row before it even for 2 hours, which match the first row. The
  // table covers the same 2 to 18 hours as GAP.
  const next = Math.max(
    1,
    GLYCOGEN.findIndex(([at]) => at >= hours),
  )
  const [[from, low], [to, high]] = [GLYCOGEN[next - 1]!, GLYCOGEN[next]!]
  // Interpolates between the two rows: 9 hours lie halfway between 57 and 66, which gives 61.5 and
  // is rounded to 62.
  return Math.round(low + ((hours - from) / (to - from)) * (high - low))
}

/** What the gap between two sessions of a day means */
export function gapText(gapHours: number): string {
  const back = `糖原约补回 ${glycogenBack(gapHours)}%`
  // 4.5 and 10.5 belong to the outer ranges, so in half-hour steps the middle text covers 5 to 10.
  if (gapHours <= 4.5) return `间隔 ${gapHours}h（极短窗）：${back}，残余应激高，第二练更易飘高。`
  if (gapHours >= 10.5) return `间隔 ${gapHours}h（偏长窗）：${back}，留意第二练收尾别影响夜间深睡。`
  return `间隔 ${gapHours}h（协同窗）：${back}，血乳酸已回落且不挤占夜间深睡。`
}

// ---- The request, and the stored week ----

function tagsOf({ am, pm }: MatrixDay): string[] {
  if (am === 'quality' && pm === 'quality') return ['DOUBLE_THRESHOLD']
  // An easy afternoon after a long morning adds no tag; only a hard one does.
  if (am === 'lsd') return pm === 'quality' ? ['LSD', 'QUALITY'] : ['LSD']
  return [am === 'quality' || pm === 'quality' ? 'QUALITY' : 'EASY']
}

function profileOf(day: MatrixDay): PlanDayProfile {
  if (day.am === 'rest') return { trainable: false, maxSessions: 0 }
  // Gap, venue and time limit are sent only where they say something: the gap needs two sessions,
  // and `any` or null means no restriction.
  return {
    trainable: true,
    maxSessions: hasTwoSessions(day) ? 2 : 1,
    preferredTags: tagsOf(day),
    ...(hasTwoSessions(day) && { interSessionGapHours: day.gapHours }),
    ...(day.venue !== 'any' && { venue: day.venue }),
    ...(day.maxDurationMin && { maxDurationMin: day.maxDurationMin }),
  }
}

export const matrixPayload = (matrix: DayMatrix) => ({
  weeklyTrainableDays: trainingDaysOf(matrix).length,
  availableWeekdays: trainingDaysOf(matrix),
  qualityWeekdays: qualityDaysOf(matrix),
  dayProfiles: Object.fromEntries(WEEKDAYS.map((weekday) => [weekday, profileOf(matrix[weekday]!)])),
})

/**
 * Unlike its namesake in the criteria, this one falls back on the first value, so an unreadable
 * morning becomes a rest day.
 */
const oneOf = <Value>(values: readonly Value[], value: unknown): Value =>
  values.find((one) => one === value) ?? values[0]!

function readDay(stored: unknown): MatrixDay {
  const day = isRecord(stored) ? stored : {}
  const am = oneOf(MORNINGS, day.am)
  // A gap outside the range is replaced by 7, not clamped: 20 becomes 7. Rounding comes first, so
  // 1.8 becomes 2 and is kept.
  const gap = typeof day.gapHours === 'number' ? Math.round(day.gapHours * 2) / 2 : GAP.usual
  // Text such as "45" is accepted; null turns into 0 and a missing value into NaN, and both end up
  // as no limit.
  const minutes = Number(day.maxDurationMin)
  return {
    am,
    pm: am === 'rest' ? 'rest' : oneOf(AFTERNOONS, day.pm),
    gapHours: gap >= GAP.min && gap <= GAP.max ? gap : GAP.usual,
    venue: oneOf(VENUES, day.venue),
    maxDurationMin: am !== 'rest' && Number.isInteger(minutes) && minutes > 0 ? minutes : null,
  }
}

export const readMatrix = (stored: unknown): DayMatrix | undefined =>
  isRecord(stored) ? matrixOf((weekday) => readDay(stored[weekday])) : undefined
