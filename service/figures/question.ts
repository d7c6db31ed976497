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
  const ahead = (weekday - weekdayIndex(today) + 7) % 7
  return shiftDateKey(today, isBehind && ahead ? ahead - 7 : ahead)
}

function dayOfYear(month: string, day: string, today: DateKey): DateKey {
  const sameYear = `${today.slice(0, 4)}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  const distance = daysBetween(today, sameYear)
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

/** This one and the last, as far as they are named and in that order; by default this one */
export function monthsNamed(question: string, today: DateKey): string[] {
  const named = [...question.matchAll(/([上这本])个?月/g)].map(([, which]) => (which === '上' ? -1 : 0))
  return [...new Set(named.length ? named : [0])].map((months) => addMonths(today.slice(0, 7), months))
}

/** 「江湾公园晨跑」 */
export const nameQuoted = (question: string): string | null => /「([^」]+)」/.exec(question)?.[1] ?? null

/** 8 公里, 40 分钟 */
export function amountNamed(question: string): string | null {
  const [, amount, unit] = /(\d+(?:\.\d+)?)\s*(公里|千米|km|分钟)/i.exec(question) ?? []
  return amount ? `${amount} ${unit === '分钟' ? unit : '公里'}` : null
}

const NUMBERS = ['', '一', '二', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二']
export const numberIn = (text: string) => (text === '两' ? 2 : Number(text) || NUMBERS.indexOf(text))

/** 06:00 in 早上六点, 18:30 in 晚上 6 点半 */
export function clockNamed(question: string): string | null {
  const [, part = '', told, half] =
    /(早上?|上午|中午|下午|傍晚|晚上?)?\s*(\d{1,2}|十[一二]?|[一二三四五六七八九])\s*点(半)?/.exec(
      question,
    ) ?? []
  if (!told) return null
  const hour = numberIn(told)
  const isLate = /下午|傍晚|晚/.test(part) && hour < 12
  return `${String(isLate ? hour + 12 : hour).padStart(2, '0')}:${half ? '30' : '00'}`
}

/** Seconds in 1:23, 19:30, 三小时, 3 小时 30 分, 90 分钟, 破四 */
export function timeNamed(question: string): number | null {
  const [, first, second, third = 0] = /(\d+)[:：](\d\d)(?:[:：](\d\d))?/.exec(question) ?? []
  if (first && second) {
    const beginsWithHours = third || Number(first) <= 6
    const clock = beginsWithHours ? [first, second, third] : [0, first, second]
    return clock.reduce<number>((seconds, part) => seconds * 60 + Number(part), 0)
  }
  const [, hours, more, rest] = /([1-6一二两三四五六])\s*个?小时\s*(半|(\d+)\s*分?)?/.exec(question) ?? []
  if (hours) return numberIn(hours) * 3600 + (more === '半' ? 30 : Number(rest ?? 0)) * 60
  if (/半个?小时/.test(question)) return 1800
  const [, minutes] = /(\d+)\s*分钟/.exec(question) ?? []
  if (minutes) return Number(minutes) * 60
  const [, whole] = /[破进]\s*([2-6二三四五六])(?![\d十分])/.exec(question) ?? []
  return whole ? numberIn(whole) * 3600 : null
}

/** Seconds per kilometre in 5 分半配速 and 配速 5:30 */
export function paceNamed(question: string): number | null {
  const clock = String.raw`(\d)\s*(?:[:：](\d\d)|分(半|\d\d)?)`
  const told = new RegExp(`${clock}\\s*的?配速|配速\\s*${clock}`).exec(question)?.slice(1)
  const [minutes, ...rest] = told?.filter(Boolean) ?? []
  return minutes ? Number(minutes) * 60 + (rest[0] === '半' ? 30 : Number(rest[0] ?? 0)) : null
}

/** Kilometres of the race that it names */
export function raceNamed(question: string): number | null {
  if (/半马|半程/.test(question)) return 21.0975
  if (/马拉松|全马|破/.test(question)) return 42.195
  const [, km] = /\b(5|10)\s*(公里|k)/i.exec(question) ?? []
  return km ? Number(km) : null
}

/** What stands after 【存为教练笔记】, unless it only asks to keep what was said */
export function noteTold(question: string): string | null {
  const text = question.replace(/^.*教练笔记】?[：:\s]*/, '').trim()
  return text && !/^(请|帮|把|存|整理)/.test(text) ? text : null
}

const REMEMBER = /^(请|帮我|你)*(要)?(记住|记一下|记下来?|记着|记得|别忘了)[，,：:\s]*/

/** 周三晚上不能跑; null where nothing follows */
export const factTold = (question: string): string | null =>
  question
    .trim()
    .replace(REMEMBER, '')
    .replace(/^我/, '')
    .replace(/[。！!.]+$/, '') || null
