import { sumOf } from '@/lib/checks'
import { formatSignatureDate, SIGNATURE_SERIES_COLORS, SIGNATURE_TONE_COLORS } from '../frame/format'
import { numberIn, recordsIn, textIn, type Fields } from '../frame/record'

/** A year of running: in figures, month by month, its best moments, and the routes that were run most often */

const toneColor = (tone: unknown) => SIGNATURE_TONE_COLORS[textIn(tone)]

export function readYear(data: Fields) {
  const months = recordsIn(data.months).flatMap(({ month, km }) => {
    const number = numberIn(month)
    return number === undefined ? [] : [{ month: number, km: numberIn(km) ?? 0 }]
  })
  return {
    stats: recordsIn(data.stats).map(({ label, value, sub, tone }) => ({
      label: textIn(label),
      value: textIn(value),
      sub: textIn(sub),
      color: toneColor(tone),
    })),
    months,
    km: sumOf(months.map(({ km }) => km)),
    moments: recordsIn(data.moments).map(({ date, what, note, tone }) => ({
      day: formatSignatureDate(textIn(date)),
      what: textIn(what),
      note: textIn(note),
      color: toneColor(tone),
    })),
    routes: recordsIn(data.routes).map(({ name, count, km }, index) => ({
      name: textIn(name),
      count: numberIn(count) ?? 0,
      km: numberIn(km) ?? 0,
      color: SIGNATURE_SERIES_COLORS[index % SIGNATURE_SERIES_COLORS.length]!,
    })),
  }
}

export type Year = ReturnType<typeof readYear>

/** Variables of the theme, by season; winter begins in December. */
const SEASONS = ['--intensity-recovery', '--metric-speed', '--intensity-threshold', '--intensity-interval']
export const seasonColor = (month: number) => SEASONS[Math.floor((month % 12) / 3)]!

/** The index of the month with the most kilometres, or of the first of several; -1 if `months` is empty */
export function bestMonth(months: Year['months']): number {
  const most = Math.max(...months.map(({ km }) => km))
  return months.findIndex(({ km }) => km === most)
}
