/*
 * Takes an uploaded file from a request, checks it and stores it as a chat attachment. The checks
 * run before an id is taken or anything is stored, so a refused file leaves no trace in the world.
 */
import type { ChatAttachment, MediaType } from '../../src/lib/api/talk.ts'
import { knownValueOrNull } from '../../src/lib/checks.ts'
import { isBlockedFileName } from '../../src/talk/rules.ts'
import type { ServiceContext } from '../responses.ts'
import { storeFile } from '../files.ts'
import { worldPart } from '../world.ts'

const LARGEST = 30 * 2 ** 20
const LONGEST_VOICE = 60_500
const MEDIA = ['IMAGE', 'VIDEO', 'AUDIO', 'FILE'] as const
const PICTURES = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']

const ids = worldPart('talk-attachments', () => ({ next: 1 }))
/**
 * Sample photos and voice notes take their ids here too, so an id is unique among all of them
 * within a world.
 */
export const newAttachmentId = (world: Parameters<typeof ids>[0]) => ids(world).next++

/**
 * Only a wish for `FILE` is followed; otherwise the content type decides. An `image/svg+xml`
 * upload isn't in `PICTURES` and becomes a `FILE`.
 */
function mediaOf(file: File, wanted: MediaType | null): MediaType {
  if (wanted === 'FILE') return 'FILE'
  if (PICTURES.includes(file.type)) return 'IMAGE'
  if (file.type.startsWith('video/')) return 'VIDEO'
  return file.type.startsWith('audio/') ? 'AUDIO' : 'FILE'
}

/** Stores the part `file` of a multipart body, or returns an error code. */
export async function storeAttachment(c: ServiceContext, caseName: string): Promise<ChatAttachment | string> {
  const { file, ...fields } = await c.req.parseBody()
  if (!(file instanceof File)) return 'invalid-request'
  if (isBlockedFileName(file.name)) return 'file-type-blocked'
  if (file.size > LARGEST) return 'attachment-too-large'
  // The form field goes before the query; a missing value, text that isn't a number, and 0 all
  // become null.
  const durationMs = Number(fields.durationMs ?? c.req.query('durationMs')) || null
  const mediaType = mediaOf(file, knownValueOrNull(MEDIA, c.req.query('mediaType')))
  if (mediaType === 'AUDIO' && (durationMs ?? 0) > LONGEST_VOICE) return 'voice-duration-invalid'
  const world = c.get('world')
  return {
    id: newAttachmentId(world),
    mediaType,
    contentType: file.type || 'application/octet-stream',
    fileName: file.name,
    sizeBytes: file.size,
    durationMs,
    object: await storeFile(world, caseName, file),
  }
}
