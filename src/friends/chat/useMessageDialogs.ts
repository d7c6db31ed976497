import { computed, shallowRef } from 'vue'
import { friendsApi } from '@/lib/api/friends'
import type { TrainSet } from '@/lib/api/records'
import type { ChatAttachment, DirectMessage, MediaType } from '@/lib/api/talk'
import { useWrite } from '@/lib/requests/write'
import type { ForwardSource } from '@/talk/forward/ChatForwardDialog.vue'
import { attachmentUrl } from '@/talk/files'

/** What lies over the chat after a message was pressed. It stays while the layer goes away. */
function useLayer<T extends object>() {
  const shown = shallowRef<T | null>(null)
  const isOpen = shallowRef(false)
  return {
    shown,
    isOpen,
    show(wanted: T) {
      shown.value = wanted
      isOpen.value = true
    },
  }
}

interface Viewed {
  address: string
  mediaType: MediaType
  fileName?: string | null
  /** Where it was opened from a message of the chat */
  from?: { message: DirectMessage; attachmentId: number }
}

export function useMessageDialogs() {
  const run = useLayer<DirectMessage>()
  const plan = useLayer<TrainSet>()
  const reported = useLayer<DirectMessage>()
  const viewed = useLayer<Viewed>()
  const analyzed = useLayer<{ userId: number }>()

  /** Only the message that was pressed last opens. */
  let wanted = 0
  const planning = useWrite(friendsApi.planDetail, {
    failed: '无法查看该计划（可能已不在该团队）',
    needsRecord: true,
    parallel: true,
  })
  return {
    run,
    plan,
    reported,
    viewed,
    analyzed,
    /** On its way to others */
    forwarded: shallowRef<ForwardSource | null>(null),
    viewedPicture: computed(() => {
      const { mediaType, from } = viewed.shown.value ?? {}
      return mediaType === 'IMAGE' && from && from.attachmentId > 0 ? from : null
    }),
    async openPlan({ id }: DirectMessage) {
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
