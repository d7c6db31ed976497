/*
 * Turns the runner's actions on messages into requests. Those that change a message go through
 * `showAnswer`, which puts the returned message into the cached chat; keeping a sticker has no
 * message to show and only touches the sticker list. If a write gives null, nothing is cached and
 * no success toast appears.
 */
import { shallowRef } from 'vue'
import { friendsApi, stickersKey } from '@/lib/api/friends'
import type { ChatAttachment, DirectMessage, InviteResponse } from '@/lib/api/talk'
import { invalidate } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { DIRECT_MESSAGE_ERROR_TEXTS as texts } from '@/talk/error-texts'
import { runInvitesKey } from '@/training/together/with-friends'
import { cacheMessages } from './loaded-chat'

/** Sends what the runner does with messages, and shows the changed messages that the service returns. */
export function useMessageWrites(userId: () => number) {
  async function showAnswer(write: Promise<{ data: DirectMessage } | null>) {
    // Read before waiting, because the runner may have opened another chat by the time the answer
    // comes, and the message belongs to the one where the write began.
    const whose = userId()
    const answer = await write
    if (answer) cacheMessages(whose, [answer.data])
    return answer?.data
  }

  const reacting = useWrite(friendsApi.react, { failed: '操作失败，稍后再试', texts, parallel: true })
  const recalling = useWrite(friendsApi.recall, { failed: '撤回失败，稍后再试', texts, parallel: true })
  const answering = useWrite(friendsApi.respondInvite, { failed: '回复失败，稍后再试', texts })
  const transcribing = useWrite(friendsApi.transcribe, { failed: '语音转文字失败', texts })
  const submitting = useWrite(friendsApi.submitToKb, { failed: '提交失败，稍后再试', texts })
  const touches = () => [stickersKey]
  // The same request twice, since the text for a failure differs: `favoring` serves the menu,
  // `keeping` the enlarged picture. Both touch the sticker list.
  const favoring = useWrite(friendsApi.favoriteSticker, { failed: '添加失败，稍后再试', texts, touches })
  const keeping = useWrite(friendsApi.favoriteSticker, { failed: '没添加上', texts, touches })

  /** The message whose voice note is being transcribed */
  const transcribingId = shallowRef<number | null>(null)
  /** The message whose file is being submitted to the knowledge base */
  const submittingId = shallowRef<number | null>(null)

  return {
    transcribingId,
    submittingId,
    isAnswering: answering.isSending,
    react: ({ id }: DirectMessage, emoji: string) => showAnswer(reacting.write(id, emoji)),
    recall: ({ id }: DirectMessage) => showAnswer(recalling.write(id)),
    async respond({ id }: Pick<DirectMessage, 'id'>, response: InviteResponse) {
      if (!(await showAnswer(answering.write(id, response)))) return
      const text = response === 'GOING' ? '已确认参加，同步至训练日历' : '已告知本次不去'
      // If the runner changes their answer, the new toast replaces the old one.
      toast.success(text, { id: `run-invite-${id}` })
      // The invitations are cached under a key of their own, so updating the chat's message alone
      // would leave them with the old answer.
      void invalidate(...runInvitesKey)
    },
    async transcribe({ id }: DirectMessage) {
      // One transcription at a time: while an id is set, pressing any message does nothing. The id
      // is cleared only after the answer has been put into the cache.
      if (transcribingId.value) return
      transcribingId.value = id
      await showAnswer(transcribing.write(id))
      transcribingId.value = null
    },
    async submitToKb({ id }: DirectMessage, file: ChatAttachment) {
      if (submittingId.value) return
      submittingId.value = id
      // An attachment id of 0 or below isn't sent, so the request then names only the message.
      const message = await showAnswer(submitting.write(id, file.id > 0 ? file.id : undefined))
      submittingId.value = null
      // An answer alone doesn't bring the toast; one of the returned attachments must have the
      // status `SUBMITTED`.
      if (message?.attachments?.some(({ kbStatus }) => kbStatus === 'SUBMITTED'))
        toast.success('已提交，审核通过后可供 AI 使用')
    },
    async keepSticker({ id }: DirectMessage, attachmentId?: number) {
      if (await favoring.write(id, attachmentId)) toast.success('已存至「我的表情」')
    },
    /** Keeps the enlarged picture as a sticker. The message's menu can only keep the first one. */
    async keepPicture({ message, attachmentId }: { message: DirectMessage; attachmentId: number }) {
      if (await keeping.write(message.id, attachmentId)) toast.success('已添加到「我的表情」')
    },
  }
}
export type MessageWrites = ReturnType<typeof useMessageWrites>
