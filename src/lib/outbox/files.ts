import { openDB, type DBSchema } from 'idb'
import { bytesOf, fileOf, type FileBytes } from '../file-bytes'
import { keepPageDuring } from '../leaving'
import { onAccountChange, onSignOut, runnerId } from '../session'

/**
 * Files that belong to entries of the outbox. They are stored in IndexedDB; without it, they don't outlive the page.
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

/** As long as the outbox keeps its entries */
const KEPT_MS = 30 * 86_400_000

// `idb` isn't loaded on demand: after a release it would be missing, and a photo that is being sent would be lost.
const connect = () =>
  openDB<Schema>('strivon-outbox', 1, {
    upgrade: (database) => void database.createObjectStore('files', { keyPath: ['runner', 'id'] }),
  })
let connection: ReturnType<typeof connect> | undefined
const opened = () => (connection ??= connect())

const inMemory = new Map<string, File>()
onAccountChange(() => inMemory.clear())

/** Resolves to whether the file outlives the page. */
export async function storeFile(id: string, file: File): Promise<boolean> {
  const runner = runnerId.value
  if (runner === null) return false
  inMemory.set(id, file)
  return keepPageDuring(async () => {
    try {
      const kept = { runner, id, at: Date.now(), file: await bytesOf(file) }
      await (await opened()).put('files', kept)
      return true
    } catch (error) {
      console.warn('A file that waits is not kept', error)
      return false
    }
  })
}

/** Null if the file can't be found */
export async function readStoredFile(id: string): Promise<File | null> {
  const runner = runnerId.value
  const loaded = inMemory.get(id)
  if (loaded || runner === null) return loaded ?? null
  try {
    const kept = await (await opened()).get('files', [runner, id])
    const file = kept ? fileOf(kept.file) : null
    if (file && runner === runnerId.value) inMemory.set(id, file)
    return file
  } catch {
    return null
  }
}

const dropWhere = async (isOver: (file: KeptFile) => boolean) => {
  try {
    const change = (await opened()).transaction('files', 'readwrite')
    for await (const place of change.store) if (isOver(place.value)) void place.delete()
    await change.done
  } catch {
    // Without a database, no files were stored.
  }
}

export function removeStoredFiles(ids: readonly string[]) {
  const runner = runnerId.value
  for (const id of ids) inMemory.delete(id)
  return dropWhere(
    (file) => (file.runner === runner && ids.includes(file.id)) || Date.now() - file.at > KEPT_MS,
  )
}

onSignOut((runner) => dropWhere((file) => file.runner === runner))
