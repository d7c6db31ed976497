import { todayKey, type DateKey } from '../../src/lib/time.ts'
import { periodsIn, type PastOrFuture } from './periods.ts'
import { numberIn } from './words.ts'

/** Finds what a text names, such as days, amounts and times. */

/** 星期三 and 礼拜三 become 周三. */
const ofWeek = (text: string) => text.replaceAll(/星期|礼拜/g, '周')

/** Single days, in the order in which they are named */
export const daysNamed = (question: string, today: DateKey, toward: PastOrFuture): DateKey[] =>
  periodsIn(ofWeek(question), today, toward).flatMap(({ from, of }) => (of === 'day' ? from : []))

export const withoutDays = (text: string): string =>
  periodsIn(ofWeek(text), todayKey())
    .filter(({ of }) => of === 'day')
    .reduceRight((rest, { at, end }) => rest.slice(0, at) + rest.slice(end), ofWeek(text))

/** The first text in 「」 */
export const nameQuoted = (question: string): string | null => /「([^」]+)」/.exec(question)?.[1] ?? null

/** 06:00 in 早上六点, 18:30 in 晚上 6 点半 */
export function clockNamed(question: string): string | null {
  const [, part = '', hourText, half] =
    /(早上?|上午|中午|下午|傍晚|晚上?)?\s*(\d{1,2}|十[一二]?|[一二三四五六七八九])\s*点(半)?/.exec(
      question,
    ) ?? []
  if (!hourText) return null
  const hour = numberIn(hourText)
  const isLate = /下午|傍晚|晚/.test(part) && hour < 12
  return `${String(isLate ? hour + 12 : hour).padStart(2, '0')}:${half ? '30' : '00'}`
}

/** Seconds in 目标 320 (3:20 hours), 1:23, 19:30, 三小时, 3 小时 30 分, 90 分钟, 破四 */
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
  if (/半个?小时/.test(question)) return 1800
  const [, minutes] = /(\d+)\s*分钟/.exec(question) ?? []
  if (minutes) return Number(minutes) * 60
  const [, whole] = /[破进]\s*([2-6二三四五六])(?![\d十分])/.exec(question) ?? []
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

/** The note that follows 【存为教练笔记】; null if none does, as in 【存为教练笔记】请整理 */
export function noteIn(question: string): string | null {
  const text = question.replace(/^.*?教练笔记】?[：:\s]*/, '').trim()
  return text && !/^(请|帮|把|存|整理)/.test(text) ? text : null
}

const REMEMBER = /^(请|帮我|你)*(要)?(记住|记一下|记下来?|记着|记得|别忘了)[，,：:\s]*/

/** 周三晚上不能跑 in 记住我周三晚上不能跑; null if nothing is left */
export const factToRemember = (question: string): string | null =>
  question
    .trim()
    .replace(REMEMBER, '')
    .replace(/^(能不能|可不可以|可以|行不行)/, '')
    .replace(/^我/, '')
    .replace(/[。！!.]+$/, '') || null
