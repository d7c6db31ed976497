import type { DirectMessage } from '@/lib/api/talk'
import type { DateKey } from '@/lib/time'
import { formatChatTime, needsTimeDivider } from '@/talk/chat-time'
import type { UnsentMessage } from '@/talk/sending/talks'
import { messageKey } from '@/talk/transcript'

/** A message in a chat, and what is shown around it */
export interface ChatRow {
  /** The runner's own message has the same key before and after the service has it. */
  key: string
  message: DirectMessage
  /** The time above the first message and after a pause; otherwise empty */
  divider: string
  /** Starts a group: messages by one person, without a pause or a nudge in between */
  isFirst: boolean
  /** The last of the runner's messages in a row, without questions to the coach; for the read receipt */
  endsOwn: boolean
  unsent?: UnsentMessage
}

const isOwnWords = (message: DirectMessage | undefined) => Boolean(message?.mine && message.kind !== 'AI')

export function chatRows(
  messages: readonly DirectMessage[],
  unsent: readonly UnsentMessage[],
  today: DateKey,
): ChatRow[] {
  const waiting = new Map(unsent.map((one) => [one.message, one]))
  const all = [...messages, ...waiting.keys()]
  return all.map((message, index) => {
    const [before, next] = [all[index - 1], all[index + 1]]
    const isLater = needsTimeDivider(before, message)
    return {
      key: messageKey(message),
      message,
      divider: isLater ? formatChatTime(message.createdAt, today, true) : '',
      isFirst: isLater || before?.kind === 'POKE' || before?.mine !== message.mine,
      endsOwn: isOwnWords(message) && !isOwnWords(next),
      unsent: waiting.get(message),
    }
  })
}
