import { computed, shallowRef, type Ref } from 'vue'
import { displayPreferencesApi, type DisplayPreferences } from '../api/preferences'
import { isRecord } from '../checks'
import { unwrapEnvelope } from '../requests/envelope'
import { onSignOut, runnerId } from '../session'
import { readStoredJson, writeStored } from '../storage'

/** A copy in local storage, so that the first screen already shows what the runner chose */
const COPY_KEY = 'klvr.display-preferences'
const SEND_DELAY_MS = 400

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
/** Changes that the service hasn't confirmed. */
const unsent = new Map<string, unknown>()
let sendTimer: ReturnType<typeof setTimeout> | undefined
let latestLoad = 0

export const useDisplayPreferences = (): {
  preferences: Readonly<Ref<DisplayPreferences>>
  syncedUserId: Readonly<Ref<number | null>>
} => ({ preferences, syncedUserId })

/** Null removes the key. */
export function setDisplayPreference(key: string, value: unknown) {
  const change = value ?? null
  publish(withChanges(preferences.value, [[key, change]]))
  if (ownerId === null) return
  unsent.set(key, change)
  sendSoon()
}

/** For what others see of the runner: the preference only changes once the service has stored it. Throws on failure. */
export async function storeDisplayPreference(key: string, value: unknown) {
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
  unsent.clear()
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
  sendTimer = setTimeout(send, SEND_DELAY_MS)
}

async function send() {
  const sender = ownerId
  // Changes are only sent in the session of the runner who made them.
  if (!unsent.size || sender !== runnerId.value) return
  const sent = new Map(unsent)
  const answer = await displayPreferencesApi.patch(Object.fromEntries(sent)).catch(() => null)
  if (answer?.code !== 200 || sender !== ownerId) return
  for (const [key, value] of sent) if (unsent.get(key) === value) unsent.delete(key)
}

/** Whether maps and route pictures show satellite imagery by default. */
export const useMapSatellitePreference = () => ({
  enabled: computed(() => preferences.value.mapSatellite === true),
  setEnabled: (on: boolean) => setDisplayPreference('mapSatellite', on || null),
})
