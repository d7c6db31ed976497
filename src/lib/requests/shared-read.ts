import { getSessionIdentityKey } from '../session'

/** Lets identical reads that run at the same time share one request. */

/**
 * Counts up when `http.ts` sends a write and again when that is answered, so that no later read joins one that may have
 * missed the write.
 */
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

/** A deep copy, so that changing it leaves the original as it is */
export const detachedCopy = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T
