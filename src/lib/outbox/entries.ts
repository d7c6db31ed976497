import { shallowRef } from 'vue'
import { isRecord } from '../checks'
import { readSaved, removeSaved, savedNames, saveForRunner } from '../runner-storage'
import { onAccountChange, runnerId } from '../session'

/** Something that was sent off and isn't with the service yet, as far as anybody knows */
export interface OutboxEntry<Payload = unknown> {
  /** Of the client's making */
  id: string
  kind: string
  at: number
  payload: Payload
  /** What was sent last, as long as nobody knows whether it arrived */
  lost: Payload | null
  /** Why the service refused it; then it waits for the runner. */
  problem: string
  /** Until then the runner may still take it back. */
  heldUntil?: number
  /** Kept as what is being written: signing out takes it along without a question. */
  isDraft?: true
}

const PREFIX = 'outbox.'
/** A month without a network is a long one. */
const KEPT_DAYS = 30

/** Where the device keeps nothing, it waits as long as the page is there. */
const unkept = new Map<string, OutboxEntry>()

/** Of this runner, the oldest first */
export const entries = shallowRef<readonly OutboxEntry[]>([])

export function readEntry(id: string): OutboxEntry | undefined {
  const kept = unkept.get(id) ?? readSaved(PREFIX + id)
  return isRecord(kept) ? (kept as unknown as OutboxEntry) : undefined
}

export function readEntries() {
  const kept = savedNames(PREFIX).map((name) => name.slice(PREFIX.length))
  entries.value = [...new Set([...kept, ...unkept.keys()])]
    .flatMap((id) => readEntry(id) ?? [])
    .sort((a, b) => a.at - b.at)
}

export function writeEntry(entry: OutboxEntry, runner: number | null) {
  if (runner === null || runner !== runnerId.value) return
  if (saveForRunner(PREFIX + entry.id, entry, runner, KEPT_DAYS)) unkept.delete(entry.id)
  else unkept.set(entry.id, JSON.parse(JSON.stringify(entry)))
  readEntries()
}

export function dropEntry(id: string, runner: number | null) {
  removeSaved(PREFIX + id, runner)
  unkept.delete(id)
  readEntries()
}

onAccountChange(() => {
  unkept.clear()
  entries.value = []
})

// What another tab has sent, or taken up, waits here no longer.
globalThis.addEventListener?.('storage', ({ key }) => {
  if (key === null || key.includes(PREFIX)) readEntries()
})
