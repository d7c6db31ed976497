import type { ChatMessage } from '@/lib/api/chat'
import type { ErrorTexts } from '@/lib/api/errors'
import { toolResultOf } from '../process/tool-result'
import { isUserMessage } from './records'

/** Notes that the coach keeps of a conversation, once the runner agrees */

export const COACH_NOTE_MAX_CHARS = 200
/** A question that begins so asks for one. */
export const SAVE_NOTE_MARK = '【存为教练笔记】'

export const coachNoteErrorTexts: ErrorTexts = {
  'coach-note-draft-not-found': '这条草稿已过期，请重新点一次「存为教练笔记」',
  'coach-note-text-required': '笔记不能为空',
  'coach-note-draft-unavailable': '小模型暂时没配好，这次整理不了',
  'coach-note-draft-model-failed': '小模型这次没响应，请稍后再试',
  'coach-note-draft-nothing-to-note': '这条回复里没有可记的训练原则',
  'coach-note-message-not-found': '找不到那条回复，请刷新后再试',
  'coach-note-not-a-save-turn': '这条回复不是「存为教练笔记」那一轮的',
}

const isSuggestedNote = (message: ChatMessage) =>
  message.role === 'tool' &&
  message.toolName === 'suggestCoachNote' &&
  toolResultOf(message).record.status === 'suggested'

/** The reply that the runner wanted noted, where the coach offered no draft of his own; -1 without one. */
export function saveTurnReplyIndex(messages: readonly ChatMessage[], isStreaming: boolean): number {
  const question = messages.map(isUserMessage).lastIndexOf(true)
  const isAsked = !isStreaming && messages[question]?.content.trimStart().startsWith(SAVE_NOTE_MARK)
  if (!isAsked || messages.slice(question).some(isSuggestedNote)) return -1
  const isReply = ({ role, content, toolCalls }: ChatMessage, place: number) =>
    place > question && role === 'assistant' && content.trim() !== '' && !toolCalls?.length
  return messages.map(isReply).lastIndexOf(true)
}
