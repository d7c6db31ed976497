import { formatClock, formatClockWithUnit } from '@/lib/durations'
import { formatClockDuration } from './format'

/**
 * Measured and planned amounts as values with units: `<Figure v-bind="distance(km)" />` draws them, `quantityText`
 * writes them into a sentence. So no text has to be taken apart for its number.
 */
export interface Quantity {
  value: string
  /** Empty without a unit, as for 1:05:09 */
  unit: string
}

type MaybeNumber = number | null | undefined

/** Seconds per kilometre, to estimate the length of steps that are planned by time */
export const EASY_PACE = 330

const isPositive = (value: MaybeNumber): value is number => Number.isFinite(value) && value! > 0

/** 9.2 公里; 9.20 公里 if `digits` is 2 */
export const distance = (km: number, digits?: number): Quantity => ({
  value: digits === undefined ? String(Number(km.toFixed(2))) : km.toFixed(digits),
  unit: '公里',
})

/** 1:05:09; a dash for a missing time */
export const duration = (seconds: MaybeNumber): Quantity => ({
  value: formatClockDuration(seconds),
  unit: '',
})

/** How long something is to last: 40 分钟, 90 秒, 1 小时 30 分钟 */
export function timeSpan(time: number): Quantity {
  const whole = Math.round(time)
  const minutes = Math.round(whole / 60)
  if (whole >= 3600) {
    const [hours, rest] = [String(Math.floor(minutes / 60)), minutes % 60]
    return rest ? { value: `${hours} 小时 ${rest}`, unit: '分钟' } : { value: hours, unit: '小时' }
  }
  if (!(whole % 60)) return { value: String(minutes), unit: '分钟' }
  return { value: whole < 120 ? String(whole) : `${Math.floor(whole / 60)} 分 ${whole % 60}`, unit: '秒' }
}

/** 5'05 /公里; null without a valid pace */
export function pace(secondsPerKm: MaybeNumber): Quantity | null {
  const value = paceClockText(secondsPerKm)
  return value ? { value, unit: PACE_UNIT } : null
}

/** 28.3 公里/时; null without a valid speed */
export const speed = (kmh: MaybeNumber): Quantity | null =>
  isPositive(kmh) ? { value: kmh.toFixed(1), unit: '公里/时' } : null

/** 12.61 公里, 5'05/公里 */
export const quantityText = ({ value, unit }: Quantity): string =>
  unit && !unit.startsWith('/') ? `${value} ${unit}` : value + unit

// ---- Paces as text ----

/** Also used alone, in column headings and beside figures */
export const PACE_UNIT = '/公里'
export const PACE_UNIT_SHORT = '/km'

type Paces = MaybeNumber | readonly MaybeNumber[]
/** `open` is 5'05, `closed` 5'05"; without marks it is 5:05. */
type PaceMarks = 'open' | 'closed'

function paceClock(secondsPerKm: MaybeNumber, marks?: PaceMarks): string {
  if (!isPositive(secondsPerKm) || secondsPerKm < 0.5) return ''
  const clock = formatClock(secondsPerKm)
  return marks ? clock.replace(':', "'") + (marks === 'closed' ? '"' : '') : clock
}

/** 5:05, or 5:05–5:20 for two paces; empty without a valid pace */
export function paceWithoutUnit(secondsPerKm: Paces, marks?: PaceMarks): string {
  const clocks = [secondsPerKm].flat().map((pace) => paceClock(pace, marks))
  return [...new Set(clocks)].filter(Boolean).join('–')
}

/** 5:05/公里, 5:05–5:20/公里; empty without a valid pace */
export function paceText(
  secondsPerKm: Paces,
  { marks, unit = PACE_UNIT }: { marks?: PaceMarks; unit?: string } = {},
): string {
  const pace = paceWithoutUnit(secondsPerKm, marks)
  return pace && pace + unit
}

/** The difference between two paces: 10 秒/公里 */
export const paceGapText = (secondsPerKm: number, unit = PACE_UNIT): string => `${secondsPerKm} 秒${unit}`

/** 5'05; null without a valid pace */
export const paceClockText = (secondsPerKm: MaybeNumber): string | null =>
  paceWithoutUnit(secondsPerKm, 'open') || null

/** 3'50"–3'55" /公里: rows show the closing marks that large figures leave out. */
export const rowPaceText = ({ value, unit }: Quantity, withUnit = true): string =>
  [value.replace(/'\d\d/g, '$&"'), withUnit && unit].filter(Boolean).join(' ')

/** 5'05"; a dash for a missing pace */
export const formatPaceMarks = (secondsPerKm: MaybeNumber): string =>
  paceWithoutUnit(secondsPerKm, 'closed') || '—'

/** 5:05/km */
export const formatPaceFromTotals = (seconds: number, metres: number): string =>
  formatClockWithUnit((seconds / metres) * 1000, 'km')
