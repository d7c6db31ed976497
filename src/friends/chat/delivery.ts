/*
 * Connects the shared sending of messages to chats between two people: uploads and posts go to
 * `friendsApi`, and a message that has arrived is shown from the cache without loading the chat
 * again.
 */
import { friendsApi, friendsKey, type DirectMessagePayload } from '@/lib/api/friends'
import type { DirectMessage } from '@/lib/api/talk'
import { invalidate } from '@/lib/requests/read'
import { DIRECT_MESSAGE_ERROR_TEXTS, FORWARD_ERROR_TEXTS } from '@/talk/error-texts'
import { touchRecentTarget } from '@/talk/forward/targets'
import type { TalkDelivery } from '@/talk/sending/talks'
import { runInvitesKey } from '@/training/together/with-friends'
import { openChat } from '../open'
import { cacheMessages, cacheWaitingForReply } from './loaded-chat'

/** A picture that is sent as a file must stay a file, so its type is hidden. */
const asPlain = (file: File) => new File([file], file.name, { type: 'application/octet-stream' })

export const delivery: TalkDelivery<DirectMessage> = {
  // Only the type of the file is replaced; its name and the `mediaType` are sent unchanged.
  upload: (_, { file, mediaType, durationMs }, onProgress) =>
    friendsApi.uploadAttachment(mediaType === 'FILE' ? asPlain(file) : file, {
      fileName: file.name,
      durationMs,
      mediaType,
      onProgress,
    }),
  post: (userId, body) => friendsApi.send(userId, body as DirectMessagePayload),
  readBefore: (userId, id) => friendsApi.messages(userId, id, { background: true }),
  onArrived(userId, message) {
    // Does nothing for a chat that isn't in the cache.
    cacheMessages(userId, [message])
    // Closes the input for a teammate who hasn't written back yet; friends are unaffected.
    cacheWaitingForReply(userId)
    void invalidate(...friendsKey, 'overview')
    // An invitation also belongs to the list of run invites, which is cached under its own key.
    if (message.kind === 'RUN_INVITE') void invalidate(...runInvitesKey)
    touchRecentTarget(`dm:${userId}`)
  },
  pageOf: (userId) => `friends/${userId}`,
  open: openChat,
  failed: '发送失败，点击重发',
  texts: { ...FORWARD_ERROR_TEXTS, ...DIRECT_MESSAGE_ERROR_TEXTS },
}
