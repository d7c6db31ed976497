import { ref, shallowRef, watch } from 'vue'
import { chatApi } from './coach'

/**
 * Loads an image of a conversation; `address` is only valid while the image is shown. `isGone` is true if `ids`
 * returns null or the image can't be loaded: the service deletes images after some time.
 */
export function useQuestionImage(ids: () => readonly [conversationId: number, attachmentId: number] | null) {
  const address = shallowRef<string | null>(null)
  const isGone = ref(false)

  watch(
    () => ids()?.join('/'),
    async (_now, _before, onCleanup) => {
      const wanted = ids()
      let isShown = true
      let own: string | null = null
      onCleanup(() => {
        isShown = false
        if (own) URL.revokeObjectURL(own)
      })
      address.value = null
      isGone.value = !wanted
      if (!wanted) return
      try {
        own = await chatApi.fetchChatAttachmentObjectUrl(...wanted)
        if (isShown) address.value = own
        else URL.revokeObjectURL(own)
      } catch {
        if (isShown) isGone.value = true
      }
    },
    { immediate: true },
  )
  return { address, isGone }
}
