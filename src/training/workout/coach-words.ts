import { trimmedText } from '@/lib/checks'
import { formatClock, parseDurationSeconds } from '@/lib/durations'
import { PACE_UNIT, PACE_UNIT_SHORT, paceClockText, paceWithoutUnit, type Quantity } from '../quantities'

/** The texts, paces and units that the coach writes: as records store them, and as runners read them */

type MaybeText = string | null | undefined

const CLOCK = String.raw`\d{1,2}:\d{2}`
const CLOCK_RANGE = new RegExp(String.raw`(^|[^\d:])(${CLOCK})\s*[-–~—]\s*(${CLOCK})(?![\d:])`, 'g')
const ANY_CLOCK = new RegExp(CLOCK, 'g')
const ONLY_CLOCKS = new RegExp(`^${CLOCK}(?:–${CLOCK})?$`)

const clockRange = (a: string, b: string) =>
  parseDurationSeconds(a) <= parseDurationSeconds(b) ? `${a}–${b}` : `${b}–${a}`

/** Puts the faster pace first in every range. */
export const orderClockRanges = (text: string): string =>
  text.replace(CLOCK_RANGE, (_, before: string, a: string, b: string) => before + clockRange(a, b))

const PER_KM = /\s{0,9}\/\s{0,9}(?:km\b|公里)/gi
const withChinesePerKm = (text: string) => text.replace(PER_KM, '/公里')

/** The form in which records store a pace: 5:00–5:30/公里 */
export const storedPaceText = (...secondsPerKm: readonly number[]): string =>
  `${[...new Set(secondsPerKm.map(formatClock))].join('–')}/公里`

/** 5:30-5:00 becomes 5:00–5:30/公里. */
export function orderedPaceRecord(text: MaybeText): string {
  const pace = orderClockRanges(withChinesePerKm(trimmedText(text)))
  return ONLY_CLOCKS.test(pace) ? `${pace}/公里` : pace
}

const RECORDED_PACE = new RegExp(`(${CLOCK}(?:[-–]${CLOCK})?)/(公里|km)`, 'g')

/** 05:30/km becomes 5:30/km; the unit stays. */
export const localizePaces = (text: string): string =>
  text.replace(RECORDED_PACE, (_, paces: string, unit: string) => {
    const clocks = paces.replace(ANY_CLOCK, (clock) => paceWithoutUnit(parseDurationSeconds(clock)))
    return clocks + (unit === 'km' ? PACE_UNIT_SHORT : PACE_UNIT)
  })

export const formatPaceText = (text: MaybeText): string => localizePaces(orderedPaceRecord(text))

/** 慢于 5'45 /公里, 3'50–3'55 /公里; text without a pace gets no unit. */
export function paceFromText(text: MaybeText): Quantity | null {
  const pace = orderClockRanges(trimmedText(text).replace(PER_KM, ''))
  const value = pace.replace(ANY_CLOCK, (clock) => paceClockText(parseDurationSeconds(clock)) ?? clock)
  return pace ? { value, unit: value === pace ? '' : PACE_UNIT } : null
}

/** Units as the coach writes them (5km @ 4:30/km) in the runner's words. */
export function localizeUnits(text: MaybeText): string {
  const localized = withChinesePerKm(text ?? '')
    .replace(/(\d)\s*km\b/gi, '$1 公里')
    .replace(/(\d)\s*mins?\b/gi, '$1 分钟')
    .replace(/(\d)\s*m\b(?!\/)/g, '$1 米')
    .replace(/\s{0,9}@\s{0,9}/g, ' · ')
  return localizePaces(orderClockRanges(localized))
}

export function paceRangeFromText(text: MaybeText): string | null {
  const [first, second] = trimmedText(text).match(/\d{1,2}:[0-5]\d/g) ?? []
  return first && second ? clockRange(first, second) : (first ?? null)
}

/** The coach stores some notes as JSON. A runner's own text may begin with a bracket, too: [重点] 前慢后快 */
export const isJsonText = (text: string): boolean => /^[{[]\s*["{}]/.test(text)

/** Descriptions hold plain text, or the coach's notes as JSON, of which only the reason is for the runner. */
export function parseWhyField(description: MaybeText): { text: string | null; why: string | null } {
  const text = trimmedText(description)
  if (!text) return { text: null, why: null }
  if (!isJsonText(text)) return { text, why: null }
  try {
    const { why } = JSON.parse(text) as { why?: unknown }
    return { text: null, why: trimmedText(why) || null }
  } catch {
    return { text: null, why: null }
  }
}

export const isPlaceholderSessionName = (name: MaybeText): boolean =>
  /^(?:ai generated session)?$/i.test(trimmedText(name))

/** The 3 of 高抬腿 ×3 组 */
export function trailingRepeatCount(text: MaybeText): number | null {
  const count = /[×x*]\s*(\d+)\s*[组次趟]?$/.exec((text ?? '').trim())?.[1]
  return count ? Number(count) : null
}
