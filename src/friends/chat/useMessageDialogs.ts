/*
 * Adds what this chat needs to the dialogs that talks share: plans that are loaded when pressed, a
 * run, and a way back from an enlarged picture to its message. `openMedia` stores that way back in
 * `from`, and `viewedPicture` reads it; media opened with `openUrl` has none, so `viewedPicture`
 * is null.
 */
import { computed } from 'vue'
import { friendsApi } from '@/lib/api/friends'
import type { ChatAttachment, DirectMessage, MediaType } from '@/lib/api/talk'
import { useWrite } from '@/lib/requests/write'
import { attachmentUrl } from '@/talk/files'
import { useDialogState, useTalkDialogs, type ViewedMedia } from '@/talk/viewer/useTalkDialogs'

interface ViewedHere extends ViewedMedia {
  /** Missing for attachments of forwarded messages */
  from?: { message: DirectMessage; attachmentId: number }
}

/** The dialogs that a chat's messages open */
export function useMessageDialogs() {
  const layers = useTalkDialogs<ViewedHere>()
  const { plan, viewed } = layers

  /** If several plans are pressed, only the last one opens. */
  let wanted = 0
  const planning = useWrite(friendsApi.planDetail, {
    failed: '无法查看该计划（可能已不在该团队）',
    needsRecord: true,
    parallel: true,
  })
  return {
    ...layers,
    run: useDialogState<DirectMessage>(),
    viewedPicture: computed(() => {
      const { mediaType, from } = viewed.shown.value ?? {}
      return mediaType === 'IMAGE' && from && from.attachmentId > 0 ? from : null
    }),
    async openPlan({ id }: DirectMessage) {
      // Pressing the plan in message 5 and then the one in message 8 leaves `wanted` at 8. The
      // call for 5 still has 5 in `own`, so its answer is dropped, whichever arrives first.
      const own = (wanted = id)
      const answer = await planning.write(id)
      if (answer && own === wanted) plan.show(answer.data)
    },
    openMedia(message: DirectMessage, attachment: ChatAttachment) {
      const { mediaType, fileName, id: attachmentId } = attachment
      viewed.show({
        address: attachmentUrl(attachment),
        mediaType,
        fileName,
        from: { message, attachmentId },
      })
    },
    openUrl: (address: string, mediaType: MediaType) => viewed.show({ address, mediaType }),
  }
}
export type MessageDialogs = ReturnType<typeof useMessageDialogs>
