import { exchange, readAnswer, type Answer, type NoAnswer } from '@/lib/requests/exchange'
import { getUserTimeZone } from '@/lib/time'
import type { Order } from './activity-worker'

/** Bytes that the page reads before anybody notices */
const SHORT = 64 * 1024

/** Like `exchange`, but what a watch recorded by the second is read in a worker; where there can be none, in the page. */
export const exchangeBeside: typeof exchange = async (parcel, signal) => {
  if (typeof Worker === 'undefined') return exchange(parcel, signal)
  // It gets ready while the answer is on its way.
  const worker = new Worker(new URL('./activity-worker.ts', import.meta.url), { type: 'module' })
  let settle!: (answer: Answer | NoAnswer | null) => void
  const answer = new Promise<Answer | NoAnswer | null>((resolve) => {
    settle = resolve
  })
  const cancel = () => settle({ reason: 'canceled' })
  worker.addEventListener('message', ({ data }) => settle(data))
  // Its file didn't come, as after an update of the app.
  worker.addEventListener('error', () => settle(null))
  signal.addEventListener('abort', cancel)
  const outcome = await exchange(parcel, signal, async (response, expects) => {
    const text = await response.blob()
    if (text.size > SHORT) {
      const { status, headers } = response
      const order: Order = { text, status, headers: [...headers], timeZone: getUserTimeZone() }
      worker.postMessage(order, [])
      const read = await answer
      if (read) return read
    }
    return readAnswer(new Response(text.size ? text : null, response), expects)
  })
  signal.removeEventListener('abort', cancel)
  worker.terminate()
  return outcome
}
