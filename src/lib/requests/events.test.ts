/*
 * Feeds `readEvents` with hand-made byte streams and compares what it yields. `cut` splits the
 * encoded text and `streamOf` serves the pieces through a real `Response`, noting whether the
 * reader cancelled it. The result must not depend on where chunks or lines end.
 */
import { expect, test } from 'vitest'
import { readEvents, type StreamedEvent } from './events'

function streamOf(chunks: Uint8Array[]) {
  // An object, because `cancel` sets the flag after `streamOf` has returned; a copied boolean
  // would stay false.
  const state = { isClosed: false }
  const body = new ReadableStream<Uint8Array>(
    {
      pull(controller) {
        const chunk = chunks.shift()
        if (chunk) controller.enqueue(chunk)
        else controller.close()
      },
      cancel() {
        state.isClosed = true
      },
    },
    { highWaterMark: 0 },
  )
  return { response: new Response(body), state }
}

/**
 * Cuts bytes, not characters, so small sizes split the Chinese and the emoji: 5 bytes at size 2
 * give chunks of 2, 2 and 1.
 */
const cut = (bytes: Uint8Array, size: number) =>
  Array.from({ length: Math.ceil(bytes.length / size) }, (_, at) => bytes.slice(at * size, (at + 1) * size))

const LINES = [
  '\uFEFF: heartbeat',
  '',
  'id: 7',
  'event: message.delta',
  'data: {"text":"慢跑🏃',
  'data:  三公里"}',
  '',
  'event: dropped, it has no data',
  '',
  'retry: 10',
  'data:a: b',
  '',
  'id',
  'data',
  '',
  'id: 9',
  'data: {"text":"half an eve',
]
/**
 * The second event keeps id 7 but not the name, which lasts for one event; a bare `id` then clears
 * the id. Event 9 is missing because its JSON is cut off.
 */
const EVENTS: StreamedEvent[] = [
  { id: '7', event: 'message.delta', data: '{"text":"慢跑🏃\n 三公里"}' },
  { id: '7', event: 'message', data: 'a: b' },
  { id: '', event: 'message', data: '' },
]

test.each(['\n', '\r\n', '\r'])(
  'the same events are read however the stream is split into chunks, with lines that end in %j',
  async (end) => {
    const bytes = new TextEncoder().encode(LINES.join(end))
    for (const size of [1, 2, 3, 5, 7, 64, bytes.length]) {
      const chunks = cut(bytes, size)
      // Counted beforehand, since `pull` empties the array.
      const sent = chunks.length
      let chunkCount = 0
      const events: StreamedEvent[] = []
      const onBytes = () => {
        chunkCount += 1
      }
      for await (const event of readEvents(streamOf(chunks).response, { onBytes })) events.push(event)
      expect(events, `chunks of ${size}`).toEqual(EVENTS)
      expect(chunkCount).toBe(sent)
    }
  },
)

test('an event is yielded as soon as it is complete, and leaving the loop closes the stream', async () => {
  // The second `\r` completes the event, without waiting to see whether `\n` follows.
  const { response, state } = streamOf(
    ['data: 1\r\r', '\ndata: 2\n\n'].map((text) => new TextEncoder().encode(text)),
  )
  for await (const { data } of readEvents(response)) {
    expect(data).toBe('1')
    break
  }
  expect(state.isClosed).toBe(true)
})

test.each(['data: {"text":"好"}', 'data: {"text":"好"}\r\n', 'event: done\ndata: [DONE]'])(
  'the last event of a stream is read although no empty line follows it: %j',
  async (end) => {
    const events: StreamedEvent[] = []
    const chunks = cut(new TextEncoder().encode(`data: 1\n\n${end}`), 4)
    for await (const event of readEvents(streamOf(chunks).response)) events.push(event)
    // `.` stops at a line break, so the expected data excludes the `\r\n`.
    expect(events.map(({ data }) => data)).toEqual(['1', /data: (.*)/.exec(end)![1]])
  },
)
