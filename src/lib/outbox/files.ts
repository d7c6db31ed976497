import type { DBSchema } from 'idb'
import { bytesOf, fileOf, type FileBytes } from '../file-bytes'
import { onAccountChange, onSignOut, runnerId } from '../session'

/**
 * Files that wait with what is in the outbox. They outlive the page where the device has a database, and otherwise last
 * as long as it.
 */

interface KeptFile {
  runner: number
  id: string
  at: number
  /** Earlier ones are files. */
  file: File | FileBytes
}
interface Schema extends DBSchema {
  files: { key: [number, string]; value: KeptFile }
}

/** As long as the outbox keeps what they belong to */
const KEPT_MS = 30 * 86_400_000

async function connect() {
  const { openDB } = await import('idb')
  return openDB<Schema>('strivon-outbox', 1, {
    upgrade: (database) => void database.createObjectStore('files', { keyPath: ['runner', 'id'] }),
  })
}
let connection: ReturnType<typeof connect> | undefined
const opened = () => (connection ??= connect())

const atHand = new Map<string, File>()
onAccountChange(() => atHand.clear())

export async function keepFile(id: string, file: File) {
  const runner = runnerId.value
  if (runner === null) return
  atHand.set(id, file)
  try {
    const kept = { runner, id, at: Date.now(), file: await bytesOf(file) }
    await (await opened()).put('files', kept)
  } catch (error) {
    console.warn('A file that waits is not kept', error)
  }
}

/** Null where it has been lost with its page. */
export async function keptFile(id: string): Promise<File | null> {
  const runner = runnerId.value
  const held = atHand.get(id)
  if (held || runner === null) return held ?? null
  try {
    const kept = await (await opened()).get('files', [runner, id])
    const file = kept ? fileOf(kept.file) : null
    if (file && runner === runnerId.value) atHand.set(id, file)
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
    // Without a database nothing was kept.
  }
}

export function dropFiles(ids: readonly string[]) {
  const runner = runnerId.value
  for (const id of ids) atHand.delete(id)
  return dropWhere(
    (file) => (file.runner === runner && ids.includes(file.id)) || Date.now() - file.at > KEPT_MS,
  )
}

onSignOut((runner) => dropWhere((file) => file.runner === runner))
