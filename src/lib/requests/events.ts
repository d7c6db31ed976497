import { parseJson } from '../checks'

/** One server-sent event. Without a name, `event` is "message"; `id` is the last id that the service sent. */
export interface StreamedEvent {
  id: string
  event: string
  data: string
}

/**
 * Yields the events of a streamed answer as they arrive; leaving the loop closes the stream. The last event may lack the
 * empty line after it, but is dropped if the stream has ended within its JSON. `onBytes` is called for everything that
 * arrives, heartbeats too.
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
      if (!done) onBytes?.()
      const text = done ? '\n\n' : decoder.decode(value, { stream: true })
      if (!text) continue
      // The `\n` of a `\r\n` that was split between two chunks; its `\r` has ended the line already.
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
        const whole = data.join('\n')
        const isCutOff = done && whole.startsWith('{') && parseJson(whole) === null
        if (data.length && !isCutOff) yield { id, event: event || 'message', data: whole }
        event = ''
        data = []
      }
      if (done) return
    }
  } finally {
    reader.cancel().catch(() => {})
  }
}
