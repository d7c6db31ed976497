import { isRecord } from '@/lib/checks'
import { isDateKey, type DateKey } from '@/lib/time'

/** Reads what the coach's tools wrote: any field may be missing or something else, and a number may come as text. */

export type Fields = Readonly<Record<string, unknown>>

export const fieldsIn = (value: unknown): Fields => (isRecord(value) ? value : {})
export { listIn, recordsIn } from '@/lib/checks'
export const textIn = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''

/** Empty for what is none */
export function dayIn(value: unknown): DateKey {
  const day = textIn(value).slice(0, 10)
  return isDateKey(day) ? day : ''
}

/** Undefined for what is none, so that a missing value stays missing */
export function numberIn(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}
