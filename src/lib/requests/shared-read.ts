import { getSessionIdentityKey } from '../session'

/** Reads that several callers issue at once are one request. */

/** Grows as a write leaves and again with its answer, so that no later read joins one that may have missed it. */
let writeCounter = 0

export function countWrite(method: string) {
  if (method !== 'GET') writeCounter += 1
}

const readsInFlight = new Map<string, Promise<unknown>>()

export function sharedRead<T>(name: string, argument: unknown, load: () => Promise<T>): Promise<T> {
  const key = [name, writeCounter, getSessionIdentityKey(), JSON.stringify(argument ?? null)].join('|')
  const joined = readsInFlight.get(key) as Promise<T> | undefined
  if (joined) return joined
  const read = load()
  readsInFlight.set(key, read)
  const forget = () => readsInFlight.delete(key)
  read.then(forget, forget)
  return read
}

/** So that the callers of one shared read don't share one object. */
export const detachedCopy = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T
