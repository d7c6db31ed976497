import { parseJson } from './checks'
import { customRef, getCurrentScope, onScopeDispose, type Ref } from 'vue'
import type { StorageKey } from './storage-keys'

/**
 * Reads and writes local and session storage without throwing: if it is full, blocked or missing, a preference is lost,
 * but the page works. For a value that a component shows there is `useStored`.
 */

export function readStored(key: StorageKey, area: 'local' | 'session' = 'local'): string | null {
  try {
    return storageArea(area).getItem(key)
  } catch {
    return null
  }
}

/** Null removes the key. Returns false if the browser refuses the write. */
export function writeStored(
  key: StorageKey,
  text: string | null,
  area: 'local' | 'session' = 'local',
): boolean {
  try {
    if (text === null) storageArea(area).removeItem(key)
    else storageArea(area).setItem(key, text)
    return true
  } catch {
    return false
  }
}

export function readStoredJson(key: StorageKey, area: 'local' | 'session' = 'local'): unknown {
  const text = readStored(key, area)
  return text === null ? null : parseJson(text)
}

/** Every key, whether `storage-keys.ts` lists it or not */
export function storedKeys(area: 'local' | 'session'): StorageKey[] {
  try {
    return Object.keys(storageArea(area)) as StorageKey[]
  } catch {
    return []
  }
}

const storageArea = (area: 'local' | 'session') => (area === 'local' ? localStorage : sessionStorage)

/**
 * A value that outlives the page, stored as JSON under `key`. `validate` gets what is stored, or null if that is
 * missing or unreadable, and returns a valid value. Changes from other tabs arrive by themselves. If the key contains
 * the runner's id, pass a getter: then the value follows the runner.
 */
export function useStored<T>(key: StorageKey | (() => StorageKey), validate: (stored: unknown) => T): Ref<T> {
  const keyNow = typeof key === 'string' ? () => key : key
  return customRef((track, trigger) => {
    let loadedKey = keyNow()
    let value = validate(readStoredJson(loadedKey))
    function followOtherTabs(event: StorageEvent) {
      if (event.key !== keyNow()) return
      value = validate(readStoredJson(keyNow()))
      trigger()
    }
    globalThis.addEventListener?.('storage', followOtherTabs)
    if (getCurrentScope()) onScopeDispose(() => removeEventListener('storage', followOtherTabs))
    return {
      get() {
        track()
        const wanted = keyNow()
        if (wanted !== loadedKey) {
          loadedKey = wanted
          value = validate(readStoredJson(wanted))
        }
        return value
      },
      set(next) {
        loadedKey = keyNow()
        value = next
        writeStored(loadedKey, next === undefined || next === null ? null : JSON.stringify(next))
        trigger()
      },
    }
  })
}
