// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { ExchangeRequest } from './exchange'
import { exchangeWithProgress } from './upload-exchange'

/** Receives a part of its answer every 8 minutes. */
class SlowRequest extends EventTarget {
  static parts: number
  upload = new EventTarget()
  timeout = 0
  status = 200
  response = '{"code":200}'
  open() {}
  getAllResponseHeaders = () => ''
  send() {
    let minutes = 0
    const clock = setInterval(() => {
      minutes += 1
      // Reads `timeout` anew each minute, since `exchangeWithProgress` raises it at each progress.
      // With 9 parts, the last progress comes at minute 24 and moves the limit to 24 + 10 = 34, so
      // minute 35 is late, long before the 72 minutes of the whole answer.
      const isLate = minutes * 60_000 > this.timeout
      const isDone = minutes === 8 * SlowRequest.parts
      if (isLate || isDone) clearInterval(clock)
      if (isLate) this.dispatchEvent(new Event('timeout'))
      else if (isDone) this.dispatchEvent(new Event('load'))
      else if (minutes % 8 === 0 && minutes < 30) this.dispatchEvent(new ProgressEvent('progress'))
    }, 60_000)
  }
}

test.each([
  ['arrives although it takes 24 minutes', 3, { status: 200 }],
  ['ends with a timeout once nothing has arrived for 10 minutes', 9, { reason: 'timeout' }],
])('a download of ten years on a slow line %s', async (_, parts, outcome) => {
  vi.useFakeTimers()
  vi.stubGlobal('XMLHttpRequest', SlowRequest)
  SlowRequest.parts = parts
  const parcel = { url: '/api/user/data-export', method: 'GET', headers: {}, timeoutMs: 600_000 }
  // Awaited only after the clock has moved, because nothing arrives before. The hour covers both
  // outcomes: the answer at minute 24 and the timeout at minute 35.
  const answer = exchangeWithProgress({})(
    { ...parcel, credentials: 'include', expects: 'json' } satisfies ExchangeRequest,
    new AbortController().signal,
  )
  await vi.advanceTimersByTimeAsync(3_600_000)
  vi.useRealTimers()
  expect(await answer).toMatchObject(outcome)
})
