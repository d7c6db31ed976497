/*
 * Polls the service after an answer until the cached conversation has both a title and reply
 * chips, or the tries run out. `waitForExtras` drives the loop: it pauses, reads through
 * `readExtras`, and merges the result with `applyExtras`. The flag `hasExtras` is shared by all
 * conversations; once it is false, the whole conversation is read again instead of the extras.
 */
import { chatApi, type ConversationExtras } from '@/lib/api/coach'
import { responseOf } from '@/lib/requests/request-error'
import { wait } from '@/lib/requests/transport'
import { cachedConversation, readConversationAgain, updateCachedConversation } from './reading'
import { latestAssistantReply, replyChipsOf, type Conversation } from './records'
import { isUntitled } from '@/lib/coach/conversation-title'

/** The service adds a title and the suggested next questions shortly after an answer. */

const TRIES = 6
/**
 * Six tries with this pause make at least three seconds of waiting, plus the requests.
 */
const PAUSE_MS = 500
/** Statuses of a service that doesn't have this endpoint */
const UNKNOWN = [404, 405, 501]

let hasExtras = true

function withChips(messages: Conversation['messages'], extras: ConversationExtras): Conversation['messages'] {
  const reply = latestAssistantReply(messages)
  // A missing id on either side counts as a match. Chips meant for `a1` are dropped if the latest
  // reply is `a2`.
  const isSameReply =
    !extras.lastAssistantMessageId || !reply?.id || reply.id === extras.lastAssistantMessageId
  const replyChips = replyChipsOf(extras.replyChips)
  if (!reply || !replyChips || !isSameReply) return messages
  return messages.map((message) => (message === reply ? { ...message, replyChips } : message))
}

/**
 * `cached` must be freshly read, because its messages are written back whole and an older copy
 * would undo newer ones.
 */
function applyExtras(cached: Conversation, extras: ConversationExtras) {
  const { title, titleSource, titleGeneratedAt } = extras
  updateCachedConversation(cached.id, {
    // The runner's own title stays.
    ...(cached.titleSource !== 'MANUAL' && { title, titleSource, titleGeneratedAt }),
    messages: withChips(cached.messages, extras),
  })
}

async function readExtras(id: number): Promise<ConversationExtras | null> {
  if (!hasExtras) return null
  try {
    const { code, data } = await chatApi.getConversationExtras(id)
    return code === 200 && data?.id === id ? data : null
  } catch (failure) {
    // A 404 clears the flag and gives null. A 500, or a failure without a status (taken as 0), is
    // thrown on and ends the polling.
    hasExtras = !UNKNOWN.includes(responseOf(failure).status ?? 0)
    if (hasExtras) throw failure
    return null
  }
}

const isMissing = (conversation: Conversation) =>
  isUntitled(conversation) || !latestAssistantReply(conversation.messages)?.replyChips

/** Reads the title and the suggested questions, if necessary several times. Ends early if another question is asked. */
export async function waitForExtras(id: number, isStillLatest: () => boolean) {
  for (let tries = 0; tries < TRIES; tries += 1) {
    const before = cachedConversation(id)
    if (!before || !isMissing(before)) return
    await wait(PAUSE_MS)
    if (!cachedConversation(id) || !isStillLatest()) return
    const extras = await readExtras(id)
    // The conversation may have changed or gone during the request, so the earlier `before` can't
    // be used here.
    const cached = cachedConversation(id)
    if (!cached || !isStillLatest()) return
    if (extras) applyExtras(cached, extras)
    else if (!hasExtras) await readConversationAgain(id)
  }
}
