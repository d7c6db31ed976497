import { shallowRef, watch } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import type { DirectMessage, MediaType } from '@/lib/api/talk'
import { attachmentUrl } from '../files'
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

type WithFiles = Pick<DirectMessage, 'attachments' | 'forward'>
const filesOf = ({ attachments, forward }: WithFiles) => [
  ...(attachments ?? []),
  ...(forward?.attachments ?? []),
]

/** Closes a message's picture or video if the message is deleted meanwhile: then it has no files any more. */
export const closeMediaWith = (message: () => WithFiles, { shown, isOpen }: TalkDialogLayers['viewed']) =>
  watch(message, (now, before) => {
    const isOfMessage = filesOf(before).some((file) => attachmentUrl(file) === shown.value?.address)
    if (isOfMessage && !filesOf(now).length) isOpen.value = false
  })
