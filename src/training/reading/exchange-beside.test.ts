/*
 * Checks which side parses an answer, the worker or the page. `fetch` and `Worker` are replaced,
 * and each test sets `answer` to make the worker reply, fail or stay silent. `ended` counts the
 * calls of `terminate`, so a worker that was left running would make the count too low.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Parcel } from '@/lib/requests/exchange'
import { exchangeBeside } from './exchange-beside'

const parcel: Parcel = {
  url: '/api/statistic/train/7',
  method: 'GET',
  headers: {},
  credentials: 'include',
  timeoutMs: 1000,
  expects: 'json',
}

/** As a watch records by the second */
const long = { code: 200, data: 'x'.repeat(100_000) }
let ended = 0
/** What its worker does with an order */
let answer: (worker: EventTarget) => void
beforeEach(() => {
  ended = 0
  // A `Response` body can be read only once, so each call gets a new one.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(long))
  vi.stubGlobal(
    'Worker',
    class extends EventTarget {
      terminate() {
        ended += 1
      }
      postMessage() {
        queueMicrotask(() => answer(this))
      }
    },
  )
})

test('a long answer is read in a worker, which ends with it or when nobody waits any more', async () => {
  answer = (worker) => worker.dispatchEvent(new MessageEvent('message', { data: { status: 200 } }))
  expect(await exchangeBeside(parcel, new AbortController().signal)).toEqual({ status: 200 })

  // This worker stays silent, so it can't settle the read; the abort has to.
  answer = () => {}
  const waiting = new AbortController()
  const read = exchangeBeside(parcel, waiting.signal)
  waiting.abort()
  expect(await read).toEqual({ reason: 'canceled' })
  expect(ended).toBe(2)
})

test('the page reads by itself what is short, and where the worker does not load', async () => {
  const { signal } = new AbortController()
  answer = (worker) => worker.dispatchEvent(new Event('error'))
  expect(await exchangeBeside(parcel, signal)).toMatchObject({ status: 200, body: long })

  answer = () => {}
  vi.mocked(fetch).mockResolvedValue(Response.json({ code: 200 }))
  expect(await exchangeBeside(parcel, signal)).toMatchObject({ status: 200, body: { code: 200 } })
})
