import { customRef, getCurrentScope, onScopeDispose, type Ref } from 'vue'
import type { StorageKey } from './storage-keys'

/**
 * Guarded reads and writes of local and session storage: a full, blocked or missing store costs a preference, never
 * the page. Views use `useStored`; these serve modules without a component.
 */
export function readStored(key: StorageKey, area: 'local' | 'session' = 'local'): string | null {
  try {
    return storageArea(area).getItem(key)
  } catch {
    return null
  }
}

/** Null removes the key. Answers whether the store took it. */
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
  if (text === null) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Whatever is there */
export function storedKeys(area: 'local' | 'session'): StorageKey[] {
  try {
    return Object.keys(storageArea(area)) as StorageKey[]
  } catch {
    return []
  }
}

const storageArea = (area: 'local' | 'session') => (area === 'local' ? localStorage : sessionStorage)

/**
 * A value that outlives the page, as JSON under `key`. `validate` turns whatever is stored (null when nothing, or
 * nothing readable) into a sound value; other tabs' changes arrive by themselves. A personal value carries the
 * runner's id in its key: pass a getter, and the value follows the runner.
 */
export function useStored<T>(key: StorageKey | (() => StorageKey), validate: (stored: unknown) => T): Ref<T> {
  const keyNow = typeof key === 'string' ? () => key : key
  return customRef((track, trigger) => {
    let heldKey = keyNow()
    let value = validate(readStoredJson(heldKey))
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
        if (wanted !== heldKey) {
          heldKey = wanted
          value = validate(readStoredJson(wanted))
        }
        return value
      },
      set(next) {
        heldKey = keyNow()
        value = next
        writeStored(heldKey, next === undefined || next === null ? null : JSON.stringify(next))
        trigger()
      },
    }
  })
}
