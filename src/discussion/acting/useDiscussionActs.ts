/*
 * Connects each entry of a message's menu to its effect. act looks the key up in one table: some
 * entries write to the service at once, some ask for confirmation first, and others open a dialog
 * or a chat. The dialogs that belong to the discussion share subject and dialog, which open sets
 * together; forwarding and reporting go to the layers that are passed in.
 */
import { shallowRef } from 'vue'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import { useConfirmDialog } from '@/lib/confirm'
import { openChat } from '@/friends/open'
import { runnerId } from '@/lib/session'
import { copyMessage } from '@/coach/messages/actions/copy-message'
import type { TalkDialogLayers } from '@/talk/viewer/useTalkDialogs'
import { discussionPreviewText } from '../preview'
import { countsText } from '../signups/signup-state'
import type { ActionKey } from './message-actions'
import type { MessageWrites } from './useMessageWrites'

interface Around {
  teamId: number
  teamName: () => string
  nameOf: (userId: number, fallback: string) => string
  writes: MessageWrites
  layers: TalkDialogLayers
  /** Makes the next message a reply to this one. */
  reply: (message: DiscussionMessage) => void
}

type DialogKey = 'edit' | 'groups' | 'stretch'

/** What the menu of a message does, and the dialogs that messages open */
export function useDiscussionActs({ teamId, teamName, nameOf, writes, layers, reply }: Around) {
  const { confirm } = useConfirmDialog()
  // An empty display name also falls back to the general word, since || is used and not ??.
  const nameFor = ({ author }: DiscussionMessage) => nameOf(author.userId, author.displayName || '队友')

  /** The message that a dialog is about, also while the dialog closes */
  const subject = shallowRef<DiscussionMessage | null>(null)
  const dialog = shallowRef<DialogKey | null>(null)
  function open(which: DialogKey, message: DiscussionMessage) {
    subject.value = message
    dialog.value = which
  }

  // The Record type demands a handler for each ActionKey, so a new menu entry doesn't compile
  // until it has one here.
  const acts: Record<ActionKey, (message: DiscussionMessage) => unknown> = {
    reply,
    copy: copyMessage,
    transcribe: ({ id }) => writes.transcribe(id),
    pin: writes.pin,
    stretch: (message) => open('stretch', message),
    edit: (message) => open('edit', message),
    report: layers.reported.show,
    forward(message) {
      // The sender's name and the one-line text: a voice message from 小王 becomes 小王：[语音].
      const preview = `${nameFor(message)}：${discussionPreviewText(message)}`
      layers.forwarded.value = { messageId: message.id, teamId, preview }
    },
    // teamName is called at the moment of the click, so the chat gets the name that the team has
    // then.
    private: ({ id, author }) => openChat(author.userId, { id, team: { id: teamId, name: teamName() } }),
    async delete(message) {
      // The title tells the author apart from a leader who removes somebody else's message. For a
      // sign-up, the description adds its counts, so that it is clear what goes with it.
      const isDone = await confirm({
        title: message.author.userId === runnerId.value ? '删除这条消息？' : '以管理员身份删除这条消息？',
        description: message.signup ? countsText(message.signup) : undefined,
        confirmText: '删除',
        variant: 'destructive',
      })
      // writes.remove runs only after a yes; a dismissed dialog leaves the message as it is.
      if (isDone) await writes.remove(message.id)
    },
    async block({ author }) {
      const isDone = await confirm({
        title: `屏蔽${author.displayName || '这个人'}？`,
        description: '屏蔽后不再显示 TA 的消息，可在「个人设置 → 内容与安全」解除。',
        confirmText: '屏蔽',
        variant: 'destructive',
      })
      if (isDone) await writes.block(author.userId)
    },
  }
  return {
    // The result is dropped, so a caller can't wait for an action to end.
    act: (key: ActionKey, message: DiscussionMessage) => void acts[key](message),
    // Not an ActionKey, so it isn't reached through act and has its own function.
    editGroups: (message: DiscussionMessage) => open('groups', message),
    subject,
    dialog,
  }
}
export type DiscussionActs = ReturnType<typeof useDiscussionActs>
