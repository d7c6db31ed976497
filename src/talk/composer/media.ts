import {
  compressImageForUpload,
  IMAGE_UPLOAD_MAX_BYTES,
  isImageFile,
  isVideoFile,
} from '@/lib/image-compression'
import { isBlockedFileName, LARGEST_FILE } from '../rules'
import type { OutgoingFile } from '../sending/files'
import type { TalkKind } from './actions'
import { COMPOSER_TEXTS } from './texts'

/** Checks the files that the runner wants to send. */

export const MAX_MEDIA = 9

/** The pictures and videos that can be sent, and what is wrong with the others */
export async function sendableMedia(files: readonly File[], side: TalkKind, room = MAX_MEDIA) {
  const words = COMPOSER_TEXTS[side]
  const media: OutgoingFile[] = []
  const problems = new Set<string>()
  const usable = files.filter((file) => isVideoFile(file) || isImageFile(file))
  if (usable.length < files.length) problems.add('仅支持图片或视频')
  if (usable.length > room) problems.add(`最多发 ${MAX_MEDIA} 个${room > 0 ? `，已取前 ${room} 个` : ''}`)
  for (const file of usable.slice(0, room)) {
    if (isVideoFile(file)) {
      if (file.size > LARGEST_FILE) problems.add(words.largeVideo(file.name))
      else media.push({ file, mediaType: 'VIDEO' })
      continue
    }
    const picture = await compressImageForUpload(file, IMAGE_UPLOAD_MAX_BYTES)
    if (picture) media.push({ file: picture, mediaType: 'IMAGE' })
    else problems.add(words.brokenPicture(file.name))
  }
  return { media, problems: [...problems] }
}

/** The file to send, or the reason why it can't be sent. A picture sent as a file isn't compressed. */
export function sendableFile(file: File, side: TalkKind): OutgoingFile | string {
  if (isBlockedFileName(file.name)) return COMPOSER_TEXTS[side].blockedFile
  if (file.size > LARGEST_FILE) return COMPOSER_TEXTS[side].largeFile(file.name)
  const isMedia = /^(image|video|audio)\//.test(file.type)
  const plain = isMedia ? new File([file], file.name, { type: 'application/octet-stream' }) : file
  return { file: plain, mediaType: 'FILE' }
}
