import { isRecord } from '../checks'
import { NOTHING, type ApiEnvelope } from '../requests/envelope'

/**
 * Services write the same thing in several forms: a list by itself, as a page, or not at all when it is empty. The
 * groups read their answers through these, so that whoever asks them knows one form.
 */

const isPage = (data: unknown): data is { content: unknown[] } =>
  isRecord(data) && Array.isArray(data.content)

/** A list stands by itself, as a page, or as one page within a list. */
export function listOf<T>(data: unknown): T[] {
  const whole: unknown = Array.isArray(data) && data.length === 1 && isPage(data[0]) ? data[0] : data
  const list = isPage(whole) ? whole.content : whole
  return Array.isArray(list) ? list : []
}

type Answer<T> = Promise<ApiEnvelope<T>>

/** The answer's record, read; a refusal has none. */
export async function readAs<From, To>(answer: Answer<From>, read: (data: From) => To): Answer<To> {
  const envelope = await answer
  if (envelope.code !== 200 || envelope === NOTHING) return envelope as ApiEnvelope<never>
  return { ...envelope, data: read(envelope.data) }
}

export const listed = <T>(answer: Answer<unknown>) => readAs(answer, listOf<T>)

/** The fields that hold lists */
type ListIn<T> = { [K in keyof T]-?: NonNullable<T[K]> extends readonly unknown[] ? K : never }[keyof T]

export function withLists<T>(record: T, ...lists: ListIn<NonNullable<T>>[]): T {
  if (!isRecord(record)) return record
  return { ...record, ...Object.fromEntries(lists.map((name) => [name, listOf(record[name as string])])) }
}

/** A record whose lists are there, whichever the service left out */
export const filled = <T>(answer: Answer<T>, ...lists: ListIn<NonNullable<T>>[]) =>
  readAs(answer, (record) => withLists(record, ...lists))
