/** One server-sent event. Where the service names none, `event` is "message"; `id` is the last one it gave. */
export interface StreamedEvent {
  id: string
  event: string
  data: string
}

/**
 * The events of a streamed answer, as they arrive; leaving the loop closes the stream. One that breaks off before its
 * blank line may be half an event and is dropped. `onBytes` hears everything that comes, heartbeats too.
 */
export async function* readEvents(
  response: Response,
  { onBytes }: { onBytes?: () => void } = {},
): AsyncGenerator<StreamedEvent, void, undefined> {
  if (!response.body) return
  const reader = response.body.getReader()
  const decoder = new TextDecoder()
  let unfinished = ''
  let endedInReturn = false
  let id = ''
  let event = ''
  let data: string[] = []
  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (done) return
      onBytes?.()
      const text = decoder.decode(value, { stream: true })
      if (!text) continue
      // The other half of a line break whose first half has ended a line already
      const isHalfBreak = endedInReturn && text.startsWith('\n')
      endedInReturn = text.endsWith('\r')
      const lines = (unfinished + (isHalfBreak ? text.slice(1) : text)).split(/\r\n?|\n/)
      unfinished = lines.pop()!
      for (const line of lines) {
        if (line) {
          const [, field, content = ''] = /^([^:]*)(?:: ?(.*))?$/s.exec(line)!
          if (field === 'data') data.push(content)
          else if (field === 'event') event = content
          else if (field === 'id' && !content.includes('\0')) id = content
          continue
        }
        if (data.length) yield { id, event: event || 'message', data: data.join('\n') }
        event = ''
        data = []
      }
    }
  } finally {
    reader.cancel().catch(() => {})
  }
}
