import { useEventListener } from '@vueuse/core'
import { computed, watch, type ComputedRef } from 'vue'
import { useAppViewport } from '../host/viewport'
import { randomUuidV4 } from '../random-uuid'
import { unwrapEnvelope, type ApiEnvelope } from '../requests/envelope'
import { resolveErrorText } from '../requests/errors'
import { AuthExpiredError } from '../requests/http'
import { isCanceled } from '../requests/request-error'
import { buildAuthHeaders } from '../requests/session-fetch'
import { isUnanswered, mayHaveArrived } from '../requests/unanswered'
import { useReturnToPage } from '../returning'
import { runnerId } from '../session'
import { toast } from '../toast'
import { dropEntry, entries, readEntries, readEntry, writeEntry, type OutboxEntry } from './entries'
import type { Delivery, OutboxKind } from './kinds'
import { inTurn } from './turns'

export { defineOutboxKind, type Delivery, type OutboxKind } from './kinds'
export type { OutboxEntry } from './entries'

/**
 * What may wait for the network. It lies with the account from the moment it is sent, outlives form, page and crash,
 * and goes when there is a way, whatever is on the screen: once, also after an answer that was lost, and from one tab.
 */

/** Entries whose sender is waiting for the result, each with the reason if it was refused */
const attended = new Map<string, string>()
/** What is on the screen and says itself what became of an entry */
const lists = new Set<(id: string) => boolean>()

export const outbox = {
  /**
   * Answers what became of the first try. After a refusal, whose text stands in `problem`, the entry waits for the
   * runner, unless its kind `endsRefused`; a form that is still open takes it back.
   */
  async send<Payload>(
    kind: OutboxKind<Payload>,
    payload: Payload,
    /** `lost`: an earlier try of the same that nobody has answered */
    { id = randomUuidV4(), lost = null }: { id?: string; lost?: Payload | null } = {},
  ): Promise<{ state: 'arrived' | 'waiting' | 'refused'; id: string; problem: string }> {
    const runner = runnerId.value
    writeEntry({ id, kind: kind.name, at: Date.now(), payload, lost, problem: '' }, runner)
    attended.set(id, '')
    await deliver(kind)
    const refusal = attended.get(id)
    attended.delete(id)
    const left = runnerId.value === runner ? readEntry(id) : undefined
    const problem = refusal || left?.problem || ''
    return { state: problem ? 'refused' : left ? 'waiting' : 'arrived', id, problem }
  },

  /**
   * Goes after a while, and until then `take` has it back. It goes at once when the page is left or the runner signs out:
   * only for what may arrive twice, since the next page can't tell whether it did.
   */
  hold<Payload>(kind: OutboxKind<Payload>, payload: Payload, ms: number, id: string) {
    const now = Date.now()
    const entry = { id, kind: kind.name, at: now, payload, lost: null, problem: '', heldUntil: now + ms }
    writeEntry(entry, runnerId.value)
    void makeReady(kind).catch(() => {})
    void deliver(kind)
  },
  letGo,

  /** Back to whoever corrects or deletes it. Undefined when it has gone meanwhile. */
  take: <Payload>(kind: OutboxKind<Payload>, id: string): Promise<OutboxEntry<Payload> | undefined> =>
    inTurnOf(kind, async () => {
      const entry = readEntry(id) as OutboxEntry<Payload> | undefined
      dropEntry(id, runnerId.value)
      return entry
    }),

  /** For the list where they will stand, the oldest first */
  waiting: <Payload>(kind: OutboxKind<Payload>): ComputedRef<readonly OutboxEntry<Payload>[]> =>
    computed(() => entries.value.filter((entry) => entry.kind === kind.name) as OutboxEntry<Payload>[]),

  /** No notice tells of what `shows` answers for. Answers how that ends. */
  tellIn(shows: (id: string) => boolean): () => void {
    lists.add(shows)
    return () => void lists.delete(shows)
  },

  /** Something lies here and nowhere else. */
  holdsWork: () => entries.value.some(({ isDraft }) => !isDraft),
}

const inTurnOf = <T>(kind: OutboxKind<never>, work: () => Promise<T>) =>
  inTurn(`outbox.${runnerId.value}.${kind.name}`, work)

// ---- On the way ----

const PAUSE_MS = 10_000
const pauses = new Map<string, ReturnType<typeof setTimeout>>()
const goOnAfter = (ms: number, kind: OutboxKind<never>) =>
  void pauses.set(
    kind.name,
    setTimeout(() => void deliver(kind), ms),
  )

/** One after the other, so that they arrive as they were sent. */
function deliver(kind: OutboxKind<never>): Promise<void> {
  clearTimeout(pauses.get(kind.name))
  const runner = runnerId.value
  return inTurnOf(kind, async () => {
    // What came before it in the queue may have taken a while.
    const isOurs = () => runner !== null && runnerId.value === runner
    if (!isOurs()) return
    readEntries()
    const waiting = entries.value.filter((entry) => entry.kind === kind.name && !entry.problem)
    const heldMs = ({ heldUntil = 0 }: OutboxEntry) => heldUntil - Date.now()
    const held = waiting.map(heldMs).filter((ms) => ms > 0)
    if (held.length) goOnAfter(Math.min(...held), kind)
    const queue = waiting.filter((entry) => heldMs(entry) <= 0)
    if (!queue.length) return
    try {
      const delivery = (await kind.load()) as Delivery<unknown>
      for (const entry of queue) if (isOurs()) await deliverEntry(delivery, entry, runner)
    } catch {
      // The network says when it is back, a service that is away says nothing.
      if (isOurs()) goOnAfter(PAUSE_MS, kind)
    }
  })
}

/** Throws only if it may go by itself later. */
async function deliverEntry(delivery: Delivery<unknown>, entry: OutboxEntry, runner: number | null) {
  const { id, at, payload } = entry
  let { lost } = entry
  let answer: ApiEnvelope<unknown>
  try {
    const found = lost === null ? null : await delivery.findSent?.(lost, payload)
    // Until the answer is here: the page may be gone before it.
    lost = payload
    writeEntry({ ...entry, lost }, runner)
    answer = unwrapEnvelope(found ?? (await delivery.send(payload, at)))
  } catch (failure) {
    if (!mayHaveArrived(failure)) lost = null
    if (isUnanswered(failure) || isCanceled(failure) || failure instanceof AuthExpiredError) {
      // Looking for it may have changed what is sent next.
      writeEntry({ ...entry, lost }, runner)
      throw failure
    }
    const problem = resolveErrorText(failure, delivery.failed, delivery.texts)
    if (delivery.endsRefused) dropEntry(id, runner)
    else writeEntry({ ...entry, lost, problem }, runner)
    if (attended.has(id)) attended.set(id, problem)
    const isSeen = attended.has(id) || [...lists].some((shows) => shows(id))
    if (isSeen || runnerId.value !== runner) return
    const description = problem === delivery.failed ? undefined : problem
    const place = delivery.placeOf?.(payload)
    const action = place && { label: '去看看', onClick: place.open }
    toast.error(delivery.failed, { id: place?.id, description, duration: 10_000, action })
    return
  }
  dropEntry(id, runner)
  // After a sign-out, it must not get into the next runner's cache.
  if (runnerId.value === runner) delivery.onArrived(answer.data, payload)
}

// ---- Held for a moment ----

/** What sends them, at hand: a page that is left has no time to load anything. */
const ready = new Map<string, Delivery<unknown>>()
async function makeReady(kind: OutboxKind<never>) {
  void buildAuthHeaders('PUT').catch(() => {})
  ready.set(kind.name, (await kind.load()) as Delivery<unknown>)
}

/** Sends what is held, in this very moment: neither other tabs nor the queue are waited for. */
function letGo(): Promise<unknown> {
  const runner = runnerId.value
  const going = entries.value.flatMap(({ heldUntil, ...entry }) => {
    const delivery = heldUntil && !entry.lost && !entry.problem && ready.get(entry.kind)
    return delivery ? deliverEntry(delivery, entry, runner) : []
  })
  return Promise.allSettled(going)
}

/** For the frame of a signed-in runner: whatever waits goes at the start, with the network, and when he is back. */
export function useOutboxDelivery(kinds: readonly OutboxKind<never>[]) {
  const { isOnline } = useAppViewport()
  const goOn = () => kinds.forEach((kind) => void deliver(kind))
  watch([isOnline, runnerId], goOn, { immediate: true })
  useReturnToPage(goOn)
  useEventListener(document, 'visibilitychange', () => document.hidden && void letGo())
  useEventListener(window, 'pagehide', () => void letGo())
}
