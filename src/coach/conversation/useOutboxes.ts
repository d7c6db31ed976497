import { runnerId } from '@/lib/session'
import { useStored } from '@/lib/storage'
import { EMPTY_OUTBOX, readOutboxes, withOutbox, type Outbox } from './outbox'

/** Among what is kept for a runner's return, so that signing out removes it too. */
const keyOf = (runner: number | null) => `klvr.kept.v1.${runner}.ai.sendQueue`

/** What was written and isn't at the service yet, by conversation; a reload doesn't lose it. */
export function useOutboxes() {
  const outboxes = useStored(() => keyOf(runnerId.value), readOutboxes)
  const outboxOf = (chatId: number): Outbox => outboxes.value[chatId] ?? EMPTY_OUTBOX
  return {
    outboxOf,
    change(chatId: number, revise: (box: Outbox) => Outbox) {
      if (runnerId.value === null) return
      outboxes.value = withOutbox(outboxes.value, chatId, revise(outboxOf(chatId)))
    },
  }
}
