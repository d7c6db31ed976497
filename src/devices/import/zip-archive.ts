/*
 * Starts from the records at an archive's end, which say where the directory lies, then walks the
 * directory and collects an entry for each file. An entry's offset and compressed size later lead
 * to the slice with its bytes, and its method decides which kind of `File` wraps them. A record's
 * signature and length are checked before its fields are read.
 */
import { GzipMemberFile } from '@/lib/gzip-member'

/**
 * Lists the files in a ZIP archive, and returns each as a slice of it. Only the directory and the files' headers are
 * read, so that an archive may have any size.
 */

export interface ZipEntry {
  /** Its path inside the archive */
  name: string
  method: number
  crc32: number
  compressedSize: number
  uncompressedSize: number
  localHeaderOffset: number
  /**
   * Milliseconds since 1970, with the archive's date and time taken as UTC
   */
  lastModified: number
}

export class ZipFormatError extends Error {
  override name = 'ZipFormatError'
}
/** The archive is encrypted or contradicts itself, so reading it without its directory won't help either. */
export class UnreadableArchiveError extends ZipFormatError {}

const END = { signature: 0x06054b50, size: 22 }
const ZIP64_LOCATOR = { signature: 0x07064b50, size: 20 }
const ZIP64_END = { signature: 0x06064b50, size: 56 }
const ENTRY = { signature: 0x02014b50, size: 46 }
const LOCAL = { signature: 0x04034b50, size: 30 }
const LONGEST_COMMENT = 65_535
/** Enough for half a million files. A directory that claims to be larger could fill the memory. */
const LARGEST_DIRECTORY = 64 * 2 ** 20

const STORED = 0
const DEFLATED = 8
const ENCRYPTED_FLAG = 0x0001
const UTF8_FLAG = 0x0800
const SHORT_MAX = 0xffff
const LONG_MAX = 0xffffffff

/**
 * A range past the archive's end gives a shorter view instead of an error, and `begins` then
 * rejects it.
 */
async function read(archive: Blob, from: number, length: number): Promise<DataView> {
  const bytes = await archive.slice(from, from + length).arrayBuffer()
  return new DataView(bytes)
}

const long = (view: DataView, at: number) => view.getUint32(at, true)
const short = (view: DataView, at: number) => view.getUint16(at, true)
/**
 * Multiplies because bit shifts work on 32 bits. Results are exact up to 2 ** 53.
 */
const huge = (view: DataView, at: number) => long(view, at) + 2 ** 32 * long(view, at + 4)

const begins = (view: DataView, at: number, { signature, size }: typeof END) =>
  at >= 0 && at + size <= view.byteLength && long(view, at) === signature

export async function findCentralDirectory(archive: Blob) {
  // The end record is followed by a comment of unknown length, so it is searched for backwards.
  // The tail has room for the longest comment and for the locator in front of the record: 22 +
  // 65,535 + 20 = 65,577 bytes.
  const tailSize = Math.min(archive.size, END.size + LONGEST_COMMENT + ZIP64_LOCATOR.size)
  const tail = await read(archive, archive.size - tailSize, tailSize)
  let end = tailSize - END.size
  while (end >= 0 && !begins(tail, end, END)) end--
  if (end < 0) throw new ZipFormatError('end of central directory not found')

  const locator = end - ZIP64_LOCATOR.size
  if (begins(tail, locator, ZIP64_LOCATOR)) {
    const record = await read(archive, huge(tail, locator + 8), ZIP64_END.size)
    if (!begins(record, 0, ZIP64_END)) throw new ZipFormatError('bad zip64 end record')
    return { count: huge(record, 32), size: huge(record, 40), offset: huge(record, 48) }
  }
  const directory = { count: short(tail, end + 10), size: long(tail, end + 12), offset: long(tail, end + 16) }
  // A maximum means that the real value is in the 64-bit record, which can't be found without its
  // locator.
  if (directory.count === SHORT_MAX || directory.size === LONG_MAX || directory.offset === LONG_MAX) {
    throw new ZipFormatError('zip64 locator missing')
  }
  return directory
}

/** All files of the archive in the directory's order; folders are left out. */
export async function readCentralDirectory(archive: Blob): Promise<ZipEntry[]> {
  const { count, size, offset } = await findCentralDirectory(archive)
  // Must come before the read, which loads the whole directory into memory.
  if (size > LARGEST_DIRECTORY || offset + size > archive.size) {
    throw new ZipFormatError('central directory out of range')
  }
  const directory = await read(archive, offset, size)
  const entries: ZipEntry[] = []
  for (let at = 0, left = count; left > 0; left--) {
    if (!begins(directory, at, ENTRY)) throw new ZipFormatError('bad central directory record')
    const end =
      at + ENTRY.size + short(directory, at + 28) + short(directory, at + 30) + short(directory, at + 32)
    // Keeps the name and extra fields, which `readEntry` reads unchecked, inside the directory.
    if (end > size) throw new ZipFormatError('bad central directory record')
    const entry = readEntry(directory, at)
    if (!entry.name.endsWith('/')) {
      if (short(directory, at + 8) & ENCRYPTED_FLAG) {
        throw new UnreadableArchiveError('encrypted entries are not supported')
      }
      if (entry.method !== STORED && entry.method !== DEFLATED) {
        throw new ZipFormatError(`compression method ${entry.method} is not supported`)
      }
      entries.push(entry)
    }
    at = end
  }
  return entries
}

const decoder = new TextDecoder()
/**
 * Offsets count from the start of the buffer, so the view must cover all of it, as those from
 * `read` do. Invalid UTF-8 becomes replacement characters instead of an error.
 */
const textAt = ({ buffer }: DataView, from: number, to: number) =>
  decoder.decode(new Uint8Array(buffer, from, to - from))

function readEntry(directory: DataView, at: number): ZipEntry {
  const nameEnd = at + ENTRY.size + short(directory, at + 28)
  const entry: ZipEntry = {
    name: textAt(directory, at + ENTRY.size, nameEnd),
    method: short(directory, at + 10),
    crc32: long(directory, at + 16),
    compressedSize: long(directory, at + 20),
    uncompressedSize: long(directory, at + 24),
    localHeaderOffset: long(directory, at + 42),
    lastModified: dosTime(short(directory, at + 14), short(directory, at + 12)),
  }
  const isUtf8 = Boolean(short(directory, at + 8) & UTF8_FLAG)
  const extraEnd = nameEnd + short(directory, at + 30)
  for (let field = nameEnd; field + 4 <= extraEnd;) {
    const from = field + 4
    // A field that claims more than is left is cut off here, and the step below then ends the
    // loop.
    const to = Math.min(extraEnd, from + short(directory, field + 2))
    const id = short(directory, field)
    if (id === 0x0001) takeLargeValues(entry, directory, from, to)
    // The name in UTF-8, after a version and a checksum
    if (id === 0x7075 && !isUtf8 && to - from > 5) entry.name = textAt(directory, from + 5, to)
    field = from + short(directory, field + 2)
  }
  return entry
}

/** Sizes and offsets of 4 GiB and more are in an extra field, which holds only those. */
function takeLargeValues(entry: ZipEntry, directory: DataView, from: number, to: number) {
  // The order matters, because the values have no labels: if only the offset is at its maximum,
  // the first 8 bytes are the offset.
  for (const key of ['uncompressedSize', 'compressedSize', 'localHeaderOffset'] as const) {
    if (entry[key] !== LONG_MAX || from + 8 > to) continue
    entry[key] = huge(directory, from)
    from += 8
  }
}

/**
 * Date 0x5821 gives the year 44 + 1980 = 2024, month 1 and day 1. The month is lowered by one
 * because `Date.UTC` counts from 0. Seconds are stored halved, so 29 means 58.
 */
const dosTime = (date: number, time: number) =>
  Date.UTC(
    ((date >> 9) & 127) + 1980,
    ((date >> 5) & 15) - 1,
    date & 31,
    (time >> 11) & 31,
    (time >> 5) & 63,
    (time & 31) * 2,
  )

/** The entry's bytes as a slice of the archive, not yet read */
export async function readEntryData(archive: Blob, entry: ZipEntry): Promise<Blob> {
  const header = await read(archive, entry.localHeaderOffset, LOCAL.size)
  if (!begins(header, 0, LOCAL)) throw new ZipFormatError('bad local file header')
  // The lengths come from the local header, because its extra field may be longer or shorter than
  // the directory's.
  const start = entry.localHeaderOffset + LOCAL.size + short(header, 26) + short(header, 28)
  const end = start + entry.compressedSize
  // `slice` would silently return fewer bytes.
  if (end > archive.size) throw new ZipFormatError('entry data out of range')
  return archive.slice(start, end)
}

/**
 * Expects one of the two methods that `readCentralDirectory` lets through. Deflated bytes are
 * passed on still compressed, with their checksum and original size.
 */
export function entryToFile(data: Blob, entry: ZipEntry, name: string): File {
  const { method, crc32, uncompressedSize, lastModified } = entry
  return method === DEFLATED
    ? new GzipMemberFile(data, name, crc32, uncompressedSize, lastModified)
    : new File([data], name, { lastModified })
}
