import { dropEntry, outboxEntries, readEntry, writeEntry } from '@/lib/outbox/entries'
import { runnerId } from '@/lib/session'
import { isEmpty, readOutbox, type Outbox, type QueuedQuestion } from './question-queue'

/**
 * The messages that the service isn't known to have, by conversation. They are stored in the outbox with everything
 * that waits for the network, one entry for each conversation, but the conversation sends them itself, in their turn.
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
      // As it is stored at this moment: another tab may have added to it.
      const before = readEntry(id)
      const payload = revise(readOutbox<S>(before?.payload))
      const entry = { id, kind, at: Date.now(), payload, lost: null, problem: '', isDraft: true } as const
      if (!isEmpty(payload)) writeEntry(entry, runnerId.value)
      else if (before) dropEntry(id, runnerId.value)
    },
  }
}
