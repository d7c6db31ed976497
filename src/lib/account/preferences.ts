import { computed, shallowRef, type Ref } from 'vue'
import { displayPreferencesApi, type DisplayPreferences, type PreferenceKey } from '../api/preferences'
import { isRecord } from '../checks'
import { RefusedError, unwrapEnvelope } from '../requests/envelope'
import { responseOf } from '../requests/request-error'
import { readSaved, removeSaved, saveForRunner } from '../runner-storage'
import { onSignOut, runnerId } from '../session'
import { readStoredJson, writeStored } from '../storage'

/** A copy in local storage, so that the first screen already shows what the runner chose */
const COPY_KEY = 'klvr.display-preferences'
const SEND_DELAY_MS = 400
const UNSENT = 'unsent-preferences'
/** Not longer, because the runner may choose otherwise on another device. */
const UNSENT_DAYS = 7

function readCopy(): { userId: number | null; preferences: DisplayPreferences } {
  const copy = readStoredJson(COPY_KEY)
  if (isRecord(copy) && typeof copy.userId === 'number' && isRecord(copy.preferences)) {
    return { userId: copy.userId, preferences: copy.preferences }
  }
  return { userId: null, preferences: {} }
}

const copy = readCopy()
const preferences = shallowRef(copy.preferences)
/** The runner whose preferences were last read from the service */
const syncedUserId = shallowRef<number | null>(null)
/** The runner whose preferences these are. After an expired session they stay until another runner signs in. */
let ownerId = copy.userId
/** Changes that the service hasn't confirmed. They are saved on this device for the next start. */
let unsent = savedChanges(ownerId)
let sendTimer: ReturnType<typeof setTimeout> | undefined
let latestLoad = 0

export const useDisplayPreferences = (): {
  preferences: Readonly<Ref<DisplayPreferences>>
  syncedUserId: Readonly<Ref<number | null>>
} => ({ preferences, syncedUserId })

function savedChanges(userId: number | null): Map<string, unknown> {
  const saved = userId === null ? null : readSaved(UNSENT, userId)
  return new Map(isRecord(saved) ? Object.entries(saved) : [])
}
function saveChanges() {
  if (unsent.size) saveForRunner(UNSENT, Object.fromEntries(unsent), ownerId, UNSENT_DAYS)
  else removeSaved(UNSENT, ownerId)
}

/**
 * A choice of the runner that is the same on all their devices: read it, or assign another one. `validate` gets what is
 * stored, which may come from another version of the app, or undefined, for which it returns the default. Assigning null
 * removes the stored value.
 */
export const usePreference = <T>(key: PreferenceKey, validate: (stored: unknown) => T) =>
  computed<T, T | null>({
    get: () => validate(preferences.value[key]),
    set: (value) => setDisplayPreference(key, value === null ? null : validate(value)),
  })

/** Null removes the key. */
export function setDisplayPreference(key: PreferenceKey, value: unknown) {
  const change = value ?? null
  publish(withChanges(preferences.value, [[key, change]]))
  if (ownerId === null) return
  unsent.set(key, change)
  saveChanges()
  sendSoon()
}

/** For what others see of the runner: the preference only changes once the service has stored it. Throws on failure. */
export async function storeDisplayPreference(key: PreferenceKey, value: unknown) {
  const owner = ownerId
  const answer = unwrapEnvelope(await displayPreferencesApi.patch({ [key]: value }))
  if (owner === ownerId) {
    publish(withChanges(preferences.value, [[key, value]]))
    // Reads them again, because the answer to an earlier read may still arrive without this change.
    void loadDisplayPreferences(owner)
  }
  return answer
}

/** Reads the runner's preferences. Changes that the service hasn't confirmed yet override its answer. */
export async function loadDisplayPreferences(userId: number | null) {
  if (userId === null) return
  const load = ++latestLoad
  if (userId !== ownerId) beginFor(userId)
  const answer = await displayPreferencesApi.get().catch(() => null)
  if (load !== latestLoad || answer?.code !== 200) return
  const { preferences: stored } = answer.data ?? {}
  publish(withChanges(isRecord(stored) ? stored : {}, unsent))
  syncedUserId.value = userId
  if (unsent.size) sendSoon()
}

function beginFor(userId: number | null) {
  ownerId = userId
  unsent = savedChanges(userId)
  preferences.value = {}
  syncedUserId.value = null
}

/** The preferences also hold personal data, such as the runner's best times. */
onSignOut(() => {
  latestLoad += 1
  beginFor(null)
})

function withChanges(map: DisplayPreferences, changes: Iterable<[string, unknown]>): DisplayPreferences {
  const next = new Map(Object.entries(map))
  for (const [key, value] of changes) {
    if (value === null) next.delete(key)
    else next.set(key, value)
  }
  return Object.fromEntries(next)
}

function publish(next: DisplayPreferences) {
  preferences.value = next
  if (ownerId !== null) writeStored(COPY_KEY, JSON.stringify({ userId: ownerId, preferences: next }))
}

function sendSoon() {
  clearTimeout(sendTimer)
  sendTimer = setTimeout(() => void send(), SEND_DELAY_MS)
}

async function send(changes = [...unsent]) {
  const sender = ownerId
  // Changes are only sent in the session of the runner who made them.
  if (!changes.length || sender !== runnerId.value) return
  try {
    unwrapEnvelope(await displayPreferencesApi.patch(Object.fromEntries(changes)))
  } catch (failure) {
    const isRefused = failure instanceof RefusedError || responseOf(failure).status === 400
    // Otherwise they are sent again after the next load.
    if (!isRefused) return
    // Perhaps only one of them is at fault. A change that is refused alone is given up.
    if (changes.length > 1) return changes.forEach((change) => void send([change]))
  }
  if (sender !== ownerId) return
  for (const [key, value] of changes) if (unsent.get(key) === value) unsent.delete(key)
  saveChanges()
}

/** Whether maps and route pictures show satellite imagery by default. */
export function useMapSatellitePreference() {
  const enabled = usePreference('mapSatellite', (stored) => stored === true)
  return { enabled, setEnabled: (on: boolean) => void (enabled.value = on || null) }
}
