/** Work that goes on by itself while any number of connections listen to it */

export interface Heard {
  /** Called whenever there is something new, and at the end */
  listeners: Set<() => void>
}

export function ring({ listeners }: Heard) {
  for (const tell of listeners) tell()
}

/** False when nothing has come for so long */
export const nextNews = ({ listeners }: Heard, patience: number) =>
  new Promise<boolean>((resolve) => {
    const settle = (isNews: boolean) => {
      clearTimeout(timer)
      listeners.delete(hear)
      resolve(isNews)
    }
    const hear = () => settle(true)
    const timer = setTimeout(settle, patience, false)
    listeners.add(hear)
  })

/** The line would be taken for dead without a word now and then. */
export const HEARTBEAT = 5000

/** Server-sent events, each as soon as it is there */
export function eventStream(frames: AsyncGenerator<string, void>): Response {
  const encoder = new TextEncoder()
  const body = new ReadableStream({
    async pull(controller) {
      const { value, done } = await frames.next()
      if (done) controller.close()
      else controller.enqueue(encoder.encode(value))
    },
    cancel: () => void frames.return(),
  })
  return new Response(body, {
    headers: { 'Content-Type': 'text/event-stream', 'X-Accel-Buffering': 'no' },
  })
}
