// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAuthRecoveryRetry } from './auth-recovery'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('restoring the session is tried again after pauses of 1, 5, 15 and 30 seconds, then when the network returns', async () => {
  const recover = vi.fn(async () => {
    throw new Error('offline')
  })
  const retry = createAuthRecoveryRetry(recover, () => true)
  // Each row holds the seconds to advance and the total number of calls by then. After the fourth
  // failure no pause is left, so another 600 seconds add none.
  for (const [seconds, tries] of [
    [1, 1],
    [5, 2],
    [15, 3],
    [30, 4],
    [600, 4],
  ] as const) {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    expect(recover).toHaveBeenCalledTimes(tries)
  }
  // Waking skips the pauses and starts them from the first again, which gives the fifth call at
  // once.
  window.dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(0)
  expect(recover).toHaveBeenCalledTimes(5)
  retry.stop()
})

test('a hidden page doesn’t try to restore the session until it is seen again', async () => {
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  const recover = vi.fn(async () => {})
  let needed = true
  const retry = createAuthRecoveryRetry(recover, () => needed)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(recover).not.toHaveBeenCalled()
  visibility.mockReturnValue('visible')
  document.dispatchEvent(new Event('visibilitychange'))
  // The visibility event has already called `recover` by now, so this only prevents the follow-up
  // that would otherwise be scheduled when that call ends.
  needed = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect(recover).toHaveBeenCalledTimes(1)
  retry.stop()
})
