import { sumOf } from '../../src/lib/checks.ts'
import { formatClockWithUnit } from '../../src/lib/durations.ts'
import { daysBetween, type DateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { coverageDateText } from '../../src/training/stamina/coverage.ts'

/** Turns figures and days into text, and some texts into figures. */

type MaybeNumber = number | null | undefined

/** 5:05/公里; empty if there is no pace */
export const paceText = (secondsPerKm: MaybeNumber): string =>
  secondsPerKm && Number.isFinite(secondsPerKm) ? formatClockWithUnit(secondsPerKm, '公里') : ''

/** The middle of 4'49–5'16 */
export function secondsPerKm(range: string): number {
  const paces = [...range.matchAll(/(\d+)[':](\d\d)/g)].map((told) => Number(told[1]) * 60 + Number(told[2]))
  return sumOf(paces) / paces.length
}

/** One decimal, none for a whole number: 12.2, 8 */
export const shortNumber = (value: number): string => String(Math.round(value * 10) / 10)

const NEAR_DAYS: Record<number, string> = { [-1]: '昨天', 0: '今天', 1: '明天' }

const HALF_YEAR = 182

/** 昨天, 周三 within a week, 12 月 3 日; with the year only if that differs and the day is at least half a year away */
export function dayText(day: DateKey, today: DateKey): string {
  const distance = daysBetween(today, day)
  if (Math.abs(distance) < 7) return NEAR_DAYS[distance] ?? weekdayName(day)
  return coverageDateText(day, Math.abs(distance) < HALF_YEAR ? day : today)
}

/** 12 月 25 日 周五 */
export const dateText = (day: DateKey): string => `${coverageDateText(day, day)} ${weekdayName(day)}`

const HAN = String.raw`\p{Script=Han}`
const LATIN = '[0-9A-Za-z]'
const SEAM = new RegExp(`(?<=${HAN})(?=${LATIN})|(?<=${LATIN})(?=${HAN})`, 'gu')
/** Puts a space between Chinese and a digit or letter: 跑了 10.2 公里 */
export const spaceMixedText = (text: string): string => text.replaceAll(SEAM, ' ')

export const tableOf = (head: readonly string[], rows: readonly (readonly (string | number)[])[]): string =>
  [head, head.map(() => '---'), ...rows].map((cells) => `| ${cells.join(' | ')} |`).join('\n')

const NUMBERS = ['', '一', '二', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二']
/** 十二 is 12, and 几 counts as 3. */
export function numberIn(text = ''): number {
  if (text === '两') return 2
  return text === '几' ? 3 : Number(text) || NUMBERS.indexOf(text)
}
