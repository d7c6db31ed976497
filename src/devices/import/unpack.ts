import { contentStream, gunzipFile, isGzipMemberFile, originalFileSize } from '@/lib/gzip-member'

/** Unpacks files from an archive, but never more than its `UnpackLimit`. */

export class ArchiveTooLargeError extends Error {}

const MEBIBYTE = 2 ** 20
/**
 * Compressing an archive again hardly makes it smaller, so one whose inner archives unpack to several times its size is
 * an attack.
 */
const DISK_SHARE = 4
const LARGEST_IN_MEMORY = 512 * MEBIBYTE
const LARGEST_RECORD = 64 * MEBIBYTE

/** How many bytes may still be unpacked */
export class UnpackLimit {
  private taken = 0
  constructor(
    private left = LARGEST_IN_MEMORY,
    private onMebibyte: (count: number) => void = () => {},
  ) {}
  static forArchive = (archive: Blob, onMebibyte: (count: number) => void) =>
    new UnpackLimit(LARGEST_IN_MEMORY + DISK_SHARE * archive.size, onMebibyte)
  mustHold(bytes: number) {
    if (bytes > this.left) throw new ArchiveTooLargeError()
  }
  readonly take = (bytes: number) => {
    this.mustHold(bytes)
    this.left -= bytes
    const before = Math.floor(this.taken / MEBIBYTE)
    this.taken += bytes
    const now = Math.floor(this.taken / MEBIBYTE)
    if (now > before) this.onMebibyte(now)
  }
}

/** Unpacks a health record into memory; throws if it is too large. */
export function unpackHealthFile(file: File, allowance: UnpackLimit): Promise<File> {
  const own = new UnpackLimit(LARGEST_RECORD)
  own.mustHold(originalFileSize(file))
  return gunzipFile(file, (bytes) => {
    own.take(bytes)
    allowance.take(bytes)
  })
}

/**
 * Unpacks an archive inside another one. It may contain years of runs, so it is written to the disk if the browser
 * allows that.
 */
export async function extractInnerArchive(file: File, allowance: UnpackLimit): Promise<File> {
  if (!isGzipMemberFile(file)) return file
  allowance.mustHold(originalFileSize(file))
  const handle = await createFileOnDisk()
  if (handle) {
    const content = await contentStream(file)
    await content.pipeThrough(inLargePieces(allowance)).pipeTo(await handle.createWritable())
    return handle.getFile()
  }
  const inMemory = new UnpackLimit()
  inMemory.mustHold(originalFileSize(file))
  return gunzipFile(file, (bytes) => {
    inMemory.take(bytes)
    allowance.take(bytes)
  })
}

/** Joins small pieces, because each write to the disk is slow. */
function inLargePieces(allowance: UnpackLimit) {
  const buffer = new Uint8Array(4 * MEBIBYTE)
  let filled = 0
  return new TransformStream<Uint8Array, Uint8Array<ArrayBuffer>>({
    transform(bytes, controller) {
      allowance.take(bytes.length)
      if (filled + bytes.length > buffer.length) {
        controller.enqueue(buffer.slice(0, filled))
        filled = 0
      }
      buffer.set(bytes, filled)
      filled += bytes.length
    },
    flush: (controller) => controller.enqueue(buffer.slice(0, filled)),
  })
}

// ---- The page's private files on the disk ----

const FOLDER = 'unpacked-archives'
const KEPT_MS = 24 * 60 * 60 * 1000

/** Null if the browser can't create or write one */
async function createFileOnDisk(): Promise<FileSystemFileHandle | null> {
  try {
    const root = await navigator.storage.getDirectory()
    const folder = await root.getDirectoryHandle(FOLDER, { create: true })
    const handle = await folder.getFileHandle(`${Date.now()}-${Math.random()}`, { create: true })
    return 'createWritable' in handle ? handle : null
  } catch {
    return null
  }
}

/** Deletes what earlier pages left behind. Recent archives stay, because another tab may still be reading them. */
export const clearOldArchives = () => clearArchives(KEPT_MS)

export async function clearArchives(olderThanMs = -Infinity) {
  try {
    const root = await navigator.storage.getDirectory()
    const folder = await root.getDirectoryHandle(FOLDER)
    for await (const name of folder.keys()) {
      if (Date.now() - Number.parseInt(name, 10) > olderThanMs) await folder.removeEntry(name)
    }
  } catch {
    // The folder may not exist, and not every browser supports such files.
  }
}
