import { shallowReactive, shallowRef } from 'vue'
import { isRecord } from '../checks'
import { keepPageWhile } from '../leaving'
import { readSaved, removeSaved, savedNames, saveForRunner } from '../runner-storage'
import { onAccountChange, runnerId } from '../session'

/** Something that waits to be sent, or that the service has refused */
export interface OutboxEntry<Payload = unknown> {
  /** Made by the client */
  id: string
  kind: string
  at: number
  payload: Payload
  /** The payload of the last attempt, as long as nobody knows whether it arrived */
  lost: Payload | null
  /** Why it was refused or can't be sent; it then waits for the runner. Otherwise empty. */
  problem: string
  /** It was refused, and the next start has shown the notice about that once more. */
  wasShownAgain?: true
  /** When it is to be sent; until then the runner can take it back. Hiding the page or signing out sends it at once. */
  heldUntil?: number
  /** It is kept like a draft: signing out removes it without asking. */
  isDraft?: true
}

const PREFIX = 'outbox.'
/** For drafts, and for the files of entries */
export const KEPT_DAYS = 30
/** What the runner has sent off may wait longer: they count on it. */
const WAITING_DAYS = 365

/** Entries that this device couldn't store; they last no longer than the page. */
const unstored = shallowReactive(new Map<string, OutboxEntry>())
keepPageWhile(() => unstored.size > 0)

/** The signed-in runner's entries, the oldest first */
export const outboxEntries = shallowRef<readonly OutboxEntry[]>([])

export function readEntry(id: string, runner = runnerId.value): OutboxEntry | undefined {
  const kept = unstored.get(id) ?? readSaved(PREFIX + id, runner)
  return isRecord(kept) ? (kept as unknown as OutboxEntry) : undefined
}

export function refreshOutboxEntries() {
  const kept = savedNames(PREFIX).map((name) => name.slice(PREFIX.length))
  outboxEntries.value = [...new Set([...kept, ...unstored.keys()])]
    .flatMap((id) => readEntry(id) ?? [])
    .sort((a, b) => a.at - b.at)
}

export function writeEntry(entry: OutboxEntry, runner: number | null) {
  if (runner === null || runner !== runnerId.value) return
  const days = entry.isDraft ? KEPT_DAYS : WAITING_DAYS
  if (saveForRunner(PREFIX + entry.id, entry, runner, days)) unstored.delete(entry.id)
  // Without this mark, the next start shows the notice again, which is no reason to keep the page.
  else if (!entry.wasShownAgain) unstored.set(entry.id, JSON.parse(JSON.stringify(entry)))
  refreshOutboxEntries()
}

export function dropEntry(id: string, runner: number | null) {
  removeSaved(PREFIX + id, runner)
  unstored.delete(id)
  refreshOutboxEntries()
}

onAccountChange(() => {
  unstored.clear()
  outboxEntries.value = []
})

// Another tab may have sent an entry, or taken it back.
globalThis.addEventListener?.('storage', ({ key }) => {
  if (key === null || key.includes(PREFIX)) refreshOutboxEntries()
})
