/*
 * Converts finish times and paces between typed text, separate parts, seconds and wheel values.
 * Text is made half-width and split into parts; arithmetic runs on seconds, and one helper splits
 * whole seconds into parts again, without hours for a pace. Wheel values follow the columns of a
 * spec, whose ranges decide whether a time can be shown. An unset time is empty parts or empty
 * text, and stepping, splitting seconds and reading the wheels turn zero into that as well.
 */
import { toHalfWidth } from '@/lib/typed-text'
import type { WheelSpec } from './wheels'

/** A finish time or pace in parts; those that aren't set are empty. */
export interface TimeParts {
  /**
   * Text rather than a number, so that an empty field differs from a typed 0.
   */
  hours: string
  minutes: string
  /** May carry hundredths, such as 12.25 */
  seconds: string
}
export type TimeMode = 'duration' | 'pace'
/**
 * Follows the keys of the table, so a new row there is an allowed distance at once.
 */
export type RaceTimeDistance = keyof typeof RACE_TIME_WHEELS

type TimeColumnKey = 'hours' | 'minutes' | 'seconds' | 'hundredths'
interface TimeWheelColumn {
  key: TimeColumnKey
  label: string
  /**
   * Both limits are included: 0 to 59 gives 60 options.
   */
  min: number
  max: number
}
export interface TimeWheelSpec {
  mode: TimeMode
  columns: readonly TimeWheelColumn[]
  /** Shown when the value is empty or out of range */
  start: string
}

const hours = (min: number, max: number): TimeWheelColumn => ({ key: 'hours', label: '时', min, max })
const minutes = (min: number, max: number): TimeWheelColumn => ({ key: 'minutes', label: '分', min, max })
const seconds: TimeWheelColumn = { key: 'seconds', label: '秒', min: 0, max: 59 }
const hundredths: TimeWheelColumn = { key: 'hundredths', label: '百分秒', min: 0, max: 99 }
const timeWheel = (start: string, ...columns: TimeWheelColumn[]): TimeWheelSpec => ({
  mode: 'duration',
  columns,
  start,
})

/**
 * Each start has to fit its own columns, because timeWheelIndices falls back on it without
 * checking it again. The 5k start of 28:00, for example, lies within 10 to 99 minutes.
 */
export const RACE_TIME_WHEELS = {
  '100m': timeWheel('0:00:15', minutes(0, 1), seconds, hundredths),
  '200m': timeWheel('0:00:35', minutes(0, 2), seconds, hundredths),
  '400m': timeWheel('0:01:20', minutes(0, 4), seconds, hundredths),
  '800m': timeWheel('0:03:00', minutes(1, 8), seconds, hundredths),
  '1000m': timeWheel('0:04:00', minutes(1, 10), seconds, hundredths),
  '1500m': timeWheel('0:06:30', minutes(2, 15), seconds, hundredths),
  '5k': timeWheel('0:28:00', minutes(10, 99), seconds),
  '10k': timeWheel('0:58:00', hours(0, 2), minutes(0, 59), seconds),
  halfMarathon: timeWheel('2:10:00', hours(0, 5), minutes(0, 59), seconds),
  marathon: timeWheel('4:30:00', hours(1, 9), minutes(0, 59), seconds),
} as const

/**
 * Has to match the rows with a hundredths column, since allowsHundredths reads this list and not
 * the columns.
 */
export const SHORT_RACE_DISTANCES = ['100m', '200m', '400m', '800m', '1000m', '1500m'] as const
/** How long a stepper is held before it repeats */
export const STEPPER_HOLD_DELAY_MS = 400
/** The number of slow repeats before the fast ones */
export const STEPPER_SLOW_REPEATS = 12

/**
 * Without a distance a duration may have hundredths; a pace may not.
 */
export const allowsHundredths = (mode: TimeMode, distance?: string) =>
  mode === 'duration' && (!distance || (SHORT_RACE_DISTANCES as readonly string[]).includes(distance))

export function timeWheelSpec(mode: TimeMode, distance?: string, hideHours = false): TimeWheelSpec {
  if (mode === 'pace') return { mode, columns: [minutes(2, 11), seconds], start: '5:30' }
  // A known distance brings its own columns, so `hideHours` matters only for a duration without
  // one.
  if (distance && distance in RACE_TIME_WHEELS) return RACE_TIME_WHEELS[distance as RaceTimeDistance]
  return hideHours
    ? timeWheel('0:25:00', minutes(0, 99), seconds)
    : timeWheel('1:00:00', hours(0, 9), minutes(0, 59), seconds)
}

// ---- Cleaning what is typed ----

export const digitsOnly = (value: unknown, length = 2) =>
  toHalfWidth(String(value ?? ''))
    .replaceAll(/\D/g, '')
    .slice(0, length)

/**
 * With a maximum of 59, "75" gives "59" and "07" gives "7". Empty input stays empty instead of
 * becoming 0.
 */
export function clampedDigits(value: unknown, max: number): string {
  const digits = digitsOnly(value)
  return digits && String(Math.min(Number(digits), max))
}

export function secondsFieldText(value: unknown, withFraction: boolean): string {
  const text = toHalfWidth(String(value ?? '')).replaceAll(/[^\d.]/g, '')
  const point = text.indexOf('.')
  if (!withFraction || point < 0) return clampedDigits(text, 59)
  const fraction = text.slice(point + 1).replaceAll('.', '')
  // "7." keeps its point so that typing can go on, ".5" becomes "0.5", and "7.456" is cut to
  // "7.45".
  return `${clampedDigits(text.slice(0, point), 59) || '0'}.${fraction.slice(0, 2)}`
}

/** `.25` of 12.25; empty without a point */
export const fractionSuffix = (text: string) => (text.includes('.') ? text.slice(text.indexOf('.')) : '')

// ---- Between texts, parts and seconds ----

const noParts = (): TimeParts => ({ hours: '', minutes: '', seconds: '' })
/**
 * "05" becomes "5", and an empty text stays empty.
 */
const plain = (digits: string) => digits && String(Number(digits))

/** Reads 1:05:30, 45:30 or digits alone: hhmmss, mmss or seconds. */
export function parseTimeParts(typed: string): TimeParts {
  const text = toHalfWidth(typed)
  const fields = text.split(':')
  if (fields.length === 3) {
    const [first, second, third] = fields
    return {
      hours: digitsOnly(first, 3),
      minutes: clampedDigits(second, 59),
      seconds: clampedDigits(third, 59),
    }
  }
  // Minutes aren't limited to 59 when no hours are given: 125:30 stays 125 minutes.
  if (fields.length === 2) {
    return { hours: '', minutes: digitsOnly(fields[0], 3), seconds: clampedDigits(fields[1], 59) }
  }
  if (fields.length !== 1 || !/^\d+$/.test(text)) return noParts()
  const last = text.slice(-2)
  const middle = text.slice(-4, -2)
  // "13000" splits into 1, 30 and 00. Both lower fields have to be below 60, or the digits are
  // tried as minutes and seconds: "17530" is 175:30.
  if (text.length >= 5 && Number(middle) < 60 && Number(last) < 60) {
    return { hours: plain(text.slice(0, -4)), minutes: plain(middle), seconds: plain(last) }
  }
  if (text.length >= 3 && Number(last) < 60) {
    return { hours: '', minutes: plain(text.slice(0, -2)), seconds: plain(last) }
  }
  // What fits neither form is a number of seconds, so "90" gives 1:30.
  return secondsToTimeParts(Number(text))
}

export function splitTimeText(typed: string, withFraction: boolean): TimeParts {
  const text = toHalfWidth(typed).trim()
  if (!text) return noParts()
  // The fraction is taken off first, because parseTimeParts reads no hundredths. It is put back on
  // the seconds: "12.25" is parsed as 12 and then gets .25.
  const fraction = withFraction ? /^(.*\d)\.(\d+)$/.exec(text) : null
  const parts = parseTimeParts(fraction?.[1] ?? text)
  if (fraction && parts.seconds) parts.seconds += `.${fraction[2]!.slice(0, 2)}`
  return parts
}

/**
 * Expects whole seconds. 4599 gives 1, 76 - 60 = 16 and 39; as a pace the hour isn't split off, so
 * it gives 76 and 39.
 */
function partsOf(whole: number, mode: TimeMode): TimeParts {
  const fullHours = mode === 'pace' ? 0 : Math.floor(whole / 3600)
  return {
    hours: fullHours ? String(fullHours) : '',
    minutes: String(Math.floor(whole / 60) - fullHours * 60),
    seconds: String(whole % 60),
  }
}

export const secondsToTimeParts = (total: number): TimeParts =>
  Number.isFinite(total) && total > 0 ? partsOf(Math.round(total), 'duration') : noParts()

/**
 * Pads only the whole part: "5.2" becomes "05.2", and an empty text "00".
 */
export function padTimePart(text: string): string {
  const [whole = '', ...fraction] = text.split('.')
  const padded = (whole || '0').padStart(2, '0')
  return fraction.length ? `${padded}.${fraction.join('.')}` : padded
}

export function timePartsText(parts: TimeParts, mode: TimeMode): string {
  // A point with nothing after it, as secondsFieldText leaves it during typing, is dropped.
  const wholeSeconds = parts.seconds.replace(/\.$/, '')
  if (!parts.hours && !parts.minutes && !wholeSeconds) return ''
  return mode === 'pace'
    ? `${parts.minutes || '0'}:${padTimePart(wholeSeconds)}`
    : `${parts.hours || '0'}:${padTimePart(parts.minutes)}:${padTimePart(wholeSeconds)}`
}

/**
 * Empty parts count as 0. A pace ignores its hours, and parts that are no numbers give 0 rather
 * than NaN.
 */
export function timePartsSeconds(parts: TimeParts, mode: TimeMode): number {
  const total =
    (mode === 'pace' ? 0 : Number(parts.hours) * 3600) + Number(parts.minutes) * 60 + Number(parts.seconds)
  return Number.isFinite(total) ? total : 0
}

/** 3:05:09, 40:58, 12.25; 0:40:58 if `withHours` */
export function formatTimeText(
  text: string,
  mode: TimeMode,
  withFraction: boolean,
  withHours = false,
): string {
  const parts = splitTimeText(text, withFraction)
  if (!parts.hours && !parts.minutes && !parts.seconds) return ''
  if (mode !== 'pace' && (withHours || Number(parts.hours) > 0)) {
    return `${Number(parts.hours)}:${padTimePart(parts.minutes)}:${padTimePart(parts.seconds)}`
  }
  // A pace has its minutes even if they are 0, whereas a duration below a minute is only its
  // seconds.
  if (mode === 'pace' || Number(parts.minutes) > 0) {
    return `${Number(parts.minutes)}:${padTimePart(parts.seconds)}`
  }
  return parts.seconds
}

/** Adds seconds; if the result is zero or less, all parts are empty. Hundredths stay as they were typed. */
export function stepTimeParts(parts: TimeParts, secondsToAdd: number, mode: TimeMode): TimeParts {
  const total = timePartsSeconds(parts, mode) + secondsToAdd
  if (!Number.isFinite(total) || total <= 0) return noParts()
  // The small addition keeps a sum that lies just below a whole second, through floating-point
  // error, from losing that second.
  const stepped = partsOf(Math.floor(total + 1e-9), mode)
  // The old fraction is appended again, which is right only for steps of whole seconds: 59.25 plus
  // 1 is 60.25, floored to 60, and becomes 1 minute and 0.25 seconds.
  return mode === 'pace' ? stepped : { ...stepped, seconds: stepped.seconds + fractionSuffix(parts.seconds) }
}

// ---- On the wheels ----

function columnValues(text: string, spec: TimeWheelSpec): number[] {
  const parts = splitTimeText(text, true)
  const total = timePartsSeconds(parts, spec.mode)
  const whole = Math.floor(total + 1e-9)
  const hasHours = spec.columns.some(({ key }) => key === 'hours')
  // Without an hours column the minutes hold the whole time, so 1:15:00 is 75 minutes. Rounding
  // the hundredths makes up for floating-point error, and 99 keeps them in their column.
  const values: Record<TimeColumnKey, number> = {
    hours: Math.floor(whole / 3600),
    minutes: Math.floor((hasHours ? whole % 3600 : whole) / 60),
    seconds: whole % 60,
    hundredths: Math.min(99, Math.round((total - whole) * 100)),
  }
  return spec.columns.map(({ key }) => values[key])
}

/** One value for each column; those of `spec.start` if the text is empty or the columns can't show it */
export function timeWheelIndices(text: string, spec: TimeWheelSpec): number[] {
  const values = columnValues(text.trim() || spec.start, spec)
  // One value out of range rejects the whole time, so the wheels don't show a mixture of typed and
  // start values.
  const fits = values.every((value, index) => {
    const { min, max } = spec.columns[index]!
    return value >= min && value <= max
  })
  return fits ? values : columnValues(spec.start, spec)
}

export function timeWheelText(values: readonly number[], spec: TimeWheelSpec): string {
  // A column that the wheel doesn't have counts as 0.
  const valueOf = (key: TimeColumnKey) => values[spec.columns.findIndex((column) => column.key === key)] ?? 0
  const total = valueOf('hours') * 3600 + valueOf('minutes') * 60 + valueOf('seconds')
  const fraction = valueOf('hundredths')
  if (total === 0 && fraction === 0) return ''
  const parts = partsOf(total, spec.mode)
  // The value counts hundredths, so 5 has to be written as .05, not .5.
  if (fraction) parts.seconds += `.${String(fraction).padStart(2, '0')}`
  return timePartsText(parts, spec.mode)
}

/** The same wheels with all their options */
export const asWheelSpec = ({ columns }: TimeWheelSpec): WheelSpec => ({
  columns: columns.map(({ key, label, min, max }, index) => ({
    key,
    label,
    options: Array.from({ length: max - min + 1 }, (_, step) => ({
      value: min + step,
      label: index === 0 ? String(min + step) : String(min + step).padStart(2, '0'),
    })),
  })),
  separators: columns.map(({ key }, index) => (index === 0 ? '' : key === 'hundredths' ? '.' : ':')),
})
