import { isRecord } from '@/lib/checks'
import { isDateKey, type DateKey } from '@/lib/time'

/** Reads data from the coach's tools: any field may be missing or of another type, and a number may come as text. */

export type Fields = Readonly<Record<string, unknown>>

export const fieldsIn = (value: unknown): Fields => (isRecord(value) ? value : {})
export { listOrEmpty, recordsIn } from '@/lib/checks'
export const textIn = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''

/** Empty if it isn't a date */
export function dayIn(value: unknown): DateKey {
  const day = textIn(value).slice(0, 10)
  return isDateKey(day) ? day : ''
}

/** Undefined if it isn't a number, so that a missing value doesn't become 0 */
export function numberIn(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}
