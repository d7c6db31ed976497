/*
 * Decides which actions a direct message offers. `menuFor` works out a yes or no for each key and
 * then walks `LABELS`, so the order of that object is the order of the menu. `stickerIn` serves
 * both this decision and the action itself, which takes the attachment id from it.
 */
import type { DirectMessageAccess } from '@/lib/api/friends'
import type { DirectMessage } from '@/lib/api/talk'
import { voiceAttachmentOf } from '@/talk/files'
import { canForwardDirectMessage, wordsIn } from '@/talk/rules'

/** The entries of a message's menu, in this order */
const LABELS = {
  reply: '回复',
  copy: '复制',
  forward: '转发',
  transcribe: '转文字',
  keepSticker: '添加到表情',
  recall: '撤回',
  report: '举报',
}
export type MenuKey = keyof typeof LABELS

/** What can be kept as a sticker: one that somebody uploaded (`{}`) or the message's first picture; otherwise null */
export function stickerIn({
  kind,
  sticker,
  attachments = [],
}: DirectMessage): { attachmentId?: number } | null {
  // An uploaded sticker needs no attachment id; the empty object is still truthy, so the menu
  // offers to keep it.
  if (kind === 'STICKER') return sticker?.object ? {} : null
  const picture = attachments.find(({ id, mediaType }) => id > 0 && mediaType === 'IMAGE')
  return kind === 'MEDIA' && picture ? { attachmentId: picture.id } : null
}

export const hasMenu = ({ id, deleted, pending, failed }: DirectMessage): boolean =>
  id > 0 && !deleted && !pending && !failed

export function menuFor(message: DirectMessage, access: DirectMessageAccess | null) {
  const { kind, mine, recallable = false } = message
  // While `access` is null, replying is offered but keeping a sticker isn't.
  const isOffered: Record<MenuKey, boolean> = {
    reply: access?.canSend ?? true,
    copy: Boolean(wordsIn(message)),
    forward: canForwardDirectMessage(message),
    transcribe: kind === 'VOICE' && !voiceAttachmentOf(message.attachments)?.transcript,
    keepSticker: Boolean(access?.canSendRich && stickerIn(message)),
    recall: recallable,
    report: !mine,
  }
  return (Object.keys(LABELS) as MenuKey[])
    .filter((key) => isOffered[key])
    .map((key) => ({ key, label: LABELS[key], isGrave: key === 'recall' || key === 'report' }))
}
