/** Work that continues on its own while any number of connections listen to it */

export interface WithListeners {
  /** Called whenever there is something new, and at the end */
  listeners: Set<() => void>
}

export function notifyListeners({ listeners }: WithListeners) {
  for (const tell of listeners) tell()
}

/** Waits for the next change. False if there was none within `patience` milliseconds */
export const nextChange = ({ listeners }: WithListeners, patience: number) =>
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

/** A stream without news sends something after so many milliseconds, or the connection would be taken for broken. */
export const HEARTBEAT_MS = 5000

/** Sends server-sent events as soon as they are produced. */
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
