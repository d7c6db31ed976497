import { useEventListener } from '@vueuse/core'
import { computed, watch, type ComputedRef } from 'vue'
import { useAppViewport } from '../host/viewport'
import { randomUuidV4 } from '../random-uuid'
import { resolveErrorText } from '../requests/errors'
import { AuthExpiredError, unwrapEnvelope, type ApiEnvelope } from '../requests/http'
import { isCanceled, responseOf } from '../requests/request-error'
import { buildAuthHeaders } from '../requests/session-fetch'
import { isInconclusive, isUnanswered, mayArriveLater, mayHaveArrived } from '../requests/unanswered'
import { useReturnToPage } from '../returning'
import { runnerId } from '../session'
import { toast } from '../toast'
import { whenIdle } from '../when-idle'
import {
  dropEntry,
  outboxEntries,
  readEntry,
  refreshOutboxEntries,
  writeEntry,
  type OutboxEntry,
} from './entries'
import type { OutboxDelivery, OutboxKind } from './kinds'
import { withNamedLock } from './turns'

export { defineOutboxKind, type OutboxDelivery, type OutboxKind } from './kinds'
export type { OutboxEntry } from './entries'

/**
 * For whatever can wait for a network. Each entry is saved on the device for its runner, so that it survives a closed
 * form, a reload and a crash, and is sent from whatever screen is open. After a lost answer, the kind's `findSent`
 * keeps it from being stored twice. Its path:
 *
 *   `add` or `hold`, or a later start, return or pause → `deliver` → `deliverEntry` → `send` of the kind's delivery
 *   → arrived: `onArrived`, unreachable or failed: it stays for the next attempt, refused: `endRefused`
 */

/** Entries whose first attempt is running: `add` returns its result. Each has the reason if it was refused. */
const firstAttempts = new Map<string, string>()

export const outbox = {
  /**
   * Returns the result of the first attempt. If it was refused, `problem` says why, and the entry waits for the runner,
   * unless its kind has `endsRefused`. A form that is still open should `take` it back.
   */
  async add<Payload>(
    kind: OutboxKind<Payload>,
    payload: Payload,
    /** `lost`: what an earlier attempt sent without getting an answer */
    { id = randomUuidV4(), lost = null }: { id?: string; lost?: Payload | null } = {},
  ): Promise<{ state: 'arrived' | 'waiting' | 'refused'; id: string; problem: string }> {
    const runner = runnerId.value
    writeEntry({ id, kind: kind.name, at: Date.now(), payload, lost, problem: '' }, runner)
    firstAttempts.set(id, '')
    await deliver(kind)
    const refusal = firstAttempts.get(id)
    firstAttempts.delete(id)
    // If the session has expired, the entry waits until this runner signs in again.
    const left = readEntry(id, runner)
    const problem = refusal || left?.problem || ''
    return { state: problem ? 'refused' : left ? 'waiting' : 'arrived', id, problem }
  },

  /**
   * Sends the entry after `ms`; until then `take` gets it back. It is sent at once when the page is hidden or the
   * runner signs out. Use it only for what may arrive twice, because a page that is being left doesn't wait for other
   * tabs.
   */
  hold<Payload>(kind: OutboxKind<Payload>, payload: Payload, ms: number, id: string) {
    const now = Date.now()
    const entry = { id, kind: kind.name, at: now, payload, lost: null, problem: '', heldUntil: now + ms }
    writeEntry(entry, runnerId.value)
    void makeReady(kind).catch(() => {})
    void deliver(kind)
  },
  sendHeld,

  /** Takes an entry out of the outbox. Undefined if it is no longer there. */
  take: <Payload>(kind: OutboxKind<Payload>, id: string): Promise<OutboxEntry<Payload> | undefined> =>
    inTurnOf(kind, async () => {
      const entry = readEntry(id) as OutboxEntry<Payload> | undefined
      dropEntry(id, runnerId.value)
      return entry
    }),

  /** All entries of this kind, refused ones too, the oldest first */
  waiting: <Payload>(kind: OutboxKind<Payload>): ComputedRef<readonly OutboxEntry<Payload>[]> =>
    computed(() => outboxEntries.value.filter((entry) => entry.kind === kind.name) as OutboxEntry<Payload>[]),

  /** Whether signing out may lose an entry; drafts don't count */
  hasUnsentWork: () => outboxEntries.value.some(({ isDraft }) => !isDraft),
}

const inTurnOf = <T>(kind: OutboxKind<never>, work: () => Promise<T>) =>
  withNamedLock(`outbox.${runnerId.value}.${kind.name}`, work)

// ---- Sending ----

const PAUSE_MS = 10_000
const pauses = new Map<string, ReturnType<typeof setTimeout>>()
const goOnAfter = (ms: number, kind: OutboxKind<never>) =>
  void pauses.set(
    kind.name,
    setTimeout(() => void deliver(kind), ms),
  )

/** One entry after the other, so that they arrive in their order */
function deliver(kind: OutboxKind<never>): Promise<void> {
  clearTimeout(pauses.get(kind.name))
  const runner = runnerId.value
  return inTurnOf(kind, async () => {
    // While this waited for its turn, the runner may have signed out.
    const isOurs = () => runner !== null && runnerId.value === runner
    if (!isOurs()) return
    refreshOutboxEntries()
    const waiting = () => outboxEntries.value.filter((entry) => entry.kind === kind.name && !entry.problem)
    const heldMs = ({ heldUntil = 0 }: OutboxEntry) => heldUntil - Date.now()
    const held = waiting()
      .map(heldMs)
      .filter((ms) => ms > 0)
    if (held.length) goOnAfter(Math.min(...held), kind)
    const due = () => waiting().filter((entry) => heldMs(entry) <= 0)
    const queue = due()
    if (!queue.length) return
    try {
      const delivery = (await kind.load()) as OutboxDelivery<unknown>
      for (const entry of queue) if (isOurs()) await deliverEntry(delivery, entry, runner)
    } catch {
      // The others wait, too.
    }
    // No event says when the service is back, so there is another attempt after a pause.
    if (isOurs() && due().length) goOnAfter(PAUSE_MS, kind)
  })
}

/**
 * `unreachable`: the others wait, too. `failed`: the service hasn't refused this entry, and the others go on. `refused`:
 * it isn't sent again by itself.
 */
function outcomeOf(failure: unknown): 'unreachable' | 'failed' | 'refused' {
  if (isUnanswered(failure) || isCanceled(failure) || failure instanceof AuthExpiredError)
    return 'unreachable'
  return mayArriveLater(failure) ? 'failed' : 'refused'
}

/** After a 403, the next request gets a new CSRF token: the old one ends when the service restarts. */
const withNewToken = async <T>(send: () => Promise<T>): Promise<T> =>
  send().catch((failure: unknown) => {
    if (responseOf(failure).status !== 403) throw failure
    return send()
  })

/** Throws if the service can't be reached. */
async function deliverEntry(delivery: OutboxDelivery<unknown>, entry: OutboxEntry, runner: number | null) {
  const { id, at, payload } = entry
  let { lost } = entry
  let answer: ApiEnvelope<unknown>
  try {
    const found = lost === null ? null : await delivery.findSent?.(lost, payload)
    // Saved before the answer arrives, because the page may close first.
    lost = payload
    writeEntry({ ...entry, lost }, runner)
    answer = unwrapEnvelope(found ?? (await withNewToken(() => delivery.send(payload, at))))
  } catch (failure) {
    // `findSent` may have changed the payload.
    const attempted = { ...entry, lost: mayHaveArrived(failure) ? lost : null }
    const outcome = outcomeOf(failure)
    // A runner who waits for the result is told at once, and decides whether to try again. So are runners whom a notice
    // can lead to the entry, unless the service may take it later: a firewall would refuse each attempt.
    const isWaitedFor = firstAttempts.has(id) && seesResult(delivery, entry)
    const isTold = isWaitedFor || (delivery.placeOf && !isInconclusive(failure))
    const isForRunner = outcome === 'failed' && !delivery.endsRefused && isTold
    if (outcome === 'refused' || isForRunner) return endRefused(delivery, attempted, failure, runner)
    writeEntry(attempted, runner)
    if (outcome === 'unreachable') throw failure
    return
  }
  dropEntry(id, runner)
  // After a sign-out, the answer must not get into the next runner's cache.
  if (runnerId.value === runner) delivery.onArrived(answer.data, payload)
}

/** Leaves the entry to the runner, or removes it, and tells them why. */
function endRefused(
  delivery: OutboxDelivery<unknown>,
  entry: OutboxEntry,
  failure: unknown,
  runner: number | null,
) {
  const { failed, texts, endsRefused } = delivery
  const { id } = entry
  const problem = resolveErrorText(failure, failed, texts)
  if (endsRefused) dropEntry(id, runner)
  else writeEntry({ ...entry, problem }, runner)
  if (firstAttempts.has(id)) firstAttempts.set(id, problem)
  if (runnerId.value === runner) showRefusal(delivery, { ...entry, problem })
}

/** Whether the runner sees what becomes of the entry: at its place, or if it has none, in the form that sends it */
const seesResult = ({ placeOf }: OutboxDelivery<unknown>, { id, payload }: OutboxEntry) =>
  placeOf ? placeOf(payload).isOpen() : firstAttempts.has(id)

function showRefusal(delivery: OutboxDelivery<unknown>, entry: OutboxEntry) {
  if (seesResult(delivery, entry)) return
  const { failed, placeOf } = delivery
  const { payload, problem } = entry
  const description = problem === failed ? undefined : problem
  const place = placeOf?.(payload)
  const action = place && { label: '去看看', onClick: place.open }
  toast.error(failed, { id: place?.id, description, duration: 10_000, action })
}

/**
 * For what was refused before this start: a notice leads to it once more, because the runner may have missed the first
 * one.
 */
async function showRefusalAgain(kind: OutboxKind<never>, id: string) {
  const delivery = (await kind.load()) as OutboxDelivery<unknown>
  // Meanwhile, the runner may have sent or deleted it, and another tab may have shown it.
  const entry = readEntry(id)
  if (!delivery.placeOf || !entry?.problem || entry.wasShownAgain) return
  showRefusal(delivery, entry)
  writeEntry({ ...entry, wasShownAgain: true }, runnerId.value)
}

// ---- Held entries ----

/** How held entries are sent, loaded in advance: a page that is being left has no time for it. */
const ready = new Map<string, OutboxDelivery<unknown>>()
async function makeReady(kind: OutboxKind<never>) {
  void buildAuthHeaders('PUT').catch(() => {})
  ready.set(kind.name, (await kind.load()) as OutboxDelivery<unknown>)
}

/** Sends held entries at once, without waiting for other tabs or for the queue. */
function sendHeld(): Promise<unknown> {
  const runner = runnerId.value
  const going = outboxEntries.value.flatMap(({ heldUntil, ...entry }) => {
    const delivery = heldUntil && !entry.lost && !entry.problem && ready.get(entry.kind)
    return delivery ? deliverEntry(delivery, entry, runner) : []
  })
  return Promise.allSettled(going)
}

/**
 * For the root component of a signed-in runner. Sends waiting entries at the start, when the network is back, and when
 * the runner returns; held entries also when the page is hidden.
 */
export function useOutboxDelivery(kinds: readonly OutboxKind<never>[]) {
  // Read at once, because the delivery may have to wait for other tabs.
  refreshOutboxEntries()
  const refused = outboxEntries.value.filter(({ problem }) => problem)
  const { isOnline } = useAppViewport()
  const goOn = () => kinds.forEach((kind) => void deliver(kind))
  watch([isOnline, runnerId], goOn, { immediate: true })
  whenIdle(() => {
    for (const kind of kinds)
      for (const entry of refused)
        if (entry.kind === kind.name) showRefusalAgain(kind, entry.id).catch(() => {})
  })
  useReturnToPage(goOn)
  useEventListener(document, 'visibilitychange', () => document.hidden && void sendHeld())
  useEventListener(window, 'pagehide', () => void sendHeld())
}
