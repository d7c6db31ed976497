/*
 * Turns stored race records into forms made mostly of text, sorts them, and turns them back into
 * records for saving. Reading accepts several spellings of a key and puts unknown values in
 * `extra`; writing starts from `extra` and uses a single spelling, so unknown values survive an
 * edit. The distance comes from its own field or else from the race type, and the selected option,
 * the expected target and the checks build on it. The functions keep no state and leave the forms
 * they are given unchanged.
 */
import { daysBetween, isDateKey, shiftDateKey, type DateKey } from '@/lib/time'
import { isRecord } from '@/lib/checks'
import { parseTypedNumber, toHalfWidth } from '@/lib/typed-text'
import { padTimePart } from '../inputs/time-parts'

/** The races a runner trains for: stored records, the form that edits them, their order, countdown and checks */

export type RaceCategory = 'ROAD' | 'TRACK' | 'TRAIL'
type StoredRecord = Record<string, unknown>

/**
 * Numbers are kept as typed text too, so that half-written or invalid input stays in the form
 * until the checks name it.
 */
export interface RaceGoalForm {
  targetRaceName: string
  /**
   * Either has the form YYYY-MM-DD or is empty; `storedDate` keeps what couldn't be read.
   */
  targetRaceDate: DateKey | ''
  /** As stored, so that an unreadable date is not lost */
  storedDate: string
  raceType: string
  /**
   * Fields joined by colons: 3:30:00 as a time, 4:30 as a pace per kilometre. `targetMode` says
   * which.
   */
  targetResult: string
  scheduledTime: string
  targetMode: 'time' | 'pace'
  distanceKm: string
  /**
   * Empty until a category is chosen; `raceCategoryOf` then derives one from the race type.
   */
  raceCategory: RaceCategory | ''
  elevationGainM: string
  elevationLossM: string
  customType: boolean
  /** Other values that are stored with the goal */
  extra: StoredRecord
}

export const RACE_CATEGORIES: readonly { value: RaceCategory; label: string }[] = [
  { value: 'ROAD', label: '路跑' },
  { value: 'TRACK', label: '场地' },
  { value: 'TRAIL', label: '越野跑' },
]
/**
 * A stored type that isn't in this list is marked as `customType`.
 */
export const QUICK_RACE_TYPES: readonly string[] = ['全程马拉松', '半程马拉松', '10 公里', '5 公里', '越野赛']

const option = (value: string, label: string, km: number) => ({ value, label, km })
/**
 * `km` is compared exactly with a goal's distance, so it has to be the very number that
 * `raceGoalDistanceKm` returns: 800 / 1000 on both sides for 800米.
 */
export const RACE_DISTANCE_OPTIONS: Record<RaceCategory, readonly ReturnType<typeof option>[]> = {
  ROAD: [
    option('marathon', '全程马拉松', 42.195),
    option('half', '半程马拉松', 21.0975),
    ...[10, 5, 3, 1].map((km) => option(String(km), `${km}km`, km)),
  ],
  TRACK: [20_000, 10_000, 5000, 3000, 1500, 1000, 800].map((metres) =>
    option(String(metres), `${metres}米`, metres / 1000),
  ),
  TRAIL: [10, 15, 20, 30, 40, 50, 60, 70, 100, 168].map((km) => option(String(km), `${km}k`, km)),
}

/** The first key with a value wins. */
export const RACE_GOAL_FIELD_ALIASES = {
  name: ['targetRaceName', 'target_race_name', 'raceName', 'race_name'],
  date: ['targetRaceDate', 'target_race_date', 'raceDate', 'race_date'],
  type: ['raceType', 'race_type', 'event'],
  result: ['targetResult', 'target_result'],
} as const
/**
 * Everything the form has a field for, in all spellings. A key left out here would land in `extra`
 * and be saved again beside the form's value, so a new form field also needs its key added.
 */
export const KNOWN_RACE_GOAL_KEYS: ReadonlySet<string> = new Set([
  ...Object.values(RACE_GOAL_FIELD_ALIASES).flat(),
  'scheduledTime',
  'targetMode',
  'distanceKm',
  'raceCategory',
  'elevationGainM',
  'elevationLossM',
])

/**
 * Built anew on each call, so that no two forms share one `extra` object.
 */
export const emptyRaceGoal = (): RaceGoalForm => ({
  targetRaceName: '',
  targetRaceDate: '',
  storedDate: '',
  raceType: '',
  targetResult: '',
  scheduledTime: '',
  targetMode: 'time',
  distanceKm: '',
  raceCategory: '',
  elevationGainM: '',
  elevationLossM: '',
  customType: false,
  extra: {},
})

// ---- Reading what is stored ----

export const asRecordList = (value: unknown): StoredRecord[] =>
  Array.isArray(value) ? value.filter(isRecord) : isRecord(value) ? [value] : []

/**
 * Blank text counts as missing and the next key is tried, but a number wins even if it is 0. Other
 * kinds of value are skipped.
 */
export function firstTextOf(record: StoredRecord, keys: readonly string[]): string {
  for (const key of keys) {
    const value = record[key]
    if (typeof value === 'number') return String(value)
    if (typeof value === 'string' && value.trim()) return value.trim()
  }
  return ''
}

/** The day of a date or date-time text. Only its form is checked, not whether the day exists. */
export function normalizeRaceDate(value: unknown): DateKey | '' {
  if (typeof value !== 'string') return ''
  // Ten characters are the date part: 2026-10-18T07:30:00 gives 2026-10-18.
  const day = value.trim().slice(0, 10)
  return /^\d{4}-\d{2}-\d{2}$/.test(day) ? day : ''
}

/**
 * Anything missing or of the wrong kind becomes an empty field or the default, never an error. For
 * example, `event: '半马'` is read as the race type and marked as custom, and an unknown category
 * becomes empty.
 */
export function raceGoalFormRow(stored: StoredRecord): RaceGoalForm {
  const { name, date, type, result } = RACE_GOAL_FIELD_ALIASES
  const storedDate = firstTextOf(stored, date)
  const raceType = firstTextOf(stored, type)
  const category = firstTextOf(stored, ['raceCategory'])
  return {
    targetRaceName: firstTextOf(stored, name),
    targetRaceDate: normalizeRaceDate(storedDate),
    storedDate,
    raceType,
    targetResult: firstTextOf(stored, result),
    scheduledTime: firstTextOf(stored, ['scheduledTime']),
    targetMode: stored.targetMode === 'pace' ? 'pace' : 'time',
    distanceKm: firstTextOf(stored, ['distanceKm']),
    raceCategory: RACE_CATEGORIES.find(({ value }) => value === category)?.value ?? '',
    elevationGainM: firstTextOf(stored, ['elevationGainM']),
    elevationLossM: firstTextOf(stored, ['elevationLossM']),
    customType: raceType !== '' && !QUICK_RACE_TYPES.includes(raceType),
    extra: Object.fromEntries(
      Object.entries(stored).filter(
        ([key, value]) =>
          !KNOWN_RACE_GOAL_KEYS.has(key) && value !== null && value !== undefined && value !== '',
      ),
    ),
  }
}

export const raceGoalsFromProfile = (stored: unknown, today: DateKey) =>
  sortRaceGoals(asRecordList(stored).map(raceGoalFormRow), today)

/** 0 today or later, 1 without a date, 2 past */
export function raceGoalStatusGroup({ targetRaceDate }: RaceGoalForm, today: DateKey): 0 | 1 | 2 {
  // This has to come first: an empty text sorts before every date and would count as past.
  if (!targetRaceDate) return 1
  // Year, month and day have fixed widths, so comparing the texts compares the dates.
  return targetRaceDate >= today ? 0 : 2
}

export function sortRaceGoals(goals: readonly RaceGoalForm[], today: DateKey): RaceGoalForm[] {
  // Sorts a copy, because `sort` would reorder the caller's array.
  return [...goals].sort((a, b) => {
    const group = raceGoalStatusGroup(a, today)
    const groupOrder = group - raceGoalStatusGroup(b, today)
    // Within a group `groupOrder` is 0 here. Undated races and those on the same day thus count as
    // equal, and the stable sort keeps their stored order.
    if (groupOrder || group === 1 || a.targetRaceDate === b.targetRaceDate) return groupOrder
    const earlierFirst = a.targetRaceDate < b.targetRaceDate ? -1 : 1
    // Coming races run from the nearest on, past ones from the latest back.
    return group === 0 ? earlierFirst : -earlierFirst
  })
}

// ---- Writing goals back ----

export function isBlankRaceGoal(goal: RaceGoalForm): boolean {
  const texts = [goal.targetRaceName, goal.targetRaceDate, goal.storedDate, goal.raceType, goal.targetResult]
  // A goal with something in `extra`, such as its id, isn't blank even if all its texts are empty.
  return texts.every((text) => !text.trim()) && Object.keys(goal.extra).length === 0
}

export function setTrimmed(record: StoredRecord, key: string, text: string) {
  // Blank text leaves the key out of the record instead of storing an empty value.
  if (text.trim()) record[key] = text.trim()
}

/**
 * Null, not an empty list, if no goal is left to store.
 */
export function raceGoalsPayload(goals: readonly RaceGoalForm[]): StoredRecord[] | null {
  const written = goals.filter((goal) => !isBlankRaceGoal(goal)).map(storedRaceGoal)
  return written.length ? written : null
}

function storedRaceGoal(goal: RaceGoalForm): StoredRecord {
  // A copy, so that writing the fields below doesn't change the form's own `extra`.
  const stored = { ...goal.extra }
  setTrimmed(stored, 'targetRaceName', goal.targetRaceName)
  // A picked date replaces the stored one; without it the unreadable text is written back as it
  // was.
  setTrimmed(stored, 'targetRaceDate', goal.targetRaceDate || goal.storedDate)
  setTrimmed(stored, 'raceType', goal.raceType)
  setTrimmed(stored, 'targetResult', goal.targetResult)
  setTrimmed(stored, 'scheduledTime', goal.scheduledTime)
  // Reading takes a missing mode as `time`, so that one is only written out for goals with
  // `planRace`.
  if (goal.targetMode === 'pace' || goal.extra.planRace) stored.targetMode = goal.targetMode
  for (const key of ['distanceKm', 'elevationGainM', 'elevationLossM'] as const) {
    const typed = parseTypedNumber(goal[key])
    // Text that isn't a number is stored as it is, so that it isn't lost.
    if (goal[key].trim()) stored[key] = Number.isFinite(typed) ? typed : goal[key]
  }
  // Only a chosen category is stored, not the one derived from the race type.
  if (goal.raceCategory) stored.raceCategory = goal.raceCategory
  return stored
}

// ---- Countdown, distance and target ----

export interface RaceCountdown {
  status: 'today' | 'past' | 'upcoming' | 'unknown'
  label: string
  /**
   * Negative for a past race. It is 0 for an unknown date as well as for today, so `status` has to
   * tell the two apart.
   */
  days: number
}

/**
 * 10 days give 1 week and 3 days, 14 give 2 weeks without a rest, and fewer than 7 give nothing.
 */
export function weeksDaysText(days: number): string {
  const weeks = Math.floor(days / 7)
  if (weeks === 0) return ''
  return `（约 ${weeks} 周${days % 7 ? ` ${days % 7} 天` : ''}）`
}

export function raceCountdown(raceDate: string, today: string): RaceCountdown {
  if (!isDateKey(raceDate) || !isDateKey(today)) return { status: 'unknown', label: '', days: 0 }
  // Counted from today to the race, so days ahead are positive.
  const days = daysBetween(today, raceDate)
  if (days === 0) return { status: 'today', label: '就是今天', days }
  if (days < 0) return { status: 'past', label: `已结束 ${-days} 天`, days }
  return { status: 'upcoming', label: `还有 ${days} 天${weeksDaysText(days)}`, days }
}

/** Kilometres from the distance field, NaN if that isn't a number; if it is empty, from the race type, or null */
export function raceGoalDistanceKm({ distanceKm, raceType }: RaceGoalForm): number | null {
  // Typed text comes before the race type even if it is no number. The NaN lets
  // `raceDistanceFault` tell an invalid distance from a missing one, which is null.
  if (distanceKm.trim()) return parseTypedNumber(distanceKm)
  // Digits typed in full width, as in １０ 公里, would not match the pattern below.
  const type = toHalfWidth(raceType).trim()
  if (/半马|半程马拉松/.test(type)) return 21.0975
  // 马拉松 has to be the whole text, since a name like 马拉松赛 doesn't say which distance is run.
  if (/全马|全程马拉松/.test(type) || type === '马拉松') return 42.195
  // A unit ends where the word ends: 50 mile is not 50 metres.
  const read = /(\d{1,9}(?:\.\d{1,9})?)\s{0,9}(公里|千米|米|(?:km|k|m)(?![a-z]))/i.exec(type)
  if (!read) return null
  const amount = Number(read[1])
  // Only metres are divided: 5000m becomes 5, while 25k stays 25.
  return ['米', 'm'].includes(read[2]!.toLowerCase()) ? amount / 1000 : amount
}

/**
 * A chosen category wins, then trail words, then signs of a track; whatever is left is a road
 * race.
 */
export function raceCategoryOf(goal: RaceGoalForm): RaceCategory {
  if (goal.raceCategory) return goal.raceCategory
  const type = goal.raceType
  if (/越野|trail/i.test(type)) return 'TRAIL'
  // A number in metres suggests a track, unless kilometres are named too. In 10km the `m` follows
  // no digit, so that stays a road race.
  const isTrack = /场地|\d\s*(?:米|m(?![a-z]))/i.test(type) && !/公里|千米/.test(type)
  return isTrack ? 'TRACK' : 'ROAD'
}

/** The chosen distance option, `custom`, or '' when there is none yet. */
export function raceDistanceSelection(goal: RaceGoalForm): string {
  // The runner's choice of custom holds even if the distance equals one on the list.
  if (goal.extra.distanceSelection === 'custom') return 'custom'
  const km = raceGoalDistanceKm(goal)
  // Only the options of the goal's own category count: 5 km is `5` on the road but `5000` on the
  // track.
  const known = RACE_DISTANCE_OPTIONS[raceCategoryOf(goal)].find((choice) => choice.km === km)
  if (known) return known.value
  // An unreadable distance is NaN, not null, and so also leads to custom, where it can be
  // corrected.
  return km !== null || goal.raceType ? 'custom' : ''
}

/**
 * Converted before the split, so that colons typed in full width separate the fields too.
 */
const targetFields = ({ targetResult }: RaceGoalForm) => toHalfWidth(targetResult).trim().split(':')

/**
 * 0 stands for a missing or unreadable target. Otherwise each field moves the total up by a factor
 * of 60: 3:30:00 gives (3 × 60 + 30) × 60 = 12,600.
 */
export function targetResultSeconds(goal: RaceGoalForm): number {
  const fields = targetFields(goal)
  if (fields.length < 2 || !fields.every((field) => /^\d+(\.\d+)?$/.test(field))) return 0
  return fields.reduce((total, field) => total * 60 + Number(field), 0)
}

/** Minutes and seconds; with three parts hours, minutes and seconds */
function splitSeconds(total: number, parts: 2 | 3): number[] {
  // Rounding to hundredths removes the tiny errors that a remainder of a decimal number can carry.
  const seconds = Math.round((total % 60) * 100) / 100
  return parts === 2
    ? [Math.floor(total / 60), seconds]
    : [Math.floor(total / 3600), Math.floor((total % 3600) / 60), seconds]
}

export const targetResultParts = (goal: RaceGoalForm): number[] =>
  splitSeconds(targetResultSeconds(goal), goal.targetMode === 'pace' ? 2 : 3)

/** For runners without a forecast; seconds per kilometre */
const USUAL_PACE = 360

/** The likely time or pace at which the wheels of an unset target begin; zeros without a distance */
export function expectedTargetParts(goal: RaceGoalForm, forecast: number | null): number[] {
  const km = raceGoalDistanceKm(goal)
  // Written as a negation so that null, NaN and 0 all end here. An unset target then gives zeros.
  if (!(km! > 0)) return targetResultParts(goal)
  // The forecast is for the whole race, so the usual pace is multiplied by the distance: 10 km
  // give 3600 seconds.
  const seconds = forecast ?? km! * USUAL_PACE
  // A forecast of 11,091 seconds for 42.195 km is about 262.9 per kilometre, so the wheels start
  // at 4 and 23.
  if (goal.targetMode === 'pace') return splitSeconds(Math.round(seconds / km!), 2)
  // Under an hour the start is rounded to ten seconds, from then on to a full minute: 11,091
  // becomes 11,100, or 3, 5 and 0.
  const roundTo = seconds < 3600 ? 10 : 60
  return splitSeconds(Math.round(seconds / roundTo) * roundTo, 3)
}

/**
 * The first part stays unpadded, so 3, 5 and 9.5 become 3:05:09.5.
 */
export const joinTimeParts = (parts: readonly number[]) =>
  parts.map((part, index) => (index === 0 ? String(part) : padTimePart(String(part)))).join(':')

// ---- Checks ----

const isRealDay = (key: string) => isDateKey(key) && shiftDateKey(key, 0) === key

/**
 * An empty field is fine, as elevation is optional. NaN fails both comparisons, so text that isn't
 * a number is refused.
 */
const isElevation = (text: string) => {
  const metres = parseTypedNumber(text)
  return !text.trim() || (metres >= 0 && metres <= 100_000)
}

/** Why the distance is invalid, to be shown at its field; '' if it is valid or missing */
export function raceDistanceFault(goal: RaceGoalForm): string {
  // Null passes here, since a missing distance has its own messages in `raceGoalFault`. The
  // negation also catches NaN.
  const km = raceGoalDistanceKm(goal)
  return km !== null && !(km > 0 && km <= 1000) ? '比赛距离无效' : ''
}
export const elevationFault = (text: string) => (isElevation(text) ? '' : '爬升/下降需在 0–100000 米')

function targetMistake(goal: RaceGoalForm): string {
  const fields = targetFields(goal)
  const most = goal.targetMode === 'pace' ? 2 : 3
  // A pace has exactly two fields, a time two or three. The first may go past 59, as in 90:00, but
  // later ones may not, so 4:60 is refused.
  const isWellFormed =
    fields.length >= 2 &&
    fields.length <= most &&
    fields.every((field, index) => /^\d+(\.\d{1,2})?$/.test(field) && (index === 0 || Number(field) < 60))
  if (!isWellFormed) return '目标时间或配速无效'
  // Only summed after the form check, because unreadable fields would also add up to 0.
  const total = targetResultSeconds(goal)
  return total > 0 && total <= 604_800 ? '' : '目标时间或配速须大于 0'
}

export interface RaceGoalFault {
  field: 'date' | 'time' | 'distance' | 'custom' | 'gain' | 'loss' | 'target' | 'name'
  text: string
}

/** The first reason why a goal can't be saved, and the field that corrects it; null if there is none. */
export function raceGoalFault(goal: RaceGoalForm): RaceGoalFault | null {
  const type = goal.raceType.trim()
  const hasDistance = raceGoalDistanceKm(goal) !== null
  // The fault is shown where the distance is being entered: at the custom field, or else at the
  // list.
  const distanceField = raceDistanceSelection(goal) === 'custom' ? 'custom' : 'distance'
  const tooLong = '名称和距离限 100 字内'
  const isTime = !goal.scheduledTime || /^([01]\d|2[0-3]):[0-5]\d$/.test(goal.scheduledTime)
  // An empty target isn't checked, since a race needs none.
  const target = goal.targetResult.trim() && targetMistake(goal)
  // A time only says how fast to run once the distance is known; a pace does so by itself.
  const isTimeOverNothing = goal.targetResult.trim() && goal.targetMode === 'time' && !hasDistance
  // The order decides which message is shown when several things are wrong. The fault functions
  // return an empty text if all is well, so their result serves both as the condition and as the
  // message. The date check also refuses days that don't exist, such as 2027-02-30.
  const checks: [isWrong: unknown, field: RaceGoalFault['field'], text: string][] = [
    [!isRealDay(goal.targetRaceDate), 'date', '请选择比赛日期'],
    [!type, distanceField, '请选择比赛距离'],
    [type.length > 100, distanceField, tooLong],
    [goal.targetRaceName.trim().length > 100, 'name', tooLong],
    [!isTime, 'time', '出发时间无效'],
    [raceDistanceFault(goal), distanceField, raceDistanceFault(goal)],
    [goal.raceCategory && !hasDistance, distanceField, '请填写比赛距离'],
    [elevationFault(goal.elevationGainM), 'gain', elevationFault(goal.elevationGainM)],
    [elevationFault(goal.elevationLossM), 'loss', elevationFault(goal.elevationLossM)],
    [target, 'target', target],
    [isTimeOverNothing, distanceField, '请补充比赛距离'],
  ]
  // Without a fault the empty array leaves both names undefined, and the result is null.
  const [, field, text] = checks.find(([isWrong]) => isWrong) ?? []
  return field && text ? { field, text } : null
}

/**
 * An empty text means that the goal can be saved.
 */
export const validateRaceGoal = (goal: RaceGoalForm): string => raceGoalFault(goal)?.text ?? ''
