import { ref } from 'vue'

/** The signed-in runner's id; null when signed out. */
export const runnerId = ref<number | null>(null)

const resets = new Set<() => void>()

/**
 * Registers what must be forgotten when an account is left: sign-out, expiry and deletion all run every reset. The
 * answer takes it off the list again.
 */
export function onAccountChange(reset: () => void): () => void {
  resets.add(reset)
  return () => void resets.delete(reset)
}

const farewells = new Set<(runner: number) => unknown>()

/** Registers what this device must not keep once the runner has signed out; an expired session leaves it there. */
export const onSignOut = (forget: (runner: number) => unknown) => void farewells.add(forget)

/** The runner has said goodbye, or the account is gone. */
export function signOutHere() {
  const runner = runnerId.value
  markSignedOut()
  if (runner !== null) runAll(farewells, runner)
}

function runAll<Input extends unknown[]>(resets: Iterable<(...input: Input) => unknown>, ...input: Input) {
  const report = (error: unknown) => console.error('Not everything of the account was forgotten', error)
  for (const reset of resets) {
    try {
      Promise.resolve(reset(...input)).catch(report)
    } catch (error) {
      report(error)
    }
  }
}

/** First nobody is signed in, then everything is forgotten: no reader meets another runner's data. */
export function markSignedOut() {
  runnerId.value = null
  runAll(resets)
}

export function markSignedIn(id: number) {
  if (runnerId.value !== null && runnerId.value !== id) markSignedOut()
  runnerId.value = id
}

// ---- Epochs: each sign-in, sign-out and expiry begins one, cancels what is in flight and outdates its answers ----

let epoch = 0
let epochController = new AbortController()

export const getSessionEpoch = () => epoch

export function beginSessionTransition(): number {
  const ended = epochController
  epoch += 1
  epochController = new AbortController()
  ended.abort()
  return epoch
}

export interface SessionBinding {
  signal: AbortSignal
  release: () => void
}

/** A signal that aborts with the session or with the caller's own. Release it once the request has settled. */
export function bindSessionRequest(callerSignal?: AbortSignal | null): SessionBinding {
  const sessionSignal = epochController.signal
  if (!callerSignal || callerSignal === sessionSignal) return { signal: sessionSignal, release: () => {} }
  const controller = new AbortController()
  const abort = () => controller.abort()
  const signals = [sessionSignal, callerSignal]
  for (const signal of signals) {
    if (signal.aborted) abort()
    else signal.addEventListener('abort', abort)
  }
  return {
    signal: controller.signal,
    release: () => signals.forEach((signal) => signal.removeEventListener('abort', abort)),
  }
}

/** Differs for every runner and every session; null when signed out. */
export const getSessionIdentityKey = () =>
  runnerId.value === null ? null : `session:${epoch}:${runnerId.value}`
