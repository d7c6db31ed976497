import { shallowReactive } from 'vue'
import type { ChatAttachment, MediaType } from '@/lib/api/talk'
import { keepPageWhile } from '@/lib/leaving'
import { removeStoredFiles, storeFile } from '@/lib/outbox/files'
import { randomUuidV4 } from '@/lib/random-uuid'
import { onAccountChange } from '@/lib/session'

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

/** Files that this device couldn't store: they last no longer than the page. */
const unstored = shallowReactive(new Set<string>())
keepPageWhile(() => unstored.size > 0)
onAccountChange(() => unstored.clear())

export const outlivesPage = ({ id }: QueuedFile) => !unstored.has(id)

async function queueFile({ file, mediaType, durationMs }: OutgoingFile): Promise<QueuedFile> {
  const id = randomUuidV4()
  if (!(await storeFile(id, file))) unstored.add(id)
  return { id, mediaType, durationMs, fileName: file.name, contentType: file.type, sizeBytes: file.size }
}

/** Stores those that aren't stored yet. */
export const queueFiles = (files: readonly (OutgoingFile | QueuedFile)[]) =>
  Promise.all(files.map((file) => ('file' in file ? queueFile(file) : file)))

export function removeFiles(files: readonly QueuedFile[]) {
  const ids = files.map(({ id }) => id)
  for (const id of ids) unstored.delete(id)
  if (ids.length) void removeStoredFiles(ids)
}
