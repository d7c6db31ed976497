/**
 * Days, weeks and moments, in the runner's time zone unless another is given, and never in the device's: a runner from
 * Shanghai keeps Shanghai days on a laptop in New York.
 */

/** A calendar day as `YYYY-MM-DD`; compared as text. */
export type DateKey = string

export const DEFAULT_TIME_ZONE = 'Asia/Shanghai'

export const TIME_ZONE_OPTIONS = [
  { id: 'Asia/Shanghai', label: '中国时间（北京 / 上海）' },
  { id: 'Asia/Hong_Kong', label: '香港时间' },
  { id: 'Asia/Taipei', label: '台北时间' },
  { id: 'Asia/Tokyo', label: '东京时间' },
  { id: 'Asia/Singapore', label: '新加坡时间' },
  { id: 'America/Los_Angeles', label: '美国太平洋时间' },
  { id: 'America/Denver', label: '美国山地时间' },
  { id: 'America/Chicago', label: '美国中部时间' },
  { id: 'America/New_York', label: '美国东部时间' },
  { id: 'Europe/London', label: '伦敦时间' },
  { id: 'Europe/Paris', label: '巴黎时间' },
  { id: 'UTC', label: 'UTC' },
] as const

export const WEEK_LENGTH = 7
export const WEEKDAY_SHORT_LABELS = ['一', '二', '三', '四', '五', '六', '日'] as const

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** A point in time: milliseconds since 1970, a `Date`, or an ISO 8601 text. */
export type Moment = number | Date | string

export interface WeekRange {
  dateFrom: DateKey
  dateTo: DateKey
}

// ---- Time zones ----

/** As records store it. If it is missing, days and times are in the runner's own time zone. */
type ZoneName = string | null | undefined

interface Zone {
  name: string
  formatter: Intl.DateTimeFormat
  /**
   * How many milliseconds the zone is ahead of UTC, by quarter hour: nowadays, clocks only change at the start of one.
   */
  offsets: Map<number, number>
}

/** Formatters are slow to create and to use, so each zone caches one, and its results. */
const zones = new Map<string, Zone>()

function createZone(timeZone: string): Zone {
  const formatter = new Intl.DateTimeFormat('en-US', {
    timeZone,
    hourCycle: 'h23',
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
  })
  return { name: formatter.resolvedOptions().timeZone || timeZone, formatter, offsets: new Map() }
}

function zoneOf(name: ZoneName): Zone {
  const wanted = name?.trim() || DEFAULT_TIME_ZONE
  let zone = zones.get(wanted)
  if (!zone) {
    try {
      zone = createZone(wanted)
    } catch {
      zone = zoneOf(DEFAULT_TIME_ZONE)
    }
    zones.set(wanted, zone)
  }
  return zone
}

/** The zone under its proper name; Shanghai if it is missing or doesn't exist. */
export const normalizeTimeZone = (name: ZoneName): string => zoneOf(name).name

export function detectDeviceTimeZone(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().timeZone || DEFAULT_TIME_ZONE
  } catch {
    return DEFAULT_TIME_ZONE
  }
}

let userTimeZone = DEFAULT_TIME_ZONE

export const getUserTimeZone = (): string => userTimeZone

/** Only sets the time zone; `syncUserTimeZone` in `account/clock.ts` also updates the views. */
export function setUserTimeZone(name: ZoneName): string {
  userTimeZone = normalizeTimeZone(name)
  return userTimeZone
}

export function timeZoneLabel(name: ZoneName): string {
  const id = normalizeTimeZone(name)
  return TIME_ZONE_OPTIONS.find((option) => option.id === id)?.label ?? id
}

// ---- Moments and what a zone's clocks show ----

const MAX_KEPT_OFFSETS = 5000

function exactOffsetAt(ms: number, zone: Zone): number {
  const quarterHour = Math.floor(ms / (15 * MINUTE))
  let offset = zone.offsets.get(quarterHour)
  if (offset === undefined) {
    const at = quarterHour * 15 * MINUTE
    const [month, day, year, hour, minute, second] = zone.formatter.format(at).match(/\d+/g)!.map(Number)
    offset = Date.UTC(year!, month! - 1, day, hour, minute, second) - at
    if (zone.offsets.size >= MAX_KEPT_OFFSETS) zone.offsets.clear()
    zone.offsets.set(quarterHour, offset)
  }
  return offset
}

const FORTNIGHT = 14 * DAY

/**
 * Clocks rarely change: if the offset is the same at both ends of a fortnight, it is taken to be the same in between.
 */
function offsetAt(ms: number, zone: Zone): number {
  const start = Math.floor(ms / FORTNIGHT) * FORTNIGHT
  const offset = exactOffsetAt(start, zone)
  return offset === exactOffsetAt(start + FORTNIGHT, zone) ? offset : exactOffsetAt(ms, zone)
}

/** What the zone's clocks show at a moment, as the UTC milliseconds of the same date and time. */
function clockReading(moment: Moment, timeZone: ZoneName): number {
  const ms = momentMillis(moment)
  return Number.isNaN(ms) ? ms : ms + offsetAt(ms, zoneOf(timeZone || userTimeZone))
}

/** The first moment at which the zone's clocks show a reading. A time in a skipped hour counts as an hour later. */
function momentOfReading(reading: number, zone: Zone): number {
  const before = reading - offsetAt(reading - DAY, zone)
  if (before + offsetAt(before, zone) === reading) return before
  const after = reading - offsetAt(reading + DAY, zone)
  return after + offsetAt(after, zone) === reading ? after : before
}

const WITHOUT_ZONE = /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d[\d:.]*$/

/**
 * Milliseconds since 1970; NaN if the moment is missing or unreadable. A date-time without a zone is in the runner's
 * time zone; a date alone is midnight in UTC.
 */
export function momentMillis(moment: Moment | null | undefined): number {
  if (typeof moment === 'number') return Math.abs(moment) <= 8.64e15 ? moment : NaN
  if (typeof moment !== 'string') return moment ? moment.getTime() : NaN
  if (!WITHOUT_ZONE.test(moment)) return Date.parse(moment)
  const reading = Date.parse(`${moment.replace(' ', 'T')}Z`)
  return Number.isNaN(reading) ? reading : momentOfReading(reading, zoneOf(userTimeZone))
}

const WEEKDAY_NAMES = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'] as const

export interface ZonedDateParts {
  year: number
  /** 1 to 12 */
  month: number
  day: number
  hour: number
  weekday: (typeof WEEKDAY_NAMES)[number]
}

export function zonedDateParts(moment: Moment = Date.now(), timeZone?: ZoneName): ZonedDateParts {
  const reading = new Date(clockReading(moment, timeZone))
  return {
    year: reading.getUTCFullYear(),
    month: reading.getUTCMonth() + 1,
    day: reading.getUTCDate(),
    hour: reading.getUTCHours(),
    weekday: WEEKDAY_NAMES[(reading.getUTCDay() + 6) % 7]!,
  }
}

export const zonedHour = (moment: Moment = Date.now(), timeZone?: ZoneName): number =>
  new Date(clockReading(moment, timeZone)).getUTCHours()

/** HH:MM:SS.mmm; empty for an unreadable moment */
export function zonedTimeOfDay(moment: Moment = Date.now(), timeZone?: ZoneName): string {
  const reading = clockReading(moment, timeZone)
  return Number.isNaN(reading) ? '' : new Date(reading).toISOString().slice(11, 23)
}

/** Empty for an unreadable moment. A day without a time stays that day in every zone. */
export function toDateKey(moment: Moment = Date.now(), timeZone?: ZoneName): DateKey {
  if (isDateKey(moment)) return moment
  const reading = clockReading(moment, timeZone)
  return Number.isNaN(reading) ? '' : new Date(reading).toISOString().slice(0, 10)
}

export const todayKey = (): DateKey => toDateKey()

// ---- Days ----

const DATE_KEY = /^\d{4}-\d\d-\d\d$/

/** Checks only the form: `2026-02-30` passes. */
export const isDateKey = (value: unknown): value is DateKey =>
  typeof value === 'string' && DATE_KEY.test(value)

/** Days are counted from noon to noon in UTC, so that no change of the clocks can shift them. */
function noonOf(key: DateKey, daysLater = 0): number {
  const [year, month, day] = [key.slice(0, 4), key.slice(5, 7), key.slice(8)]
  return Date.UTC(Number(year), Number(month) - 1, Number(day) + daysLater, 12)
}

/** Anything but a day comes back unchanged. */
export const shiftDateKey = (key: DateKey, days: number): DateKey =>
  isDateKey(key) ? new Date(noonOf(key, days)).toISOString().slice(0, 10) : key

/** 0 for Monday to 6 for Sunday */
export const weekdayIndex = (key: DateKey): number => (new Date(noonOf(key)).getUTCDay() + 6) % 7

export const mondayOf = (key: DateKey): DateKey => shiftDateKey(key, -weekdayIndex(key))

export const daysBetween = (from: DateKey, to: DateKey): number =>
  Math.round((noonOf(to) - noonOf(from)) / DAY)

export const isPastDateKey = (key: unknown, today = todayKey()): boolean => isDateKey(key) && key < today

// ---- Weeks and months ----

/** 0 is this week, 1 the one before, -1 the next. */
export function weekRangeAt(offset = 0, timeZone?: ZoneName, now: Moment = Date.now()): WeekRange {
  const dateFrom = shiftDateKey(mondayOf(toDateKey(now, timeZone)), -offset * WEEK_LENGTH)
  return { dateFrom, dateTo: shiftDateKey(dateFrom, WEEK_LENGTH - 1) }
}

export const currentWeekRange = (timeZone?: ZoneName, now: Moment = Date.now()): WeekRange =>
  weekRangeAt(0, timeZone, now)

const firstOf = (month: string): DateKey => `${month}-01`
const lastOf = (month: string): DateKey => shiftDateKey(firstOf(addMonths(month, 1)), -1)

export function currentMonthRange(timeZone?: ZoneName, now: Moment = Date.now()): WeekRange {
  const month = toDateKey(now, timeZone).slice(0, 7)
  return { dateFrom: firstOf(month), dateTo: lastOf(month) }
}

/** The offset of the day's week, as `weekRangeAt` takes it; 0 for anything but a day */
export function weekOffsetOf(key: DateKey, timeZone?: ZoneName, now: Moment = Date.now()): number {
  if (!isDateKey(key)) return 0
  return Math.round(daysBetween(mondayOf(key), mondayOf(toDateKey(now, timeZone))) / WEEK_LENGTH)
}

/** The Mondays of all weeks that touch a month, given as YYYY-MM. */
export function monthWeekStarts(month: string): DateKey[] {
  const first = mondayOf(firstOf(month))
  const count = Math.floor(daysBetween(first, lastOf(month)) / WEEK_LENGTH) + 1
  return Array.from({ length: count }, (_, week) => shiftDateKey(first, week * WEEK_LENGTH))
}

export function addMonths(month: string, count: number): string {
  const [year = 0, number = 1] = month.split('-').map(Number)
  const months = year * 12 + number - 1 + count
  return `${Math.floor(months / 12)}-${String((((months % 12) + 12) % 12) + 1).padStart(2, '0')}`
}

export function monthLabel(month: string): string {
  const [year, number] = month.split('-')
  return `${year}年${Number(number)}月`
}

// ---- Strips of days that scroll ----

export interface DayCell {
  date: DateKey
  weekdayLabel: string
  dayOfMonth: string
  isToday: boolean
  isFuture: boolean
}

export function buildDayStrip(start: DateKey, today: DateKey, count = WEEK_LENGTH): DayCell[] {
  return Array.from({ length: count }, (_, index) => {
    const date = shiftDateKey(start, index)
    return {
      date,
      weekdayLabel: WEEKDAY_SHORT_LABELS[weekdayIndex(date)] ?? '',
      dayOfMonth: date.slice(-2),
      isToday: date === today,
      isFuture: date > today,
    }
  })
}

export interface DateWindow {
  earliest: DateKey
  latest: DateKey
}

/** The days on which a strip of `count` days can start without reaching beyond `last` */
export const dateWindow = (earliest: DateKey, last: DateKey, count = WEEK_LENGTH): DateWindow => ({
  earliest,
  latest: shiftDateKey(last, 1 - count),
})

export function clampDateKey(key: DateKey, { earliest, latest }: DateWindow): DateKey {
  if (key < earliest) return earliest
  return key > latest ? latest : key
}

export function isWeekStartWithin(key: DateKey, other: DateKey, count = WEEK_LENGTH): boolean {
  const days = daysBetween(key, other)
  return weekdayIndex(key) === 0 && days >= 0 && days < count
}

/** 0 instead of NaN, infinity and the -0 that rounding can return */
const wholeOrZero = (value: number): number => (Number.isFinite(value) && Math.round(value)) || 0

export const roundedRatio = (a: number, b: number): number => (b > 0 ? wholeOrZero(a / b) : 0)

// ---- Texts ----

/** 3月7日 */
export const monthDayLabel = (key: DateKey): string =>
  `${Number(key.slice(5, 7))}月${Number(key.slice(8, 10))}日`

/** 2024年 for a day that isn't in the current year, otherwise empty: what a date begins with if it may be old */
export const otherYear = (key: DateKey, mark = '年', today = todayKey()): string =>
  key.slice(0, 4) === today.slice(0, 4) ? '' : `${key.slice(0, 4)}${mark}`

/** 3月7日; in another year 2024年3月7日 */
export const monthDayWithYear = (key: DateKey, today = todayKey()): string =>
  otherYear(key, '年', today) + monthDayLabel(key)

/** 3 月 7 日, as it reads in a sentence */
export const monthDayInSentence = (key: DateKey): string =>
  `${Number(key.slice(5, 7))} 月 ${Number(key.slice(8, 10))} 日`

/** 3 月 7 日; in another year 2024 年 3 月 7 日 */
export const monthDayWithYearInSentence = (key: DateKey, today = todayKey()): string =>
  otherYear(key, ' 年 ', today) + monthDayInSentence(key)

/** 3-07 */
export const shortMonthDay = (key: DateKey): string => `${Number(key.slice(5, 7))}-${key.slice(8, 10)}`

export function dateRangeLabel(start: DateKey, count = WEEK_LENGTH): string {
  const first = monthDayLabel(start)
  return count > 1 ? `${first} — ${monthDayLabel(shiftDateKey(start, count - 1))}` : first
}

/**
 * The hour and minute of an ISO moment (in the runner's time zone), a time of day or seconds after midnight; other text
 * is returned unchanged.
 */
export function formatClockTime(time: string | number | null | undefined): string {
  const text = String(time ?? '')
  if (/[TZ]/.test(text)) {
    const timeOfDay = zonedTimeOfDay(text)
    if (!timeOfDay) console.warn('Time formatting failed:', text)
    return timeOfDay.slice(0, 5) || text
  }
  if (/^\d{1,2}:\d\d$/.test(text)) return text
  const [, hours, minutes] = /^(\d{1,2}):(\d\d):\d\d/.exec(text) ?? []
  if (hours) return `${hours.padStart(2, '0')}:${minutes}`
  const seconds = Number.parseFloat(text)
  if (Number.isNaN(seconds)) return text
  return [seconds / 3600, (seconds / 60) % 60]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':')
}

export function formatRelativeTime(moment: Moment | null | undefined, now: Moment = Date.now()): string {
  const ms = moment ? momentMillis(moment) : NaN
  if (Number.isNaN(ms)) return ''
  const minutes = Math.round((momentMillis(now) - ms) / MINUTE)
  if (minutes < 1) return '刚刚'
  if (minutes < 60) return `${minutes} 分钟前`
  const hours = Math.round(minutes / 60)
  if (hours < 24) return `${hours} 小时前`
  // Counted in calendar days, so that 3 天前 doesn't become 4 天前 in the middle of a day.
  const days = Math.max(1, daysBetween(toDateKey(ms), toDateKey(now)))
  if (days < 30) return `${days} 天前`
  return toDateKey(ms).split('-').map(Number).join('/')
}

// ---- Timestamps of the service and of devices ----

/**
 * Reads an ISO text, or epoch seconds, milliseconds or nanoseconds, told apart by their number of digits; NaN if the
 * value doesn't begin with a number.
 */
export function timestampMillis(value: unknown): number {
  if (typeof value === 'string' && /[TZ-]/.test(value)) {
    const ms = momentMillis(value)
    if (!Number.isNaN(ms)) return ms
  }
  const epoch = typeof value === 'number' ? Math.trunc(value) : Number.parseInt(String(value), 10)
  const size = Math.abs(epoch)
  if (size < 1e10) return epoch * 1000
  return momentMillis(size < 1e13 ? epoch : Math.trunc(epoch / 1e6))
}

/** For an unreadable value, the fallback (in seconds since 1970), or now if there is none */
export function parseTimestamp(value: unknown, fallbackSeconds?: number): Date {
  const ms = timestampMillis(value)
  if (!Number.isNaN(ms)) return new Date(ms)
  return new Date(fallbackSeconds === undefined ? Date.now() : fallbackSeconds * 1000)
}
