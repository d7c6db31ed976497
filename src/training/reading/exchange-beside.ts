import { exchange, type Answer, type NoAnswer } from '@/lib/requests/exchange'
import { getUserTimeZone } from '@/lib/time'
import type { Order } from './activity-worker'

/** Like `exchange`, in a worker of its own; where there can be none, in the page. */
export const exchangeBeside: typeof exchange = (parcel, signal) => {
  if (typeof Worker === 'undefined') return exchange(parcel, signal)
  return new Promise((resolve) => {
    const worker = new Worker(new URL('./activity-worker.ts', import.meta.url), { type: 'module' })
    const end = (outcome: Answer | NoAnswer | Promise<Answer | NoAnswer>) => {
      worker.terminate()
      signal.removeEventListener('abort', cancel)
      resolve(outcome)
    }
    const cancel = () => end({ reason: 'canceled' })
    signal.addEventListener('abort', cancel)
    if (signal.aborted) return cancel()
    worker.addEventListener('message', ({ data }: MessageEvent<Answer | NoAnswer>) => end(data))
    // Its file didn't come, as after an update of the app.
    worker.addEventListener('error', () => end(exchange(parcel, signal)))
    const order: Order = { parcel, timeZone: getUserTimeZone() }
    worker.postMessage(order, [])
  })
}
