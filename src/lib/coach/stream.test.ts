// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { ChatTurnRequest } from '@/lib/api/coach-stream'
import { chatStream } from './stream'

/**
 * A minimal turn: these tests look at what comes back, not at what is sent.
 */
const question: ChatTurnRequest = { id: 1, title: '周末', message: { role: 'USER', content: '怎么跑' } }

/** The service's side of one stream; `say(null)` closes it. */
function serve(answer: (say: (text: string | null) => void) => unknown, type = 'text/event-stream') {
  const encoder = new TextEncoder()
  vi.stubGlobal('fetch', async (url: string, { signal }: RequestInit = {}) => {
    if (!url.endsWith('/chat-stream')) return Response.json({ code: 200, data: { token: 'csrf' } })
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        // A stubbed `fetch` has to connect the signal to the body itself. Otherwise a read that is
        // waiting would never fail, and neither silence nor the runner could end the stream.
        signal?.addEventListener('abort', () => controller.error(signal.reason))
        answer((text) => (text === null ? controller.close() : controller.enqueue(encoder.encode(text))))
      },
    })
    return new Response(body, { headers: { 'Content-Type': type } })
  })
}

/**
 * Turns a failure into text instead of rejecting, so that a test also sees the events that came
 * before it. `end` is undefined if the stream ended normally.
 */
async function hear(signal?: AbortSignal) {
  const events: string[] = []
  const end = await (async () => {
    for await (const { event, data } of chatStream(1, question, { signal }))
      events.push(`${event} ${JSON.stringify(data)}`)
  })().catch((failure: Error) => `${failure.name} ${failure.message}`)
  return { events, end }
}

test('events arrive parsed, and a `done` event follows even if the service sends none', async () => {
  serve((say) => {
    // Only three of these four blocks are events: a line that starts with a colon is a comment.
    // `慢跑` isn't JSON, so it stays text.
    say('data: {"content":"先"}\n\ndata: 慢跑\n\n: still there\n\nevent: tool.call\ndata: {"id":"a"}\n\n')
    // `[DONE]` ends the answer whatever the name of its event; neither that event nor the ones
    // after it are yielded.
    say('event: step.start\ndata: [DONE]\n\nevent: message.delta\ndata: too late\n\n')
  })
  const events = ['message.delta {"content":"先"}', 'message.delta "慢跑"', 'tool.call {"id":"a"}']
  await expect(hear()).resolves.toEqual({ events: [...events, 'done "[DONE]"'], end: undefined })

  serve((say) => {
    say('data: 慢\n\n')
    say(null)
  })
  await expect(hear()).resolves.toEqual({ events: ['message.delta "慢"', 'done ""'], end: undefined })
})

test('a refusal that arrives in place of a stream is thrown', async () => {
  serve((say) => {
    // The response has status 200, so only its JSON type and the `code` in it show the refusal.
    say('{"code":400,"msg":"conversation-not-found","data":null}')
    say(null)
  }, 'application/json')
  await expect(hear()).resolves.toEqual({ events: [], end: 'RefusedError conversation-not-found' })
})

test('a stream ends after 90 seconds of silence, or 210 seconds with nothing but heartbeats', async () => {
  vi.useFakeTimers()
  const SILENT = 'ChatStreamIdleError chat-stream-idle'
  serve(() => {})
  const silent = hear()
  await vi.advanceTimersByTimeAsync(90_000)
  await expect(silent).resolves.toEqual({ events: [], end: `${SILENT}-90000ms` })

  // Each heartbeat restarts the 90-second timer, at 60, 120 and 180 seconds, but not the
  // 210-second one, which therefore runs out first.
  serve((say) => setInterval(() => say('event: heartbeat\ndata: {}\n\n'), 60_000))
  const idle = hear()
  await vi.advanceTimersByTimeAsync(210_000)
  await expect(idle).resolves.toMatchObject({ end: `${SILENT}-210000ms` })
  vi.useRealTimers()
})

test('an answer that the runner stops ends as aborted, not as a network failure', async () => {
  const stop = new AbortController()
  serve((say) => say('data: 慢\n\n'))
  const heard = hear(stop.signal)
  // The signal's reason is passed on to the request. It is an `AbortError` and no `TypeError`, so
  // it is thrown as it is.
  await vi.waitFor(() => stop.abort())
  await expect(heard).resolves.toMatchObject({ end: expect.stringContaining('AbortError') })
})
