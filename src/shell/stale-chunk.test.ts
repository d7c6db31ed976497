// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { watchTextInput } from './renewal/page-in-use'
import { installStaleChunkReload, reloadOnStaleChunk } from './stale-chunk'

const staleChunk = new TypeError('Failed to fetch dynamically imported module: /assets/HomeView-old.js')
beforeEach(() => {
  vi.spyOn(location, 'reload').mockReturnValue()
})

// The times are passed in, so no clock is faked. The first call stores its time and refused calls
// store nothing: 10 and 29.999 seconds are below the minimum of 30, while 31 seconds, still
// counted from the first call, pass.
test('a missing chunk reloads the page, at most once in half a minute', () => {
  const start = Date.parse('2026-03-01T08:00:00Z')
  const answers = [0, 10_000, 29_999, 31_000].map((later) => reloadOnStaleChunk(staleChunk, start + later))
  expect(answers).toEqual([true, false, false, true])
  expect(location.reload).toHaveBeenCalledTimes(2)
})

test('in a browser that stores nothing, a missing chunk never reloads the page, because nothing would end that', () => {
  // The time has to be written before the page reloads, so a failed write already returns false.
  vi.stubGlobal('sessionStorage', undefined)
  expect(reloadOnStaleChunk(staleChunk)).toBe(false)
  expect(location.reload).not.toHaveBeenCalled()
})

test('while there is unsaved text, a missing chunk doesn’t reload the page yet', async () => {
  vi.useFakeTimers()
  watchTextInput()
  const field = document.body.appendChild(document.createElement('textarea'))
  field.dispatchEvent(new Event('beforeinput', { bubbles: true }))
  field.value = '左腿有点紧'
  expect(reloadOnStaleChunk(staleChunk)).toBe(false)
  // The waiting loop sets its next timer only after an `await`, so the clock has to advance
  // asynchronously. Once the field is gone, the next check, at most a second later, finds the page
  // free and tries the reload again.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(location.reload).not.toHaveBeenCalled()
  field.remove()
  await vi.advanceTimersByTimeAsync(1000)
  expect(location.reload).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

test('without a network, a missing chunk doesn’t reload the page, and the network’s return doesn’t either', () => {
  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  // The offline check returns before a time is stored or a wait begins, so nothing is left that
  // could reload the page later.
  expect(reloadOnStaleChunk(staleChunk)).toBe(false)
  online.mockReturnValue(true)
  window.dispatchEvent(new Event('online'))
  expect(location.reload).not.toHaveBeenCalled()
})

test.each([
  ['IMPORTING A MODULE SCRIPT FAILED', true],
  ['Unable to preload CSS for /assets/x.css', true],
  ['‘text/html’ is not a valid JavaScript MIME type.', true],
  ['Network Error', false],
  [undefined, false],
])('whether the failure "%s" reloads the page: %s', (failure, expected) =>
  expect(reloadOnStaleChunk(failure)).toBe(expected),
)

test('an unhandled failure is suppressed only if it reloads the page', () => {
  installStaleChunkReload()
  const raise = (reason: unknown) => {
    const event = Object.assign(new Event('unhandledrejection', { cancelable: true }), { reason })
    window.dispatchEvent(event)
    return event.defaultPrevented
  }
  // The second stale chunk comes within 30 seconds of the reload, so its event isn't cancelled.
  expect([raise(new Error('Network Error')), raise(staleChunk), raise(staleChunk)]).toEqual([
    false,
    true,
    false,
  ])
})
