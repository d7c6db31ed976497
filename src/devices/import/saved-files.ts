import { openDB, type DBSchema } from 'idb'
import { bytesOf, fileOf, type FileBytes } from '@/lib/file-bytes'
import { GzipMemberFile, isGzipMemberFile } from '@/lib/gzip-member'
import { openOnce } from '@/lib/outbox/database'
import type { ImportFile } from './import-files'
import { clearArchives } from './unpack'

/**
 * Saves the list of an import in IndexedDB, so that it is still there after the page was closed: each file's name and
 * result, and the content of files without a result, unless they are too large together. Without IndexedDB the import
 * works, but the list is lost with the page.
 */

type Content = File | FileBytes | { deflated: BlobPart; crc32: number; lastModified: number }

interface KeptFile extends Omit<ImportFile, 'file'> {
  runnerId: number
  keptAt: number
  content: Content | null
}

interface Schema extends DBSchema {
  files: { key: [number, string]; value: KeptFile; indexes: { runner: number } }
}

const CONTENT_LIMIT = 200 * 2 ** 20
const KEPT_MS = 30 * 24 * 60 * 60 * 1000

const opened = openOnce((terminated) =>
  openDB<Schema>('strivon-import', 1, {
    upgrade(database) {
      database.createObjectStore('files', { keyPath: ['runnerId', 'id'] }).createIndex('runner', 'runnerId')
    },
    terminated,
  }),
)

/** One change after the other, so that the last one wins. */
let lastChange: Promise<unknown> = Promise.resolve()
function queue(change: () => Promise<unknown>): Promise<unknown> {
  lastChange = lastChange.then(change).catch((error) => console.warn('The import is not kept', error))
  return lastChange
}

const contentOf = (file: File): Content =>
  isGzipMemberFile(file)
    ? { deflated: file.deflated, crc32: file.crc32, lastModified: file.lastModified }
    : file

/** Only used if storing the files themselves has failed, because this loads the whole content into memory. */
async function inBytes(content: Content): Promise<Content> {
  if (!('deflated' in content)) return bytesOf(fileOf(content))
  return { ...content, deflated: await new Blob([content.deflated]).arrayBuffer() }
}

async function put(files: readonly KeptFile[]) {
  const change = (await opened()).transaction('files', 'readwrite')
  for (const file of files) void change.store.put(file)
  await change.done
}

export const canSaveContent = (files: readonly ImportFile[]) =>
  files.reduce((sum, { file }) => sum + (file?.size ?? 0), 0) <= CONTENT_LIMIT

/** Resolves to true if the files were saved. */
export const saveFiles = (runnerId: number, files: readonly ImportFile[], withContent: boolean) =>
  queue(async () => {
    const kept = files.map(({ file, ...rest }) => {
      const content = file && withContent && !rest.result ? contentOf(file) : null
      return { ...rest, runnerId, keptAt: Date.now(), content }
    })
    try {
      await put(kept)
    } catch {
      for (const { content, ...rest } of kept)
        await put([{ ...rest, content: content && (await inBytes(content)) }])
    }
    return true
  })

export const deleteSavedFiles = (runnerId: number, ids: readonly string[]) =>
  queue(async () => {
    const change = (await opened()).transaction('files', 'readwrite')
    for (const id of ids) void change.store.delete([runnerId, id])
    await change.done
  })

/** Other changes don't wait for this one, because it waits for a database that opens late. */
async function dropWhere(isOver: (file: KeptFile) => boolean) {
  await lastChange
  const change = (await opened(true)).transaction('files', 'readwrite')
  for await (const cursor of change.store) if (isOver(cursor.value)) void cursor.delete()
  await change.done
}

/** Old files are deleted, because their runner may never come back. */
export const deleteOldFiles = () => dropWhere(({ keptAt }) => Date.now() - keptAt > KEPT_MS)

export async function deleteRunnerFiles(runner: number) {
  await clearArchives()
  await dropWhere(({ runnerId }) => runnerId === runner)
}

export async function readSavedFiles(runnerId: number): Promise<ImportFile[]> {
  try {
    await lastChange
    return (await (await opened()).getAllFromIndex('files', 'runner', runnerId)).map(restored)
  } catch {
    return []
  }
}

function restored({ content, runnerId: _, keptAt: __, ...rest }: KeptFile): ImportFile {
  if (!content) return { ...rest, file: null }
  if (!('deflated' in content)) return { ...rest, file: fileOf(content) }
  const { deflated, crc32, lastModified } = content
  return { ...rest, file: new GzipMemberFile(deflated, rest.fileName, crc32, rest.size, lastModified) }
}
