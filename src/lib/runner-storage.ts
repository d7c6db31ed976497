import { onSignOut, runnerId } from './session'
import { isRecord } from './checks'
import {
  STORAGE_KEYS,
  STORED_CACHES,
  type StorageKey,
  type StorageLifetime,
  type STORED_DATABASES,
} from './storage-keys'
import { readStoredJson, storedKeys, writeStored } from './storage'

/**
 * Data that waits on this device until the same runner returns after a reload, a crash or an expired session: for a
 * day, unless `days` says otherwise. Signing out removes it. If nobody is signed in, it is only stored for this tab.
 */
const PREFIX = 'klvr.kept.v1'
const DAY_MS = 24 * 3_600_000

const keyOf = (runner: number | null, name: string) => `${PREFIX}.${runner}.${name}` as const
const areaOf = (runner: number | null) => (runner === null ? 'session' : 'local')

/** Pages that close after the sign-out mustn't save anything for this runner. */
let signedOutRunner: number | null = null

/** Returns whether it was saved. */
export function saveForRunner(name: string, value: unknown, runner = runnerId.value, days = 1): boolean {
  if (runner !== null && runner === signedOutRunner && runner !== runnerId.value) return false
  return writeStored(keyOf(runner, name), JSON.stringify({ at: Date.now(), days, value }), areaOf(runner))
}

export const removeSaved = (name: string, runner = runnerId.value) =>
  writeStored(keyOf(runner, name), null, areaOf(runner))

/** The saved names that start with `beginning` */
export function savedNames(beginning: string): string[] {
  const start = keyOf(runnerId.value, beginning)
  const past = start.length - beginning.length
  return storedKeys(areaOf(runnerId.value)).flatMap((key) => (key.startsWith(start) ? [key.slice(past)] : []))
}

const isValid = (stored: unknown): stored is { value: unknown } =>
  isRecord(stored) &&
  typeof stored.at === 'number' &&
  Date.now() - stored.at < DAY_MS * (Number(stored.days) || 1)

/** Undefined if nothing is saved or it has expired */
export function readSaved(name: string, runner = runnerId.value): unknown {
  const stored = readStoredJson(keyOf(runner, name), areaOf(runner))
  return isValid(stored) ? stored.value : undefined
}

// ---- Removing what is stored; `storage-keys.ts` says when ----

const ROWS = (Object.keys(STORAGE_KEYS) as StorageLifetime[]).flatMap((ending) =>
  STORAGE_KEYS[ending].map((row) => {
    const pattern = row.replace('{runner}', String.raw`(?<runner>\d+|null|anon)`).replaceAll(/\{\w+\}/g, '.+')
    return { ending, pattern: new RegExp(`^${pattern}$`) }
  }),
)

interface StoredEntry {
  key: StorageKey
  area: 'local' | 'session'
  ending: StorageLifetime
  /** The owner's id, if the key has it */
  runner?: string
}

function forget(isOver: (entry: StoredEntry) => boolean) {
  for (const area of ['local', 'session'] as const) {
    for (const key of storedKeys(area)) {
      const row = ROWS.find(({ pattern }) => pattern.test(key))
      const runner = row?.pattern.exec(key)?.groups?.runner
      if (row && isOver({ key, area, ending: row.ending, runner })) writeStored(key, null, area)
    }
  }
}

onSignOut((id) => {
  signedOutRunner = id
  forget(({ ending, runner = String(id) }) => ending === 'signOut' && runner === String(id))
  for (const cache of STORED_CACHES.signOut) globalThis.caches?.delete(cache).catch(() => {})
})

/** After an account was deleted: removes the stored keys that have its runner's id. */
export const forgetRunner = (id: number) => forget(({ runner }) => runner === String(id))

/** Runs at every start and for all runners, because whoever typed the text may never come back. */
export const removeExpiredSavedValues = () =>
  forget(({ key, area }) => key.startsWith(PREFIX) && !isValid(readStoredJson(key, area)))

/** Looks without opening the database, which would create it. If the browser can't tell, the answer is yes. */
export async function hasDatabase(name: (typeof STORED_DATABASES)[number]): Promise<boolean> {
  const known = await globalThis.indexedDB?.databases?.()
  return !known || known.some((database) => database.name === name)
}
