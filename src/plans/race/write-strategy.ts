/*
 * Has the coach write a race strategy and returns only its body. `writeStrategy` creates a
 * conversation and hands `ask` to `inTemporaryConversation`, which deletes the conversation when
 * `ask` ends. `ask` reads the event stream, reports status and text to the listener, and throws
 * unless the strategy is complete.
 */
import { chatStream } from '@/lib/coach/stream'
import { extractFollowUpQuestions, streamedBody } from '@/lib/coach/next-questions'
import { chatApi } from '@/lib/api/coach'
import { RefusedError } from '@/lib/requests/envelope'
import { isRecord, positiveNumberOrNull, trimmedText } from '@/lib/checks'
import { newClientId } from '@/lib/telemetry/view-load'
import { inTemporaryConversation } from './temporary-conversation'

interface Listener {
  signal: AbortSignal
  /** What the coach is doing */
  onStatus: (status: string) => void
  /** All of the text so far */
  onText: (text: string) => void
}

/** The data of an event may also be plain text. */
const contentOf = (data: unknown) => {
  // Data without text gives an empty string, so the result can be appended or tested without
  // further checks.
  const content = isRecord(data) ? data.content : data
  return typeof content === 'string' ? content : ''
}

const BROKEN_OFF = '分析中断，请重试'

async function ask(id: number, prompt: string, { signal, onStatus, onText }: Listener): Promise<string> {
  const message = {
    id: `race-strategy-${newClientId()}`,
    role: 'USER' as const,
    content: prompt,
    createdAt: new Date().toISOString(),
  }
  let text = ''
  // Only a `done` event sets this. If the stream just ends, or `done` comes with empty data, the
  // strategy counts as broken off.
  let isComplete = false
  // Once text has arrived, reasoning and progress events are ignored, but a tool call still
  // changes the status.
  for await (const { event, data } of chatStream(id, { id, title: '比赛日策略分析', message }, { signal })) {
    if (event === 'message.delta') {
      text += contentOf(data)
      // The listener gets the whole text each time, not the new piece, so it can simply replace
      // what it shows.
      if (text.trim()) onText(streamedBody(text))
    } else if (event === 'error')
      throw new RefusedError(trimmedText(isRecord(data) && data.message) || contentOf(data) || BROKEN_OFF)
    else if (event === 'done') isComplete = data !== ''
    else if (event === 'tool.call') onStatus('正在调取成绩与训练记录…')
    else if (text) continue
    else if (event === 'reasoning.delta') onStatus('正在推演配速与策略…')
    else if (event === 'analysis.progress' && contentOf(data).trim()) onStatus(contentOf(data).trim())
  }
  // The stream broke off, and half a strategy is of no use.
  if (!isComplete) throw new RefusedError(BROKEN_OFF)
  // A complete stream may have carried no text. Then the last assistant message with content is
  // fetched from the conversation, which still exists because it is deleted only after `ask` has
  // ended.
  if (!text.trim()) {
    const { data } = await chatApi.getConversation(id)
    const said = data?.messages?.filter(({ role, content }) => role === 'ASSISTANT' && content?.trim())
    text = said?.at(-1)?.content ?? ''
  }
  const { body } = extractFollowUpQuestions(text.trim())
  if (!body) throw new RefusedError('未生成策略正文，请重试')
  return body
}

/** The coach writes the strategy in a temporary conversation, which is deleted afterwards, even if he fails. */
export async function writeStrategy(prompt: string, listener: Listener): Promise<string> {
  listener.onStatus('正在读取档案与课表…')
  const { code, msg, data } = await chatApi.createConversation()
  const id = positiveNumberOrNull(data?.id)
  // Both 200 and 0 count as success, but without a positive id there is nothing to ask or delete.
  if ((code !== 200 && code !== 0) || !id) throw new RefusedError(msg || '创建分析失败，请稍后重试')
  return inTemporaryConversation(id, () => ask(id, prompt, listener))
}
