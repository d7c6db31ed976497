import { onSignOut, runnerId } from './session'
import { isRecord } from './checks'
import {
  STORAGE_KEYS,
  STORED_CACHES,
  type Ending,
  type StorageKey,
  type STORED_DATABASES,
} from './storage-keys'
import { readStoredJson, storedKeys, writeStored } from './storage'

/**
 * What waits on this device for the same runner's return: after a reload, a crash or an expired session, for a day if
 * nothing else is said. Signing out removes it. A visitor's words wait in their own tab only.
 */
const PREFIX = 'klvr.kept.v1'
const KEPT_MS = 24 * 3_600_000

const keyOf = (runner: number | null, name: string) => `${PREFIX}.${runner}.${name}` as const
const areaOf = (runner: number | null) => (runner === null ? 'session' : 'local')

/** Pages that close after the goodbye must leave nothing. */
let saidGoodbye: number | null = null

/** Answers whether it is kept. */
export function saveForRunner(name: string, value: unknown, runner = runnerId.value, days = 1): boolean {
  if (runner !== null && runner === saidGoodbye && runner !== runnerId.value) return false
  return writeStored(keyOf(runner, name), JSON.stringify({ at: Date.now(), days, value }), areaOf(runner))
}

export const removeSaved = (name: string, runner = runnerId.value) =>
  writeStored(keyOf(runner, name), null, areaOf(runner))

/** What is kept under names that begin like this */
export function savedNames(beginning: string): string[] {
  const start = keyOf(runnerId.value, beginning)
  const past = start.length - beginning.length
  return storedKeys(areaOf(runnerId.value)).flatMap((key) => (key.startsWith(start) ? [key.slice(past)] : []))
}

const isWaiting = (stored: unknown): stored is { value: unknown } =>
  isRecord(stored) &&
  typeof stored.at === 'number' &&
  Date.now() - stored.at < KEPT_MS * (Number(stored.days) || 1)

/** Undefined when nothing waits. */
export function readSaved(name: string): unknown {
  const stored = readStoredJson(keyOf(runnerId.value, name), areaOf(runnerId.value))
  return isWaiting(stored) ? stored.value : undefined
}

// ---- How all that this device keeps ends: `storage-keys.ts` says when ----

const ROWS = (Object.keys(STORAGE_KEYS) as Ending[]).flatMap((ending) =>
  STORAGE_KEYS[ending].map((row) => {
    const pattern = row.replace('{runner}', String.raw`(?<runner>\d+|null|anon)`).replaceAll(/\{\w+\}/g, '.+')
    return { ending, pattern: new RegExp(`^${pattern}$`) }
  }),
)

interface Kept {
  key: StorageKey
  area: 'local' | 'session'
  ending: Ending
  /** Whose it is, where the key says it */
  runner?: string
}

function forget(isOver: (kept: Kept) => boolean) {
  for (const area of ['local', 'session'] as const) {
    for (const key of storedKeys(area)) {
      const row = ROWS.find(({ pattern }) => pattern.test(key))
      const runner = row?.pattern.exec(key)?.groups?.runner
      if (row && isOver({ key, area, ending: row.ending, runner })) writeStored(key, null, area)
    }
  }
}

onSignOut((left) => {
  saidGoodbye = left
  forget(({ ending, runner = String(left) }) => ending === 'goodbye' && runner === String(left))
  for (const cache of STORED_CACHES.goodbye) globalThis.caches?.delete(cache).catch(() => {})
})

/** The account is gone, and with it whatever this device was set to for its runner. */
export const forgetRunner = (left: number) => forget(({ runner }) => runner === String(left))

/** For every start, whoever is signed in: somebody who typed it may never come back. */
export const forgetOldWords = () =>
  forget(({ key, area }) => key.startsWith(PREFIX) && !isWaiting(readStoredJson(key, area)))

/** Nothing is made only to look for what is old. */
export async function hasDatabase(name: (typeof STORED_DATABASES)[number]): Promise<boolean> {
  const known = await globalThis.indexedDB?.databases?.()
  return !known || known.some((database) => database.name === name)
}
