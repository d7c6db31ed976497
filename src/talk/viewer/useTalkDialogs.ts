import { shallowRef } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import type { MediaType } from '@/lib/api/talk'
import type { ForwardSource } from '../forward/ChatForwardDialog.vue'

/** A dialog over the page. Its content stays the same while it closes. */
export function useDialogState<T extends object>() {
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

export interface ViewedMedia {
  address: string
  mediaType: MediaType
  fileName?: string | null
}

/** The state of the dialogs in `TalkDialogs` */
export const useTalkDialogs = <Media extends ViewedMedia = ViewedMedia>() => ({
  plan: useDialogState<TrainSet>(),
  viewed: useDialogState<Media>(),
  /** The runner whose status is analysed */
  analyzed: useDialogState<{ userId: number }>(),
  reported: useDialogState<{ id: number }>(),
  /** The message to forward */
  forwarded: shallowRef<ForwardSource | null>(null),
})
export type TalkDialogLayers = ReturnType<typeof useTalkDialogs>
