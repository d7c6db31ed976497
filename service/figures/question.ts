import { addMonths, todayKey, type DateKey } from '../../src/lib/time.ts'
import { periodsIn, type Toward } from './periods.ts'
import { numberIn } from './words.ts'

/** What a question names: days, amounts, sessions. */

/** 星期三 and 礼拜三 are typed too. */
const ofWeek = (text: string) => text.replaceAll(/星期|礼拜/g, '周')

/** In the order in which they are named */
export const daysNamed = (question: string, today: DateKey, toward: Toward): DateKey[] =>
  periodsIn(ofWeek(question), today, toward).flatMap(({ from, of }) => (of === 'day' ? from : []))

export const withoutDays = (text: string): string =>
  periodsIn(ofWeek(text), todayKey())
    .filter(({ of }) => of === 'day')
    .reduceRight((rest, { at, end }) => rest.slice(0, at) + rest.slice(end), ofWeek(text))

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

const PARTS_OF_HOUR: Record<string, string> = { 半: '30', 一刻: '15', 三刻: '45' }
/** 40 in 七点四十 */
function minutesPast(told: string): string {
  const [tens, ones] = told.split('十')
  return (
    PARTS_OF_HOUR[told] ?? (ones === undefined ? told : `${numberIn(tens || '一')}${ones && numberIn(ones)}`)
  )
}

/** 06:00 in 早上六点, 18:30 in 晚上 6 点半, 07:40 in 七点四十 */
export function clockNamed(question: string): string | null {
  const [, part = '', told, past] =
    /(早上?|上午|中午|下午|傍晚|晚上?)?\s*(\d{1,2}|十[一二]?|[一二两三四五六七八九])\s*点(?:(半|[一三]刻|[0-5]\d|[二三四五]?十[一二三四五六七八九]?)(?!公里|米|组|个))?/.exec(
      question,
    ) ?? []
  if (!told) return null
  // 难一点, 早一点 name no hour; 改到一点 does.
  if (told === '一' && !past && /[^\s到成在是晚午]一点(?!钟)/.test(question)) return null
  const hour = numberIn(told)
  const isLate = /下午|傍晚|晚/.test(part) && hour < 12
  return `${String(isLate ? hour + 12 : hour).padStart(2, '0')}:${past ? minutesPast(past).padEnd(2, '0') : '00'}`
}

/** 6:45, too, where nothing else is told by the clock */
export const clockIn = (text: string): string | null =>
  /(?<!\d)\d{1,2}[:：][0-5]\d/.exec(text)?.[0].replace('：', ':').padStart(5, '0') ?? clockNamed(text)

/** Seconds in 320 of 目标 320, 1:23, 19:30, 三小时, 3 小时 30 分, 90 分钟, 破四 */
export function timeNamed(question: string): number | null {
  const [, first, second, third = 0] = /(\d+)[:：](\d\d)(?:[:：](\d\d))?/.exec(question) ?? []
  if (first && second) {
    const beginsWithHours = third || Number(first) <= 6
    const clock = beginsWithHours ? [first, second, third] : [0, first, second]
    return clock.reduce<number>((seconds, part) => seconds * 60 + Number(part), 0)
  }
  const [, hour, minute] =
    /(?:目标(?=\D{0,4}1)|(?:目标|[破进到])(?=\D{0,4}[2-5]))\D{0,4}([1-5])([0-5]\d)(?![\d.:：公米分])/.exec(
      question,
    ) ?? []
  if (hour && minute) return Number(hour) * 3600 + Number(minute) * 60
  const [, hours, more, rest] = /([1-6一二两三四五六])\s*个?小时\s*(半|(\d+)\s*分?)?/.exec(question) ?? []
  if (hours) return numberIn(hours) * 3600 + (more === '半' ? 30 : Number(rest ?? 0)) * 60
  const [, wholeHours] = /([1-6一二两三四五六])个半小时/.exec(question) ?? []
  if (wholeHours) return numberIn(wholeHours) * 3600 + 1800
  if (/半个?小时/.test(question)) return 1800
  const [, minutes] = /(\d+)\s*分钟/.exec(question) ?? []
  if (minutes) return Number(minutes) * 60
  const [, whole] = /[破进]\s*([2-6](?!\d)|[二三四五六])(?![十分])/.exec(question) ?? []
  return whole ? numberIn(whole) * 3600 : null
}

/** Seconds per kilometre in 5 分半配速 and 配速 5:30 */
export function paceNamed(question: string): number | null {
  const clock = String.raw`(\d)\s*(?:[:：](\d\d)|分(半|\d\d)?)`
  const told = new RegExp(`${clock}\\s*的?配速|配速(?:[改定设]?[成到为])?\\s*${clock}`)
    .exec(question)
    ?.slice(1)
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

const REMEMBER =
  /^(请|帮我|给我|你|能不能|能|可以|那么?|就)*(要)?(备注(?:一下)?|以后提醒我|记住|记一下|记下来?|记着|记得|别忘了)[，,：:\s]*/

/** 我不吃胶，你记住 */
const REMEMBER_THAT =
  /[，,\s]*(请|帮我|你|要)*(记住|记一下|记下来?|记着|记上|别忘了?)(了|啊|哦|吧|一下)*[。！!.]*$/

/** 小越 in 别叫我林越 叫我小越就行 */
export const nickTold = (question: string): string | null =>
  /(?<!别|不要|不用)叫我(?!什么|啥)(\p{Script=Han}{1,4}?|[a-z]{2,12})(就行|就好|就可以|好了|吧)?[了啊呀。！!]*$/iu.exec(
    question.trim(),
  )?.[1] ?? null

/** 周三晚上不能跑; null where nothing follows */
export const factTold = (question: string): string | null =>
  question
    .trim()
    .replace(REMEMBER, '')
    .replace(REMEMBER_THAT, '')
    .replace(/^(能不能|可不可以|可以|行不行)/, '')
    .replace(/^我的?(?![妈爸老们家媳])/, '')
    .replace(/[吗么]?[。！!.？?]*$/, '') || null
