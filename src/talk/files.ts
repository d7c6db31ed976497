import { objectAccessUrl } from '@/lib/api/objects'
import type { ChatAttachment, MediaType } from '@/lib/api/talk'

/**
 * Where a file lies: on this device, or with the service; empty where neither is known. It becomes a link, so nothing
 * else counts.
 */
export const attachmentUrl = ({ localUrl, object }: Pick<ChatAttachment, 'localUrl' | 'object'>): string =>
  localUrl?.startsWith('blob:') ? localUrl : objectAccessUrl(object)

/** Services say null where there are none. */
type Files = readonly ChatAttachment[] | null | undefined

const isOf =
  (type: MediaType) =>
  ({ mediaType }: ChatAttachment) =>
    mediaType === type

export const mediaOf = (attachments: Files) =>
  (attachments ?? []).filter(({ mediaType }) => mediaType === 'IMAGE' || mediaType === 'VIDEO')
export const voiceOf = (attachments: Files) => attachments?.find(isOf('AUDIO'))
export const fileOf = (attachments: Files) => attachments?.find(isOf('FILE'))
