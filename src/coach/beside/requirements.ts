/*
 * Reads a race date, a race distance and the training days per week out of free text. Each has its
 * own finder, which collects every distinct candidate; a value counts only if exactly one is left,
 * so a contradiction in one leaves the others intact. The result can then be tested for
 * completeness or turned into a short line of text.
 */
import { daysBetween, isDateKey, monthDayInSentence, shiftDateKey, type DateKey } from '@/lib/time'

/** What the runner has said about the plan that they want; only what is clear and without contradiction */
export interface PlanRequirements {
  /**
   * From today up to `LONGEST_AHEAD` days later
   */
  raceDate?: DateKey
  raceProject?: string
  weeklyTrainableDays?: number
}

const LONGEST_AHEAD = 365

/**
 * The character before a number must not be a digit or a point, so 15km and 1.5km aren't 5 km. No
 * letter or digit may follow the unit. Both names of a marathon share one pattern, so using both
 * is no contradiction.
 */
const RACE_PROJECT_PATTERNS: readonly (readonly [project: string, pattern: RegExp])[] = [
  ['800 米', /(?:^|[^\d.])800\s*(?:米|m)(?![a-z\d])/i],
  ['1500 米', /(?:^|[^\d.])1500\s*(?:米|m)(?![a-z\d])/i],
  ['5 公里', /(?:^|[^\d.])5\s*(?:公里|km)(?![a-z\d])/i],
  ['10 公里', /(?:^|[^\d.])10\s*(?:公里|km)(?![a-z\d])/i],
  ['半程马拉松', /半程马拉松|半马/],
  ['全程马拉松', /全程马拉松|全马/],
]

/**
 * Shifting by 0 days must give the same key back, which rules out days that the month doesn't
 * have, such as 2026-02-29.
 */
function dateKeyOf(year: number, month: number, day: number): DateKey | null {
  const key = [year, String(month).padStart(2, '0'), String(day).padStart(2, '0')].join('-')
  return isDateKey(key) && shiftDateKey(key, 0) === key ? key : null
}

/**
 * Keys are padded with zeros, so comparing them as text compares the dates. Today itself still
 * counts as this year's.
 */
function nextOccurrenceOf(month: number, day: number, today: DateKey): DateKey | null {
  const year = Number(today.slice(0, 4))
  const key = dateKeyOf(year, month, day)
  return key && key < today ? dateKeyOf(year + 1, month, day) : key
}

/** Read first, so that the 3月5日 in 2027年3月5日 isn't taken for another date. */
const WHOLE_DATES = [
  /(^|\D)(\d{4})\s*[-/.]\s*(\d{1,2})\s*[-/.]\s*(\d{1,2})(?!\d)/g,
  /(^|\D)(\d{4})\s*年\s*(\d{1,2})\s*月\s*(\d{1,2})\s*[日号]?/g,
]
const MONTH_AND_DAY = /(^|\D)(\d{1,2})\s*月\s*(\d{1,2})\s*[日号]?/g
/**
 * Neither side may touch another digit, slash, point or hyphen, so no pair is cut out of a longer
 * chain such as 1-2-3.
 */
const TWO_NUMBERS = /(^|[^\d/.-])(\d{1,2})\s*[-/]\s*(\d{1,2})(?![\d/.-])/g
/** In 3-4 节 and 疼 4/10, the two numbers aren't a date. */
const COUNTED = /^\s*(?:公里|千米|km|米|m|分|小时|周|天|次|组|个|节|年|圈|人|点|岁|级|%)/i
const SCORED = /(?:[疼痛酸累]|体感|RPE)\s*$/i

function findRaceDates(text: string, today: DateKey): ReadonlySet<DateKey> {
  const found = new Set<DateKey>()
  // A null key gets −1 and is dropped like a day in the past.
  const take = (key: DateKey | null) => {
    const ahead = key ? daysBetween(today, key) : -1
    if (key && ahead >= 0 && ahead <= LONGEST_AHEAD) found.add(key)
  }
  let rest = text
  const read = (pattern: RegExp, dateOf: (...numbers: [number, number, number]) => DateKey | null) => {
    // What has been read is blanked out, even if `take` refused it, so that later patterns can't
    // read parts of it again. `before` is put back, as it belongs to the text in front.
    rest = rest.replace(pattern, (match: string, before: string, ...parts: string[]) => {
      // After the groups, `replace` also passes the offset and the whole text. With only month and
      // day, the third number is the offset, which the callback ignores.
      take(dateOf(...(parts.slice(0, 3).map(Number) as [number, number, number])))
      return before + ' '.repeat(match.length - before.length)
    })
  }
  for (const pattern of WHOLE_DATES) read(pattern, dateKeyOf)
  read(MONTH_AND_DAY, (month, day) => nextOccurrenceOf(month, day, today))
  for (const match of rest.matchAll(TWO_NUMBERS)) {
    const [whole, before = '', month, day] = match
    const isCounted = COUNTED.test(rest.slice(match.index + whole.length))
    // The match has swallowed the character before the numbers, so it is added again: in 疼4/10 it
    // is the 疼 that decides.
    const isScored = SCORED.test(rest.slice(0, match.index) + before)
    if (!isCounted && !isScored) take(nextOccurrenceOf(Number(month), Number(day), today))
  }
  return found
}

/**
 * These patterns must stay without the `g` flag: with it, `test` would remember its position from
 * one text to the next.
 */
const findRaceProjects = (text: string) =>
  RACE_PROJECT_PATTERNS.flatMap(([project, pattern]) => (pattern.test(text) ? project : []))

const WEEKLY_DAYS = /(?:每|一)(?:周|星期)\s*(?:可以练|能练|能训练|训练|练|排)?\s*(\d{1,2})\s*天/g
/**
 * Impossible counts are dropped before the comparison, so 8 days next to 4 days gives 4 and no
 * contradiction.
 */
const findWeeklyDays = (text: string) =>
  new Set(
    [...text.matchAll(WEEKLY_DAYS)].map(([, days]) => Number(days)).filter((days) => days >= 1 && days <= 7),
  )

/** The only value; undefined if there are none or several */
function only<Value>(found: Iterable<Value>): Value | undefined {
  // A set holds a repeated value once, so saying the same thing twice still leaves a single one.
  const [first, second] = found
  return second === undefined ? first : undefined
}

export function extractPlanRequirements(text: string, today: DateKey): PlanRequirements {
  const requirements: PlanRequirements = {
    raceDate: only(findRaceDates(text, today)),
    raceProject: only(findRaceProjects(text)),
    weeklyTrainableDays: only(findWeeklyDays(text)),
  }
  // Unknown values are left out as keys, so if nothing is clear the result is an empty object.
  return Object.fromEntries(Object.entries(requirements).filter(([, value]) => value !== undefined))
}

/**
 * The number of training days is optional.
 */
export const hasPlanRequirements = ({ raceDate, raceProject }: PlanRequirements) =>
  Boolean(raceDate && raceProject)

export const planRequirementsSummary = ({ raceDate, raceProject, weeklyTrainableDays }: PlanRequirements) =>
  [
    raceDate && monthDayInSentence(raceDate),
    raceProject,
    weeklyTrainableDays && `每周 ${weeklyTrainableDays} 天`,
  ]
    .filter(Boolean)
    .join(' · ')
