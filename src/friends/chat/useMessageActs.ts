/*
 * Joins the menu's keys to what carries them out: the writes, the dialogs or the reply that the
 * caller passes in. Because of the `Record` type, a new menu key doesn't compile until it has an
 * action here.
 */
import type { DirectMessage } from '@/lib/api/talk'
import { copyMessage } from '@/coach/messages/actions/copy-message'
import { stickerIn, type MenuKey } from './message-menu'
import type { MessageDialogs } from './useMessageDialogs'
import type { MessageWrites } from './useMessageWrites'
import { previewOf } from './useChatSending'

/** What each entry of a message's menu does */
export function useMessageActs(
  writes: MessageWrites,
  dialogs: MessageDialogs,
  reply: (message: DirectMessage) => void,
) {
  const acts: Record<MenuKey, (message: DirectMessage) => unknown> = {
    reply,
    copy: copyMessage,
    forward: (message) => {
      dialogs.forwarded.value = { messageId: message.id, preview: previewOf(message) }
    },
    transcribe: writes.transcribe,
    // A sticker message gives `{}`, so its attachment id is undefined; otherwise the first
    // picture's id is passed.
    keepSticker: (message) => writes.keepSticker(message, stickerIn(message)?.attachmentId),
    recall: writes.recall,
    report: dialogs.reported.show,
  }
  return (message: DirectMessage, key: MenuKey) => void acts[key](message)
}
