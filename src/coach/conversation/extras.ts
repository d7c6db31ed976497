import { chatApi, type ConversationExtras } from '@/lib/api/coach'
import { responseOf } from '@/lib/requests/request-error'
import { wait } from '@/lib/requests/transport'
import { heldConversation, readConversationAgain, revise } from './reading'
import { latestAssistantReply, replyChipsOf, type Conversation } from './records'
import { isUntitled } from '@/lib/coach/conversation-title'

/** A moment after an answer the service finds a title and the questions that follow from it. */

const TRIES = 6
const PAUSE_MS = 500
/** A service that doesn't know the address */
const UNKNOWN = [404, 405, 501]

let hasExtras = true

function withChips(messages: Conversation['messages'], extras: ConversationExtras): Conversation['messages'] {
  const reply = latestAssistantReply(messages)
  const isTheirs = !extras.lastAssistantMessageId || !reply?.id || reply.id === extras.lastAssistantMessageId
  const replyChips = replyChipsOf(extras.replyChips)
  if (!reply || !replyChips || !isTheirs) return messages
  return messages.map((message) => (message === reply ? { ...message, replyChips } : message))
}

function take(held: Conversation, extras: ConversationExtras) {
  const { title, titleSource, titleGeneratedAt } = extras
  revise(held.id, {
    // The runner's own title stays.
    ...(held.titleSource !== 'MANUAL' && { title, titleSource, titleGeneratedAt }),
    messages: withChips(held.messages, extras),
  })
}

async function readExtras(id: number): Promise<ConversationExtras | null> {
  if (!hasExtras) return null
  try {
    const { code, data } = await chatApi.getConversationExtras(id)
    return code === 200 && data?.id === id ? data : null
  } catch (failure) {
    hasExtras = !UNKNOWN.includes(responseOf(failure).status ?? 0)
    if (hasExtras) throw failure
    return null
  }
}

const isMissing = (conversation: Conversation) =>
  isUntitled(conversation) || !latestAssistantReply(conversation.messages)?.replyChips

/** Until everything is there, or another question is asked. */
export async function followUp(id: number, isStillLatest: () => boolean) {
  for (let tries = 0; tries < TRIES; tries += 1) {
    const before = heldConversation(id)
    if (!before || !isMissing(before)) return
    await wait(PAUSE_MS)
    if (!heldConversation(id) || !isStillLatest()) return
    const extras = await readExtras(id)
    const held = heldConversation(id)
    if (!held || !isStillLatest()) return
    if (extras) take(held, extras)
    else if (!hasExtras) await readConversationAgain(id)
  }
}
