import { formatClockWithUnit } from '../../src/lib/durations.ts'
import { daysBetween, type DateKey } from '../../src/lib/time.ts'
import { weekdayName } from '../../src/training/format.ts'
import { coverageDateText } from '../../src/training/stamina/coverage.ts'

/** Figures as the coach speaks them */

type MaybeNumber = number | null | undefined

/** 5:05/公里; empty where nobody moved */
export const paceText = (secondsPerKm: MaybeNumber): string =>
  secondsPerKm && Number.isFinite(secondsPerKm) ? formatClockWithUnit(secondsPerKm, '公里') : ''

/** One decimal, none for a whole number: 12.2, 8 */
export const shortNumber = (value: number): string => String(Math.round(value * 10) / 10)

const NEAR_DAYS: Record<number, string> = { [-1]: '昨天', 0: '今天', 1: '明天' }

const HALF_YEAR = 182

/** 昨天, 周三 within a week, 12 月 3 日; in January December needs no year */
export function dayText(day: DateKey, today: DateKey): string {
  const distance = daysBetween(today, day)
  if (Math.abs(distance) < 7) return NEAR_DAYS[distance] ?? weekdayName(day)
  return coverageDateText(day, Math.abs(distance) < HALF_YEAR ? day : today)
}

/** 12 月 25 日 周五 */
export const dateText = (day: DateKey): string => `${coverageDateText(day, day)} ${weekdayName(day)}`

export const tableOf = (head: readonly string[], rows: readonly (readonly (string | number)[])[]): string =>
  [head, head.map(() => '---'), ...rows].map((cells) => `| ${cells.join(' | ')} |`).join('\n')
