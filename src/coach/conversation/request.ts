import type { ChatMessage } from '@/lib/api/chat'
import type { ChatTurnRequest } from '@/lib/api/chat-stream'
import type { QueuedSend } from './outbox'
import { toWireMessage, type Conversation } from './records'
import { answerSettings } from './settings'

/** What the service is told with a question */
export function requestOf(
  { id, title, sources, sourceScope }: Conversation,
  question: ChatMessage,
  { id: _id, text: _text, attachments, formAnswer, ...options }: QueuedSend,
  isRetry: boolean,
): ChatTurnRequest {
  const readsBooks = options.focusSourceId !== undefined || sources.some(({ enabled }) => enabled)
  return {
    id,
    title,
    message: toWireMessage(question),
    ...answerSettings(),
    ...(attachments.length && { attachmentIds: attachments.map((image) => image.id) }),
    ...(readsBooks && { sourceScope }),
    ...options,
    ...(formAnswer && { formAnswer: { cardId: formAnswer.cardId, answers: formAnswer.answers } }),
    ...(isRetry && { retry: true }),
  }
}
