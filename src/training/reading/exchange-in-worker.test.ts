/*
 * Tests how `exchangeInWorker` divides the parsing between worker and page, without a network or a
 * real worker. The fake worker passes itself to `answer`, which each test sets before the request,
 * and `ended` is reset before each test to count terminations.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ExchangeRequest } from '@/lib/requests/exchange'
import { exchangeInWorker } from './exchange-in-worker'

const parcel: ExchangeRequest = {
  url: '/api/statistic/train/7',
  method: 'GET',
  headers: {},
  credentials: 'include',
  timeoutMs: 1000,
  expects: 'json',
}

/** Long enough for the worker */
const long = { code: 200, data: 'x'.repeat(100_000) }
let ended = 0
/** What the worker does when it gets a message */
let answer: (worker: EventTarget) => void
beforeEach(() => {
  ended = 0
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(long))
  vi.stubGlobal(
    'Worker',
    class extends EventTarget {
      terminate() {
        ended += 1
      }
      postMessage() {
        // The reply comes after `postMessage` has returned, as from a real worker.
        queueMicrotask(() => answer(this))
      }
    },
  )
})

test('a long answer is parsed in a worker, which is terminated after that or when the request is cancelled', async () => {
  answer = (worker) => worker.dispatchEvent(new MessageEvent('message', { data: { status: 200 } }))
  expect(await exchangeInWorker(parcel, new AbortController().signal)).toEqual({ status: 200 })

  answer = () => {}
  const waiting = new AbortController()
  const read = exchangeInWorker(parcel, waiting.signal)
  waiting.abort()
  expect(await read).toEqual({ reason: 'canceled' })
  expect(ended).toBe(2)
})

test('the page parses an answer itself if it is short, or if the worker does not load', async () => {
  const { signal } = new AbortController()
  answer = (worker) => worker.dispatchEvent(new Event('error'))
  // About 100,000 bytes exceed the limit of 65,536, so the worker is asked first. After its error
  // the page parses the blob that it still holds.
  expect(await exchangeInWorker(parcel, signal)).toMatchObject({ status: 200, body: long })

  // Twelve bytes stay in the page; this silent worker would never settle them.
  answer = () => {}
  vi.mocked(fetch).mockResolvedValue(Response.json({ code: 200 }))
  expect(await exchangeInWorker(parcel, signal)).toMatchObject({ status: 200, body: { code: 200 } })
})
