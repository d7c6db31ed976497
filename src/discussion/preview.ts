/*
 * Finds one line for a message by trying sources in a fixed order: the text for its kind, its own
 * words, its attachments, the title of what it links to, and last a general phrase. An empty
 * result passes the choice on to the next source.
 */
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import type { MessageKind } from '@/lib/api/talk'
import { forwardPreviewText } from '@/talk/message-texts'

/** A message in one line, for example for a notification or a screen reader */

const PREVIEWS: Partial<Record<MessageKind, (message: DiscussionMessage) => string>> = {
  FORWARD: ({ forward }) => forwardPreviewText(forward),
  // Without a title this is empty, so the body or a later source is used.
  SIGNUP: ({ signup }) => (signup?.title ? `[报名] ${signup.title}` : ''),
  THOUGHT: ({ thought }) =>
    thought?.recommend
      ? `[推荐] ${thought.bookTitle ?? ''}`
      : `[想法] ${thought?.body || thought?.quote || thought?.bookTitle || ''}`,
  VOICE: () => '[语音]',
  STICKER: () => '[表情]',
  FILE: () => '[文件]',
  POKE: () => '拍了拍队友',
  AI: () => '问了Orv教练',
  SEGMENT: () => '圈了一段训练',
  LOCATION: () => '[位置]',
  SEGMENT_PB: () => '[赛段成绩]',
  STATUS: () => '[状态卡]',
}

const LONGEST = 80

export function discussionPreviewText(message: DiscussionMessage): string {
  const { kind, body, attachments = [], reference } = message
  // The trimming turns a recommendation without a book title from "[推荐] " into "[推荐]".
  const card = kind && PREVIEWS[kind]?.(message).trimEnd()
  if (card) return card
  const words = body?.trim()
  // Only the body is cut: 81 characters become the first 80 and three dots.
  if (words) return words.length > LONGEST ? `${words.slice(0, LONGEST)}...` : words
  // One video among several pictures is enough for the video label.
  if (attachments.length)
    return attachments.some(({ mediaType }) => mediaType === 'VIDEO') ? '[视频]' : '[图片]'
  return reference?.summary?.title ? `关联了${reference.summary.title}` : '新消息'
}
