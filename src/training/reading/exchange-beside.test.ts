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

let ended = 0
/** What its worker does with an order */
let answer: (worker: EventTarget) => void
beforeEach(() => {
  ended = 0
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

test('a read ends its worker, with its answer or when nobody waits any more', async () => {
  answer = (worker) => worker.dispatchEvent(new MessageEvent('message', { data: { status: 200 } }))
  expect(await exchangeBeside(parcel, new AbortController().signal)).toEqual({ status: 200 })

  answer = () => {}
  const waiting = new AbortController()
  const read = exchangeBeside(parcel, waiting.signal)
  waiting.abort()
  expect(await read).toEqual({ reason: 'canceled' })
  expect(ended).toBe(2)
})

test('where the worker does not load, the page reads by itself', async () => {
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json({ code: 200 }))
  answer = (worker) => worker.dispatchEvent(new Event('error'))
  const { signal } = new AbortController()
  expect(await exchangeBeside(parcel, signal)).toMatchObject({ status: 200, body: { code: 200 } })
})
