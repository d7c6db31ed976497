import { defineDialogPanel } from '@/lib/panels'

export interface PreviewedPicture {
  /** A data URL, because the app around the page saves the picture, and a `blob:` URL may mean nothing to it */
  address: string
  title?: string
  description?: string
}

/** Shows a picture that runners save or send with a long press, where a page can do neither. */
export const picturePanel = defineDialogPanel<PreviewedPicture>(
  'picture',
  () => import('./PicturePreview.vue'),
  { propsOf: (picture) => picture },
)
