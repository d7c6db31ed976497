import { isRecord, reuseIfSame } from '../checks'
import { EMPTY_ANSWER, type ApiEnvelope } from '../requests/envelope'
import type { RequiredLists, RequiresNoLists } from '../requests/lists'

/**
 * Services send the same data in several forms: a list comes by itself, as a page, or not at all if it is empty. The
 * requests in this folder read their answers with these functions, so that callers know only one form.
 */

const isPage = (data: unknown): data is { content: unknown[] } =>
  isRecord(data) && Array.isArray(data.content)

/** The entries of a list that comes by itself, as a page, or as one page within a list */
export function listOf<T extends RequiresNoLists<T>>(data: unknown): T[] {
  const whole: unknown = Array.isArray(data) && data.length === 1 && isPage(data[0]) ? data[0] : data
  const list = isPage(whole) ? whole.content : whole
  return Array.isArray(list) ? list : []
}

type Answer<T> = Promise<ApiEnvelope<T>>

/** Converts the data of a successful answer. Refusals, and answers without a body, stay as they are. */
export async function convertAnswer<From, To>(answer: Answer<From>, read: (data: From) => To): Answer<To> {
  const envelope = await answer
  if (envelope.code !== 200 || envelope === EMPTY_ANSWER) return envelope as ApiEnvelope<never>
  return { ...envelope, data: read(envelope.data) }
}

/** `RequiredLists` for a record of any type */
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

/** Adds missing lists, except those marked `?`, and unpacks those sent as pages. A complete record isn't copied. */
export const addMissingLists = <T>(value: unknown, lists: RequiredLists<T>) =>
  fill(value, lists as EmptyLists) as T

export const readRecord = <T>(answer: Answer<unknown>, lists: RequiredLists<T>) =>
  convertAnswer(answer, (data) => addMissingLists<T>(data, lists))

/** For an answer that is a list; `lists` names the lists within its records, if there are any. */
export const readList = <T>(answer: Answer<unknown>, ...lists: RequiredLists<T[]>) =>
  convertAnswer(answer, (data) => fill(data, lists) as T[])
