import { isRecord, reuseIfSame } from '../checks'
import { EMPTY_ANSWER, type ApiEnvelope } from '../requests/envelope'
import type { Lists, Listless } from '../requests/lists'

/**
 * Services write the same thing in several forms: a list by itself, as a page, or not at all when it is empty. The
 * groups read their answers through these, so that whoever asks them knows one form.
 */

const isPage = (data: unknown): data is { content: unknown[] } =>
  isRecord(data) && Array.isArray(data.content)

/** A list stands by itself, as a page, or as one page within a list. */
export function listOf<T extends Listless<T>>(data: unknown): T[] {
  const whole: unknown = Array.isArray(data) && data.length === 1 && isPage(data[0]) ? data[0] : data
  const list = isPage(whole) ? whole.content : whole
  return Array.isArray(list) ? list : []
}

type Answer<T> = Promise<ApiEnvelope<T>>

/** The answer's record, read; a refusal has none. */
export async function readAs<From, To>(answer: Answer<From>, read: (data: From) => To): Answer<To> {
  const envelope = await answer
  if (envelope.code !== 200 || envelope === EMPTY_ANSWER) return envelope as ApiEnvelope<never>
  return { ...envelope, data: read(envelope.data) }
}

/** As `Lists` writes them */
type EmptyLists = readonly EmptyLists[] | { readonly [name: string]: EmptyLists }

function fill(value: unknown, lists: EmptyLists): unknown {
  if (Array.isArray(lists)) {
    const [within] = lists as readonly EmptyLists[]
    const list = listOf<unknown>(value)
    const read = within && list.map((entry) => fill(entry, within))
    return read ? reuseIfSame(list, read) : list
  }
  if (!isRecord(value)) return value
  const changes: Record<string, unknown> = {}
  for (const [key, empty] of Object.entries<EmptyLists>(lists)) {
    const name = key.replace('?', '')
    const read = name === key || value[name] ? fill(value[name], empty) : value[name]
    if (read !== value[name]) changes[name] = read
  }
  return Object.keys(changes).length ? { ...value, ...changes } : value
}

/** A record whose lists are there, whichever the service left out. What misses none isn't copied. */
export const withLists = <T>(value: unknown, lists: Lists<T>) => fill(value, lists as EmptyLists) as T

export const filled = <T>(answer: Answer<unknown>, lists: Lists<T>) =>
  readAs(answer, (data) => withLists<T>(data, lists))

/** An answer that is a list, with the lists of its records where they have some */
export const listed = <T>(answer: Answer<unknown>, ...lists: Lists<T[]>) =>
  readAs(answer, (data) => fill(data, lists) as T[])
