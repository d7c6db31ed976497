import { runnerId } from '@/lib/session'
import { useStored } from '@/lib/storage'
import { EMPTY_OUTBOX, readOutboxes, withOutbox, type Outbox, type Send } from './outbox'

/** Among what is kept for a runner's return, so that signing out removes it too. */
const keyOf = (runner: number | null, name: string) => `klvr.kept.v1.${runner}.${name}`

/** What was written and isn't at the service yet, by conversation; a reload doesn't lose it. */
export function useOutboxes<S extends Send>(name: string) {
  const outboxes = useStored(() => keyOf(runnerId.value, name), readOutboxes<S>)
  const outboxOf = (talk: string | number): Outbox<S> => outboxes.value[talk] ?? EMPTY_OUTBOX
  return {
    outboxOf,
    change(talk: string | number, revise: (box: Outbox<S>) => Outbox<S>) {
      if (runnerId.value === null) return
      outboxes.value = withOutbox(outboxes.value, talk, revise(outboxOf(talk)))
    },
  }
}
