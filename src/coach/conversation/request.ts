/*
 * Builds the body of a chat request from the conversation, the question and the settings of this
 * device. Optional fields are left out rather than sent empty. The options are spread after the
 * settings, so a question's own depth wins over the chosen one. Its `id` is taken out first, since
 * it would otherwise replace the conversation's.
 */
import type { ChatMessage } from '@/lib/api/coach'
import type { ChatTurnRequest } from '@/lib/api/coach-stream'
import type { QuotedContext } from '@/lib/navigation'
import type { QueuedQuestion } from '@/coach/composer/question-queue'
import { toWireMessage, type Conversation } from './records'
import { answerSettings } from './settings'

/** What goes with a question besides its text and pictures */
export type TurnOptions = Partial<
  Pick<
    ChatTurnRequest,
    'skill' | 'depth' | 'quotedSource' | 'routingMode' | 'originVisualKind' | 'sourceScope' | 'focusSourceId'
  > &
    Pick<ChatMessage, 'formAnswer'>
>

export type Question = QueuedQuestion & TurnOptions

/** The options that another room passes along with its question */
export const optionsOf = ({ quoted }: QuotedContext): TurnOptions => ({
  ...(quoted && { quotedSource: quoted }),
})

/** The body of the request that sends a question */
export function requestOf(
  { id, title, sources, sourceScope }: Conversation,
  question: ChatMessage,
  { id: _id, text: _text, isTried: _isTried, attachments, formAnswer, ...options }: Question,
  isRetry: boolean,
): ChatTurnRequest {
  // One enabled source or a focused one is enough. Otherwise the conversation's scope is left out,
  // though a scope among the question's own options is still sent.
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
