import { objectAccessUrl } from '@/lib/api/objects'
import type { ChatAttachment, MediaType } from '@/lib/api/talk'

/**
 * The URL of a file on this device or at the service; empty if there is neither. It becomes a link, so no other URL is
 * accepted.
 */
export const attachmentUrl = ({ localUrl, object }: Pick<ChatAttachment, 'localUrl' | 'object'>): string =>
  localUrl?.startsWith('blob:') ? localUrl : objectAccessUrl(object)

/** The service may send null instead of an empty list. */
type Files = readonly ChatAttachment[] | null | undefined

const isOf =
  (type: MediaType) =>
  ({ mediaType }: ChatAttachment) =>
    mediaType === type

export const mediaAttachmentsOf = (attachments: Files) =>
  (attachments ?? []).filter(({ mediaType }) => mediaType === 'IMAGE' || mediaType === 'VIDEO')
export const voiceAttachmentOf = (attachments: Files) => attachments?.find(isOf('AUDIO'))
export const fileAttachmentOf = (attachments: Files) => attachments?.find(isOf('FILE'))
