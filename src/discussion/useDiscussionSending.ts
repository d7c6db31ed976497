import { discussionApi, discussionKey } from '@/lib/api/team-discussion'
import { answerPreviewText } from '@/talk/message-texts'
import type { OutgoingMessage } from '@/talk/sending/talks'
import { useReply } from '@/talk/sending/useReply'
import { messagePreviewText } from '@/talk/transcript'
import type { Discussion } from './useDiscussion'

/** Sends what the runner writes, as a reply if they have chosen a message. */
export function useDiscussionSending(
  { log, sending, unread }: Discussion,
  teamId: number,
  nameOf: (userId: number, fallback: string) => string,
) {
  const reply = useReply(sending.draft, {
    find: (quoted) => log.messages.value.find(({ id }) => id === quoted.id),
    key: discussionKey(teamId),
    read: ({ id }) => discussionApi.getDiscussionMessage(teamId, id),
    describe({ followsUp }, message) {
      const name = message ? nameOf(message.author.userId, message.author.displayName || '团队成员') : ''
      const text = followsUp ? answerPreviewText(message?.ai?.answer) : messagePreviewText(message)
      return {
        quote: { title: `回复 ${name}`, text, closeLabel: '取消回复' },
        shown: { quotedMessage: message },
      }
    },
  })
  return {
    ...reply,
    send(message: OutgoingMessage) {
      unread.answered()
      return sending.send(reply.asReply(message))
    },
  }
}
