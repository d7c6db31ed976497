/** Reads durations, and writes durations, clock times and distances as text. */

// ---- ISO 8601 durations ----

/** Nothing is carried over: 90 minutes stay PT90M. */
export function buildIsoDuration(hours: number, minutes: number, seconds: number): string {
  const parts = [hours > 0 && `${hours}H`, minutes > 0 && `${minutes}M`, seconds > 0 && `${seconds}S`]
  return `PT${parts.filter(Boolean).join('') || '0S'}`
}

const NUMBER = String.raw`(\d+(?:\.\d+)?)`
const TIME_PART = `T(?:${NUMBER}H)?(?:${NUMBER}M)?(?:${NUMBER}S)?`
const ISO_TIME = new RegExp(TIME_PART)
const ISO_DURATION = new RegExp(
  `^P(?:${NUMBER}Y)?(?:${NUMBER}M)?(?:${NUMBER}W)?(?:${NUMBER}D)?(?:${TIME_PART})?$`,
)
/** Years and months have no fixed length, so they count as 0. */
const ISO_FIELD_SECONDS = [0, 0, 604_800, 86_400, 3600, 60, 1]

const sumOfFields = (fields: readonly (string | undefined)[], seconds: readonly number[]): number =>
  seconds.reduce((sum, length, index) => sum + length * Number(fields[index] ?? 0), 0)

/** PT1M30S, 1:30 and 90 are all 90 seconds. */
export function parseDurationSeconds(value: unknown): number {
  if (typeof value !== 'string') return 0
  const text = value.trim()
  const [matched, ...fields] = ISO_DURATION.exec(text) ?? []
  if (matched) return Math.round(sumOfFields(fields, ISO_FIELD_SECONDS))

  const clock = text.split(':', 3).map((part) => Number.parseInt(part, 10) || 0)
  return clock.reduce((sum, part) => sum * 60 + part, 0)
}

/** The hours, minutes and seconds as one number of seconds; days and longer fields are left out. */
function isoTimeSeconds(text: string): number {
  const [, ...fields] = ISO_TIME.exec(text) ?? []
  return text.includes('P') ? sumOfFields(fields, ISO_FIELD_SECONDS.slice(-3)) : 0
}

export function isoDurationParts(text: string | null | undefined) {
  const total = isoTimeSeconds(text ?? '')
  return { hours: Math.floor(total / 3600), minutes: Math.floor(total / 60) % 60, seconds: total % 60 }
}

/** Minutes go beyond 59 when the text has no hours: PT75M is 75:00. */
export function formatIsoDurationClock(text: string | null | undefined): string {
  if (!text?.includes('P')) return text ?? ''
  const total = Math.floor(isoTimeSeconds(text))
  return /[1-9]\d{0,9}H/.test(text) ? formatHoursClock(total) : formatClock(total)
}

// ---- Clocks ----

/** 7 becomes 07 */
export const twoDigits = (value: number) => String(value).padStart(2, '0')

export function splitMinutesSeconds(seconds: number): { minutes: number; seconds: number } {
  const whole = Math.round(seconds)
  return { minutes: Math.floor(whole / 60), seconds: whole % 60 }
}

/** m:ss, with minutes beyond 59; empty without a time. */
export function formatClock(time: number | null | undefined): string {
  if (!Number.isFinite(time)) return ''
  const { minutes, seconds } = splitMinutesSeconds(time!)
  return `${minutes}:${twoDigits(seconds)}`
}

/** h:mm:ss */
export function formatHoursClock(time: number): string {
  const whole = Math.round(time)
  return `${Math.floor(whole / 3600)}:${twoDigits(Math.floor(whole / 60) % 60)}:${twoDigits(whole % 60)}`
}

/** 1:45/100 米 */
export function formatClockWithUnit(seconds: number | null | undefined, unit: string): string {
  const clock = formatClock(seconds)
  return clock && `${clock}/${unit}`
}

/** Rounds down, as a stopwatch does. `seconds` is used if `ms` is missing. */
export function formatMillisClock(ms: number | null | undefined, seconds: number): string {
  return formatClock(Math.floor(Number.isFinite(ms) ? ms! / 1000 : seconds))
}

// ---- Numbers with their units ----

type MaybeNumber = number | null | undefined

const isPositive = (value: MaybeNumber): value is number => Number.isFinite(value) && value! > 0

/** One decimal, none for a whole number. */
export function formatDecimal1(value: MaybeNumber): string {
  if (!Number.isFinite(value)) return ''
  return Number.isInteger(value) ? String(value) : value!.toFixed(1)
}

const withoutTrailingZeros = (value: number, decimals: number) => String(Number(value.toFixed(decimals)))

const shortDistance = (km: MaybeNumber, longUnit: string): string => {
  if (!isPositive(km)) return ''
  return km < 1 ? `${Math.round(km * 1000)} 米` : formatDecimal1(km) + longUnit
}

/** 400 米, 10.5 公里 */
export const formatDistanceKm = (km: MaybeNumber): string => shortDistance(km, ' 公里')

/** 400 米, 10.5km */
export const formatKmShort = (km: MaybeNumber): string => shortDistance(km, 'km')

/** 3.25 公里, 3 公里 */
export const formatKm2 = (km: MaybeNumber): string =>
  Number.isFinite(km) ? `${withoutTrailingZeros(km!, 2)} 公里` : ''

export function formatMetres(metres: MaybeNumber): string {
  if (!Number.isFinite(metres)) return ''
  return metres! >= 1000 ? formatKm2(metres! / 1000) : `${withoutTrailingZeros(metres!, 1)} 米`
}

/** 45 秒, 2 分 5 秒, 2 分钟 */
export function formatSecondsText(time: MaybeNumber): string {
  if (!isPositive(time)) return ''
  const { minutes, seconds } = splitMinutesSeconds(time)
  if (!minutes) return `${seconds} 秒`
  return seconds ? `${minutes} 分 ${seconds} 秒` : `${minutes} 分钟`
}

/** As `formatSecondsText` below an hour, then hours and whole minutes: 1 小时 30 分钟. */
export function formatHoursMinutes(time: MaybeNumber): string {
  if (!isPositive(time)) return ''
  if (Math.round(time) < 3600) return formatSecondsText(time)
  const minutes = Math.round(Math.round(time) / 60)
  const hours = `${Math.floor(minutes / 60)} 小时`
  return minutes % 60 ? `${hours} ${minutes % 60} 分钟` : hours
}
