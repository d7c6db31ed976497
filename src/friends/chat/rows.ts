import type { DirectMessage } from '@/lib/api/talk'
import { formatChatTime, needsTimeDivider } from '@/talk/chat-time'
import type { UnsentMessage } from '@/talk/sending/talks'
import { messageKey } from '@/talk/transcript'

/** What stands below each other in a chat */
export interface ChatRow {
  /** Of an own message the same before and after it arrived */
  key: string
  message: DirectMessage
  /** When it went on after a while; empty where it is the same talk */
  divider: string
  /** Somebody begins to speak. */
  isFirst: boolean
  /** The last of several own ones says whether they were read. */
  endsOwn: boolean
  unsent?: UnsentMessage
}

const isOwnWords = (message: DirectMessage | undefined) => Boolean(message?.mine && message.kind !== 'AI')

export function chatRows(messages: readonly DirectMessage[], unsent: readonly UnsentMessage[]): ChatRow[] {
  const waiting = new Map(unsent.map((one) => [one.message, one]))
  const all = [...messages, ...waiting.keys()]
  return all.map((message, place) => {
    const [before, next] = [all[place - 1], all[place + 1]]
    const isLater = needsTimeDivider(before, message)
    return {
      key: messageKey(message),
      message,
      divider: isLater ? formatChatTime(message.createdAt, Date.now(), true) : '',
      isFirst: isLater || before?.kind === 'POKE' || before?.mine !== message.mine,
      endsOwn: isOwnWords(message) && !isOwnWords(next),
      unsent: waiting.get(message),
    }
  })
}
