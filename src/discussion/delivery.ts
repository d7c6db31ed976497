/*
 * Gives the general message sending what it needs for a team's discussion: how to upload, post,
 * read back and open, and which error texts to show. After a message arrives, onArrived updates
 * what depends on it and caches it last. The module open.ts loads this object by a dynamic import,
 * while this one imports openDiscussion from there directly.
 */
import {
  discussionApi,
  discussionUnreadKey,
  type DiscussionMessage,
  type NewDiscussionMessage,
} from '@/lib/api/team-discussion'
import { invalidate } from '@/lib/requests/read'
import { trackEvent } from '@/lib/telemetry'
import { touchRecentTarget } from '@/talk/forward/targets'
import type { TalkDelivery } from '@/talk/sending/talks'
import { DISCUSSION_ERROR_TEXTS } from './error-texts'
import { openDiscussion } from './open'
import { cacheMessage, loadDiscussionAt } from './reading'

/** How messages reach a team's discussion */
export const delivery: TalkDelivery<DiscussionMessage> = {
  upload: (teamId, { file, mediaType, durationMs }, onProgress) =>
    discussionApi.uploadDiscussionAttachment(teamId, file, { mediaType, durationMs, onProgress }),
  post: (teamId, body) =>
    discussionApi.createDiscussionMessage(teamId, body as unknown as NewDiscussionMessage),
  readBefore: (teamId, id) => loadDiscussionAt(teamId, { before: String(id) }, true),
  onArrived(teamId, message) {
    const { attachments = [], body } = message
    // Only the number of attachments and the length of the text are reported, not the text.
    trackEvent('team_discussion_posted', {
      teamId,
      attachmentCount: attachments.length,
      bodyLength: body?.length ?? 0,
    })
    // Not awaited, so the unread counts don't delay the message; the promise returned covers the
    // caching alone.
    void invalidate(...discussionUnreadKey)
    touchRecentTarget(`team:${teamId}`)
    return cacheMessage(message)
  },
  pageOf: (teamId) => `${teamId}/discussion`,
  open: openDiscussion,
  failed: '没发出去，稍后再试',
  texts: DISCUSSION_ERROR_TEXTS,
}
