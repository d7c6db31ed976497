/*
 * Reads a runner's question by pattern alone: dates, amounts, durations, race distances, a quoted
 * name or a fact to remember. The functions keep no state between calls, and whatever depends on
 * the calendar takes today as an argument. One shared pattern both finds day names and strips
 * them, so the two agree on what counts as a day. Where nothing matches, the readers of a single
 * value give null and the day reader an empty list.
 */
import {
  addMonths,
  daysBetween,
  mondayOf,
  shiftDateKey,
  weekdayIndex,
  type DateKey,
} from '../../src/lib/time.ts'

/** What a question names: days, amounts, sessions. */

const DAYS_FROM_TODAY: Record<string, number> = {
  大前天: -3,
  前天: -2,
  昨天: -1,
  昨晚: -1,
  今天: 0,
  今早: 0,
  今晚: 0,
  明天: 1,
  明早: 1,
  大后天: 3,
  后天: 2,
}
const WEEKS_FROM_THIS: Record<string, number> = { 上上: -2, 上: -1, 这: 0, 本: 0, 下: 1 }
const WEEKDAYS = ['一', '二', '三', '四', '五', '六', '日']

/**
 * The g flag is required by matchAll and replaceAll, which both start from the beginning; exec or
 * test on this shared pattern would carry lastIndex over to the next question.
 */
const NAMED_DAY = new RegExp(
  [
    String.raw`(?<date>\d{4}-\d\d-\d\d)`,
    String.raw`(?<month>\d{1,2})\s*月\s*(?<day>\d{1,2})\s*[日号]`,
    `(?<near>${Object.keys(DAYS_FROM_TODAY).join('|')})`,
    `(?<week>上上|上|这|本|下)?个?(?:周|星期|礼拜)(?<weekday>[一二三四五六日天])`,
  ].join('|'),
  'g',
)

/** The nearest day of that name: of the coming week, or of the one behind */
function nearestWeekday(weekday: number, today: DateKey, isBehind: boolean): DateKey {
  // Always 0 to 6, so today's own weekday stays today in both directions. On a Wednesday, 周一 gives
  // (0 - 2 + 7) % 7 = 5 days ahead, or 5 - 7 = -2 when looking behind.
  const ahead = (weekday - weekdayIndex(today) + 7) % 7
  return shiftDateKey(today, isBehind && ahead ? ahead - 7 : ahead)
}

function dayOfYear(month: string, day: string, today: DateKey): DateKey {
  const sameYear = `${today.slice(0, 4)}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  const distance = daysBetween(today, sameYear)
  // Beyond about half a year the neighbouring year is nearer: on 2025-12-20, 1月5日 first lies 349
  // days back and so becomes 2026-01-05.
  if (Math.abs(distance) <= 183) return sameYear
  return `${Number(today.slice(0, 4)) - Math.sign(distance)}${sameYear.slice(4)}`
}

/** In the order in which they are named */
export const daysNamed = (question: string, today: DateKey, toward: 'past' | 'future'): DateKey[] =>
  [...question.matchAll(NAMED_DAY)].map(({ groups }) => {
    const { date, month, day, near, week, weekday } = groups!
    if (date) return date
    if (month) return dayOfYear(month, day!, today)
    if (near) return shiftDateKey(today, DAYS_FROM_TODAY[near]!)
    const place = WEEKDAYS.indexOf(weekday === '天' ? '日' : weekday!)
    if (!week) return nearestWeekday(place, today, toward === 'past')
    return shiftDateKey(mondayOf(today), WEEKS_FROM_THIS[week]! * 7 + place)
  })

export const withoutDays = (text: string): string => text.replaceAll(NAMED_DAY, '')

/** This one, unless it says 上个月 */
export const monthNamed = (question: string, today: DateKey): string =>
  addMonths(today.slice(0, 7), /上个?月/.test(question) ? -1 : 0)

/** 「江湾公园晨跑」 */
export const nameQuoted = (question: string): string | null => /「([^」]+)」/.exec(question)?.[1] ?? null

/** 8 公里, 40 分钟 */
export function amountNamed(question: string): string | null {
  const [, amount, unit] = /(\d+(?:\.\d+)?)\s*(公里|千米|km|分钟)/i.exec(question) ?? []
  return amount ? `${amount} ${unit === '分钟' ? unit : '公里'}` : null
}

const NUMBERS = ['', '一', '二', '三', '四', '五', '六']
const numberIn = (text: string) => (text === '两' ? 2 : Number(text) || NUMBERS.indexOf(text))

/** Seconds in 1:23, 19:30, 三小时, 3 小时 30 分, 90 分钟, 破四 */
export function timeNamed(question: string): number | null {
  const [, first, second, third = 0] = /(\d+)[:：](\d\d)(?:[:：](\d\d))?/.exec(question) ?? []
  if (first && second) {
    // 1:23 is hours and minutes, 4980 seconds, but 19:30 is minutes and seconds, 1170. A third
    // part of 00 still counts as given, being a non-empty string.
    const beginsWithHours = third || Number(first) <= 6
    const clock = beginsWithHours ? [first, second, third] : [0, first, second]
    return clock.reduce<number>((seconds, part) => seconds * 60 + Number(part), 0)
  }
  // Tried before bare minutes, or 3 小时 30 分钟 would come out as 30 minutes.
  const [, hours, more, rest] = /([1-6一二两三四五六])\s*个?小时\s*(半|(\d+)\s*分?)?/.exec(question) ?? []
  if (hours) return numberIn(hours) * 3600 + (more === '半' ? 30 : Number(rest ?? 0)) * 60
  const [, minutes] = /(\d+)\s*分钟/.exec(question) ?? []
  if (minutes) return Number(minutes) * 60
  const [, whole] = /[破进]\s*([2-6二三四五六])(?![\d十分])/.exec(question) ?? []
  return whole ? numberIn(whole) * 3600 : null
}

/** Kilometres of the race that it names */
export function raceNamed(question: string): number | null {
  if (/半马|半程/.test(question)) return 21.0975
  // Must follow the half, since 半程马拉松 contains 马拉松 as well.
  if (/马拉松|全马|破/.test(question)) return 42.195
  const [, km] = /\b(5|10)\s*(公里|k)/i.exec(question) ?? []
  return km ? Number(km) : null
}

const REMEMBER = /^(请|帮我|你)*(要)?(记住|记一下|记下|记着|记得|别忘了)[，,：:\s]*/

/** 周三晚上不能跑; null where nothing follows */
export const factTold = (question: string): string | null =>
  question
    .trim()
    .replace(REMEMBER, '')
    .replace(/^我/, '')
    .replace(/[。！!.]+$/, '') || null
