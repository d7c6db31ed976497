import { openDB, type DBSchema } from 'idb'
import { shallowReactive } from 'vue'
import { bytesOf, fileOf, type FileBytes } from '../file-bytes'
import { keepPageWhile } from '../leaving'
import { isUnanswered } from '../requests/unanswered'
import { onAccountChange, onSignOut, runnerId } from '../session'
import { openOnce } from './database'
import { KEPT_DAYS } from './entries'

/**
 * Files of messages that wait in the outbox or are still drafts. They are stored in IndexedDB; without it, they don't
 * outlive the page.
 */

interface KeptFile {
  runner: number
  id: string
  at: number
  /** Earlier versions stored a `File`. */
  file: File | FileBytes
}
interface Schema extends DBSchema {
  files: { key: [number, string]; value: KeptFile }
}

const KEPT_MS = KEPT_DAYS * 86_400_000

// `idb` isn't loaded on demand: after a release it would be missing, and a photo that is being sent would be lost.
const opened = openOnce((terminated) =>
  openDB<Schema>('strivon-outbox', 1, {
    upgrade: (database) => void database.createObjectStore('files', { keyPath: ['runner', 'id'] }),
    terminated,
  }),
)

const inMemory = new Map<string, File>()
/** Ids of files that are only in memory */
const unstored = shallowReactive(new Set<string>())
keepPageWhile(() => unstored.size > 0)
onAccountChange(() => {
  inMemory.clear()
  unstored.clear()
})

export const outlivesPage = (id: string) => !unstored.has(id)

/** The file can be read at once. Storing it may take a while, and until then it keeps the page. */
export async function storeFile(id: string, file: File) {
  const runner = runnerId.value
  if (runner === null) return
  inMemory.set(id, file)
  unstored.add(id)
  try {
    const database = await opened(true)
    const kept = { runner, id, at: Date.now(), file: await bytesOf(file) }
    // Meanwhile it may have been sent or removed, or the runner may have signed out.
    if (unstored.has(id)) await database.put('files', kept)
    unstored.delete(id)
  } catch (error) {
    console.warn('A file that waits is not kept', error)
  }
}

/** Null if the file can't be found. Throws if the database isn't open yet, so that the outbox tries again later. */
export async function readStoredFile(id: string): Promise<File | null> {
  const runner = runnerId.value
  const loaded = inMemory.get(id)
  if (loaded || runner === null) return loaded ?? null
  try {
    const kept = await (await opened()).get('files', [runner, id])
    const file = kept ? fileOf(kept.file) : null
    if (file && runner === runnerId.value) inMemory.set(id, file)
    return file
  } catch (error) {
    if (isUnanswered(error)) throw error
    return null
  }
}

const dropWhere = async (isOver: (file: KeptFile) => boolean) => {
  try {
    const change = (await opened(true)).transaction('files', 'readwrite')
    for await (const place of change.store) if (isOver(place.value)) void place.delete()
    await change.done
  } catch {
    // Without a database, no files were stored.
  }
}

export function removeStoredFiles(ids: readonly string[]) {
  const runner = runnerId.value
  for (const id of ids) {
    inMemory.delete(id)
    unstored.delete(id)
  }
  return dropWhere(
    (file) => (file.runner === runner && ids.includes(file.id)) || Date.now() - file.at > KEPT_MS,
  )
}

onSignOut((runner) => dropWhere((file) => file.runner === runner))
