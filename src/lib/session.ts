import { ref } from 'vue'

/** The signed-in runner's id; null when signed out. */
export const runnerId = ref<number | null>(null)

const resets = new Set<() => void>()

/**
 * Registers what must be forgotten when the account changes. Signing out, an expired session and deleting the account
 * run every reset. Returns a function that unregisters `reset`.
 */
export function onAccountChange(reset: () => void): () => void {
  resets.add(reset)
  return () => void resets.delete(reset)
}

const signOutResets = new Set<(runner: number) => unknown>()

/** Registers what is removed from this device at a sign-out or with the account, but not after an expired session. */
export const onSignOut = (forget: (runner: number) => unknown) => void signOutResets.add(forget)

/** For a sign-out or a deleted account, not for an expired session. */
export function signOutAndForget() {
  const runner = runnerId.value
  markSignedOut()
  if (runner !== null) runAll(signOutResets, runner)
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

/** `runnerId` is null before the resets run, so that nothing shows the data of a runner who is gone. */
export function markSignedOut() {
  runnerId.value = null
  runAll(resets)
}

export function markSignedIn(id: number) {
  if (runnerId.value !== null && runnerId.value !== id) markSignedOut()
  runnerId.value = id
}

// ---- Epochs ----

/**
 * Signing in, signing out, expiry and a new password start a new epoch, which aborts running requests and makes their
 * answers invalid.
 */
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

/** A signal that aborts with the session or with the caller's own signal. Release it once the request has settled. */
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
