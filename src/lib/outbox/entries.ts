import { shallowRef } from 'vue'
import { isRecord } from '../checks'
import { readSaved, removeSaved, savedNames, saveForRunner } from '../runner-storage'
import { onAccountChange, runnerId } from '../session'

/** Something that was sent, and that hasn't reached the service as far as anybody knows */
export interface OutboxEntry<Payload = unknown> {
  /** Made by the client */
  id: string
  kind: string
  at: number
  payload: Payload
  /** What was sent last, as long as nobody knows whether it arrived */
  lost: Payload | null
  /** Why the service refused it; then it waits for the runner. */
  problem: string
  /** Until then it isn't sent, and the runner can take it back. */
  heldUntil?: number
  /** It is kept like a draft: signing out removes it without asking. */
  isDraft?: true
}

const PREFIX = 'outbox.'
const KEPT_DAYS = 30

/** Entries that this device couldn't store; they last no longer than the page. */
const unstored = new Map<string, OutboxEntry>()

/** Of this runner, the oldest first */
export const outboxEntries = shallowRef<readonly OutboxEntry[]>([])

export function readEntry(id: string): OutboxEntry | undefined {
  const kept = unstored.get(id) ?? readSaved(PREFIX + id)
  return isRecord(kept) ? (kept as unknown as OutboxEntry) : undefined
}

export function readEntries() {
  const kept = savedNames(PREFIX).map((name) => name.slice(PREFIX.length))
  outboxEntries.value = [...new Set([...kept, ...unstored.keys()])]
    .flatMap((id) => readEntry(id) ?? [])
    .sort((a, b) => a.at - b.at)
}

export function writeEntry(entry: OutboxEntry, runner: number | null) {
  if (runner === null || runner !== runnerId.value) return
  if (saveForRunner(PREFIX + entry.id, entry, runner, KEPT_DAYS)) unstored.delete(entry.id)
  else unstored.set(entry.id, JSON.parse(JSON.stringify(entry)))
  readEntries()
}

export function dropEntry(id: string, runner: number | null) {
  removeSaved(PREFIX + id, runner)
  unstored.delete(id)
  readEntries()
}

onAccountChange(() => {
  unstored.clear()
  outboxEntries.value = []
})

// Another tab may have sent an entry, or taken it back.
globalThis.addEventListener?.('storage', ({ key }) => {
  if (key === null || key.includes(PREFIX)) readEntries()
})
