/*
 * Ties the draft of one chat to the message that it quotes. `useReply` gets two ways to resolve a
 * quote: `find` looks among the messages already loaded, and `read` asks the service. Quotes from
 * this chat go through `referTo` both times, while those from a team's discussion are built in
 * `read` alone. An outgoing message passes through `asReply` before it is sent.
 */
import { friendsApi, friendsKey } from '@/lib/api/friends'
import type { DirectMessage, MessageReplyRef } from '@/lib/api/talk'
import { discussionApi } from '@/lib/api/team-discussion'
import { answerWith, dataOf } from '@/lib/requests/envelope'
import { answerPreviewText, cut, directMessagePreview } from '@/talk/message-texts'
import type { QuotedRef } from '@/talk/sending/message-draft'
import type { OutgoingMessage } from '@/talk/sending/talks'
import { useReply } from '@/talk/sending/useReply'
import { useMessageSending } from '@/talk/sending/useMessageSending'
import { directMessageOutbox } from '../open'

/**
 * The preview is made with `mine` off, so it doesn't depend on whether the runner wrote the
 * message.
 */
export const previewOf = (message: DirectMessage) => directMessagePreview({ ...message, mine: false })

/** Sends messages, also as replies to an earlier message or to what was said in a team's discussion. */
export function useChatSending(userId: number, messages: () => readonly DirectMessage[]) {
  const sending = useMessageSending(directMessageOutbox, 'dm', userId, messages)

  function referTo(
    { id, followsUp }: QuotedRef,
    among: readonly DirectMessage[],
  ): MessageReplyRef | undefined {
    const message = among.find((one) => one.id === id)
    if (!message) return undefined
    const { senderId, kind, ai, deleted = false } = message
    // With `followsUp`, the quote shows the coach's answer instead of the message that holds it.
    const preview = followsUp ? answerPreviewText(ai?.answer) : previewOf(message)
    return { id, senderId, kind, preview, deleted }
  }
  async function read(quoted: QuotedRef): Promise<MessageReplyRef> {
    const { id, team } = quoted
    if (!team) {
      // The service has no request for a single message.
      const page = await dataOf(friendsApi.messages(userId, id + 1, { background: true }))
      // The page is requested with `id + 1` so that the message itself can be on it: for message
      // 41, the bound is 42. If it isn't there, the quote counts as deleted.
      return referTo(quoted, page.messages) ?? { id, deleted: true }
    }
    const { author, body, deletedAt } = await dataOf(discussionApi.getDiscussionMessage(team.id, id))
    return {
      id,
      source: 'TEAM_DISCUSSION',
      teamName: team.name,
      authorName: author.displayName,
      preview: cut(body?.trim() ?? '', 80) || '[图片 / 视频]',
      deleted: Boolean(deletedAt),
    }
  }
  const reply = useReply(sending.draft, {
    // `messages()` holds only this chat, where a team message's id could belong to another
    // message.
    find: (quoted) => (quoted.team ? undefined : referTo(quoted, messages())),
    key: [...friendsKey, 'chat', userId],
    read: async (quoted) => answerWith(await read(quoted)),
    describe({ team }, replyTo) {
      const title = team ? `私下回${team.name ? `「${team.name}」` : ''}讨论区里的：` : '回复：'
      const closeLabel = team ? '不带这句了' : '取消回复'
      return { quote: { title, text: replyTo?.preview ?? '', closeLabel }, shown: { replyTo } }
    },
  })
  return {
    ...reply,
    sending,
    send: (message: OutgoingMessage) => sending.send(reply.asReply(message)),
  }
}
