import { contentStream, gunzipFile, isGzipMemberFile, originalFileSize } from '@/lib/gzip-member'

/** Unpacks what lies compressed in an archive, and never more than was allowed. */

export class ArchiveTooLargeError extends Error {}

const MEBIBYTE = 2 ** 20
/** Archives hardly shrink in archives: one that unpacks to far more than itself means harm. */
const DISK_SHARE = 4
const LARGEST_IN_MEMORY = 512 * MEBIBYTE
const LARGEST_RECORD = 64 * MEBIBYTE

/** How much may come out of one picked archive, counted as it comes. */
export class Allowance {
  private taken = 0
  constructor(
    private left = LARGEST_IN_MEMORY,
    private onMebibyte: (count: number) => void = () => {},
  ) {}
  static forArchive = (archive: Blob, onMebibyte: (count: number) => void) =>
    new Allowance(LARGEST_IN_MEMORY + DISK_SHARE * archive.size, onMebibyte)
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

/** A health record, small enough to be held */
export function unpackRecord(file: File, allowance: Allowance): Promise<File> {
  const own = new Allowance(LARGEST_RECORD)
  own.mustHold(originalFileSize(file))
  return gunzipFile(file, (bytes) => {
    own.take(bytes)
    allowance.take(bytes)
  })
}

/** An archive out of an archive; it may hold years, so it is laid on the disk where the web view has room for it. */
export async function unpackArchive(file: File, allowance: Allowance): Promise<File> {
  if (!isGzipMemberFile(file)) return file
  allowance.mustHold(originalFileSize(file))
  const place = await placeOnDisk()
  if (place) {
    const content = await contentStream(file)
    await content.pipeThrough(inLargePieces(allowance)).pipeTo(await place.createWritable())
    return place.getFile()
  }
  const held = new Allowance()
  held.mustHold(originalFileSize(file))
  return gunzipFile(file, (bytes) => {
    held.take(bytes)
    allowance.take(bytes)
  })
}

/** Each write costs a trip to the disk. */
function inLargePieces(allowance: Allowance) {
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

// ---- The page's own corner of the disk ----

const FOLDER = 'unpacked-archives'
const KEPT_MS = 24 * 60 * 60 * 1000

/** Null where the web view has none. */
async function placeOnDisk(): Promise<FileSystemFileHandle | null> {
  try {
    const root = await navigator.storage.getDirectory()
    const folder = await root.getDirectoryHandle(FOLDER, { create: true })
    const handle = await folder.getFileHandle(`${Date.now()}-${Math.random()}`, { create: true })
    return 'createWritable' in handle ? handle : null
  } catch {
    return null
  }
}

/** What earlier pages left behind; another tab may still be reading its own. */
export const clearOldArchives = () => clearArchives(KEPT_MS)

export async function clearArchives(olderThanMs = -Infinity) {
  try {
    const root = await navigator.storage.getDirectory()
    const folder = await root.getDirectoryHandle(FOLDER)
    for await (const name of folder.keys()) {
      if (Date.now() - Number.parseInt(name, 10) > olderThanMs) await folder.removeEntry(name)
    }
  } catch {
    // There is nothing.
  }
}
