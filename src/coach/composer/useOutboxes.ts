import { dropEntry, outboxEntries, readEntry, writeEntry } from '@/lib/outbox/entries'
import { runnerId } from '@/lib/session'
import { isEmpty, readOutbox, type Outbox, type QueuedQuestion } from './question-queue'

/**
 * The messages that the service isn't known to have, one outbox entry for each conversation. The outbox only stores
 * them; `useCoachTurns` sends them, one after the other.
 */
export function useOutboxes<S extends QueuedQuestion>(kind: string) {
  const idOf = (talk: string | number) => `${kind}.${talk}`
  return {
    outboxOf(talk: string | number): Outbox<S> {
      const id = idOf(talk)
      // Right after the start, `outboxEntries` may not be loaded yet.
      return readOutbox<S>((outboxEntries.value.find((entry) => entry.id === id) ?? readEntry(id))?.payload)
    },
    change(talk: string | number, revise: (box: Outbox<S>) => Outbox<S>) {
      const id = idOf(talk)
      // Read from the storage, because another tab may have changed it
      const before = readEntry(id)
      const payload = revise(readOutbox<S>(before?.payload))
      const entry = { id, kind, at: Date.now(), payload, lost: null, problem: '', isDraft: true } as const
      if (!isEmpty(payload)) writeEntry(entry, runnerId.value)
      else if (before) dropEntry(id, runnerId.value)
    },
  }
}
