import type { ChatMessage } from '@/lib/api/coach'
import { toolResultOf } from '../process/tool-result'
import { isUserMessage } from './records'

/** Notes that the coach keeps of a conversation, once the runner agrees */

/** A question that begins with this asks for a note. */
const SAVE_NOTE_MARK = '【存为教练笔记】'

const isSuggestedNote = (message: ChatMessage) =>
  message.role === 'tool' &&
  message.toolName === 'suggestCoachNote' &&
  toolResultOf(message).record.status === 'suggested'

/**
 * The index of the latest reply, if the latest question asks for a note, but the finished answer contains no draft of
 * one; otherwise -1
 */
export function saveTurnReplyIndex(messages: readonly ChatMessage[], isStreaming: boolean): number {
  const question = messages.map(isUserMessage).lastIndexOf(true)
  const isAsked = !isStreaming && messages[question]?.content.trimStart().startsWith(SAVE_NOTE_MARK)
  if (!isAsked || messages.slice(question).some(isSuggestedNote)) return -1
  const isReply = ({ role, content, toolCalls }: ChatMessage, index: number) =>
    index > question && role === 'assistant' && content.trim() !== '' && !toolCalls?.length
  return messages.map(isReply).lastIndexOf(true)
}
