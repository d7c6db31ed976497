import { isRecord } from '@/lib/checks'

/** Reads what the coach's tools wrote: any field may be missing or something else, and a number may come as text. */

export type Fields = Readonly<Record<string, unknown>>

export const fieldsIn = (value: unknown): Fields => (isRecord(value) ? value : {})
export const listIn = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])
export const recordsIn = (value: unknown): Fields[] => listIn(value).filter(isRecord)
export const textIn = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''

/** Undefined for what is none, so that a missing value stays missing */
export function numberIn(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}
