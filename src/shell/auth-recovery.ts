const delays = [1000, 5000, 15_000, 30_000]

/**
 * Tries again to restore the session after a temporary failure: a few times, less and less often, and at once when the
 * network or the runner comes back.
 */
export function createAuthRecoveryRetry(recover: () => Promise<unknown>, isNeeded: () => boolean) {
  let nextDelay = 0
  let isTrying = false
  let isStopped = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const mayTry = () => !isStopped && isNeeded() && document.visibilityState !== 'hidden'

  function schedule() {
    const delay = delays[nextDelay]
    if (timer !== undefined || delay === undefined || !mayTry()) return
    nextDelay += 1
    timer = setTimeout(() => {
      timer = undefined
      void attempt()
    }, delay)
  }
  async function attempt() {
    if (isTrying || !mayTry()) return
    isTrying = true
    await recover().catch(() => {})
    isTrying = false
    schedule()
  }
  function wake() {
    nextDelay = 0
    clearTimeout(timer)
    timer = undefined
    void attempt()
  }
  function stop() {
    isStopped = true
    clearTimeout(timer)
    window.removeEventListener('online', wake)
    window.removeEventListener('focus', wake)
    document.removeEventListener('visibilitychange', wake)
  }

  window.addEventListener('online', wake)
  window.addEventListener('focus', wake)
  document.addEventListener('visibilitychange', wake)
  schedule()
  return { wake, stop }
}
