import type { ChatAttachment, MediaType } from '@/lib/api/talk'
import { removeStoredFiles, storeFile } from '@/lib/outbox/files'
import { randomUuidV4 } from '@/lib/random-uuid'

/** A file that the runner has chosen */
export interface OutgoingFile {
  file: File
  mediaType: MediaType
  durationMs?: number
}

/** A file of a draft or an unsent message, stored on this device under its id */
export interface QueuedFile extends Pick<
  ChatAttachment,
  'mediaType' | 'fileName' | 'contentType' | 'sizeBytes' | 'durationMs'
> {
  id: string
}

function queueFile({ file, mediaType, durationMs }: OutgoingFile): QueuedFile {
  const id = randomUuidV4()
  void storeFile(id, file)
  return { id, mediaType, durationMs, fileName: file.name, contentType: file.type, sizeBytes: file.size }
}

/** Begins to store those that aren't stored yet. They can be shown and sent at once. */
export const queueFiles = (files: readonly (OutgoingFile | QueuedFile)[]) =>
  files.map((file) => ('file' in file ? queueFile(file) : file))

export function removeFiles(files: readonly QueuedFile[]) {
  const ids = files.map(({ id }) => id)
  if (ids.length) void removeStoredFiles(ids)
}
