import { exchange, readAnswer, type ExchangeAnswer, type ExchangeFailure } from '@/lib/requests/exchange'
import { getUserTimeZone } from '@/lib/time'
import type { AnswerToParse } from './activity-worker'

/** The page parses answers up to this size itself, too quickly to be noticed. */
const SHORT = 64 * 1024

/**
 * Like `exchange`, but parses long answers, such as a run with its samples, in a worker. Without workers the page does
 * it.
 */
export const exchangeInWorker: typeof exchange = async (parcel, signal) => {
  if (typeof Worker === 'undefined') return exchange(parcel, signal)
  // Started now, so that it is ready when the answer arrives
  const worker = new Worker(new URL('./activity-worker.ts', import.meta.url), { type: 'module' })
  let settle!: (answer: ExchangeAnswer | ExchangeFailure | null) => void
  const answer = new Promise<ExchangeAnswer | ExchangeFailure | null>((resolve) => {
    settle = resolve
  })
  const cancel = () => settle({ reason: 'canceled' })
  worker.addEventListener('message', ({ data }) => settle(data))
  // If the worker fails, for example because an update removed its file, the page parses the answer.
  worker.addEventListener('error', () => settle(null))
  signal.addEventListener('abort', cancel)
  const outcome = await exchange(parcel, signal, async (response, expects) => {
    const text = await response.blob()
    if (text.size > SHORT) {
      const { status, headers } = response
      const order: AnswerToParse = { text, status, headers: [...headers], timeZone: getUserTimeZone() }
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
