import { activityFileType, baseNameOf, isActivityCsv, isArchive, isHealthExportFile } from './file-kinds'
import { ArchiveTooLargeError, extractInnerArchive, unpackHealthFile, type UnpackLimit } from './unpack'
import {
  entryToFile,
  readCentralDirectory,
  readEntryData,
  UnreadableArchiveError,
  type ZipEntry,
} from './zip-archive'

/** Something that an archive contains. An activity's file is a slice of the archive, unless the archive is damaged. */
export type ArchiveContent =
  | { kind: 'activity' | 'health'; path: string; toFile: (name: string) => File }
  | { kind: 'other-csv' }
  | { kind: 'too-deep' }
  /** Something that couldn't be read. If it is an archive, so many activities were taken from it before. */
  | { kind: 'damaged'; path: string; extractedCount: number }

/** How deep archives are read: the picked one, and those inside it */
const DEEPEST = 2
/** How many headers are read at once */
const BATCH = 8

const isIgnorable = (path: string) => path.startsWith('__MACOSX/') || baseNameOf(path).startsWith('.')

const isWanted = (path: string) =>
  !isIgnorable(path) &&
  (isArchive({ name: path }) || activityFileType(path) !== null || isHealthExportFile(path))
const isTooDeep = (path: string, depth: number) => isArchive({ name: path }) && depth + 1 >= DEEPEST

/** Compressing may make a file a little larger, but never by this much. */
const claimsTooLittle = ({ compressedSize, uncompressedSize }: ZipEntry) =>
  compressedSize > 2 * uncompressedSize + 1024

/**
 * Refuses an archive that lists the same data several times, or declares sizes that are far too small: such an archive
 * is made to fill the memory.
 */
function mustAddUp(entries: readonly ZipEntry[]) {
  const offsets = new Set(entries.map(({ localHeaderOffset }) => localHeaderOffset))
  if (offsets.size < entries.length || entries.some(claimsTooLittle))
    throw new UnreadableArchiveError('the directory contradicts the archive')
}

/** Returns what an archive contains, and also names what is damaged. Throws only if too much would be unpacked. */
export const readArchive = (archive: File, allowance: UnpackLimit) =>
  readPart(archive.name, () => archive, allowance, -1)

/** Each part is read for itself, so that a damaged one doesn't end the import of the others. */
async function* readPart(
  path: string,
  toFile: (name: string) => File,
  allowance: UnpackLimit,
  depth: number,
): AsyncGenerator<ArchiveContent> {
  let extractedCount = 0
  try {
    for await (const found of recognize(path, toFile, allowance, depth)) {
      if (found.kind === 'activity') extractedCount += 1
      yield found
    }
  } catch (error) {
    if (error instanceof ArchiveTooLargeError) throw error
    console.warn('无法读取', path, error)
    yield { kind: 'damaged', path, extractedCount }
  }
}

async function* readEntries(
  archive: Blob,
  allowance: UnpackLimit,
  depth: number,
): AsyncGenerator<ArchiveContent> {
  let entries: ZipEntry[]
  try {
    entries = await readCentralDirectory(archive)
  } catch (error) {
    if (error instanceof UnreadableArchiveError) throw error
    yield* readWithoutDirectory(archive, allowance, depth)
    return
  }
  const { compare } = new Intl.Collator()
  const known = entries.filter(({ name }) => isWanted(name))
  mustAddUp(known)
  if (known.some(({ name }) => isTooDeep(name, depth))) yield { kind: 'too-deep' }
  const wanted = known
    .filter(({ name }) => !isTooDeep(name, depth))
    .sort((a, b) => compare(a.name, b.name) || a.localHeaderOffset - b.localHeaderOffset)
  for (let at = 0; at < wanted.length; at += BATCH) {
    const batch = wanted.slice(at, at + BATCH)
    const slices = await Promise.all(batch.map((entry) => readEntryData(archive, entry)))
    for (const [index, entry] of batch.entries()) {
      yield* readPart(entry.name, (name) => entryToFile(slices[index]!, entry, name), allowance, depth)
    }
  }
}

async function* recognize(
  path: string,
  toFile: (name: string) => File,
  allowance: UnpackLimit,
  depth: number,
): AsyncGenerator<ArchiveContent> {
  const file = toFile(baseNameOf(path))
  if (isArchive(file)) {
    yield* readEntries(await extractInnerArchive(file, allowance), allowance, depth + 1)
  } else if (isHealthExportFile(path)) {
    const plain = await unpackHealthFile(file, allowance)
    yield {
      kind: 'health',
      path,
      toFile: (name) => new File([plain], name, { lastModified: plain.lastModified }),
    }
  } else if (activityFileType(path) === 'CSV' && !(await isActivityCsv(file))) yield { kind: 'other-csv' }
  else yield { kind: 'activity', path, toFile }
}

/** Each file in an archive also has a header of its own, so that it can be read without the directory. */
async function* readWithoutDirectory(
  archive: Blob,
  allowance: UnpackLimit,
  depth: number,
): AsyncGenerator<ArchiveContent> {
  const { Unzip, UnzipInflate } = await import('fflate')
  const unpacked: { path: string; content: Blob }[] = []
  const unzip = new Unzip((entry) => {
    if (!isWanted(entry.name) || isTooDeep(entry.name, depth)) return
    const pieces: Uint8Array<ArrayBuffer>[] = []
    entry.ondata = (error, piece, isLast) => {
      if (error) throw error
      allowance.take(piece.length)
      pieces.push(new Uint8Array(piece))
      if (isLast) unpacked.push({ path: entry.name, content: new Blob(pieces) })
    }
    entry.start()
  })
  unzip.register(UnzipInflate)

  const reader = archive.stream().getReader()
  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      unzip.push(value)
      for (const { path, content } of unpacked.splice(0)) {
        yield* readPart(path, (name) => new File([content], name), allowance, depth)
      }
    }
  } finally {
    reader.cancel().catch(() => {})
  }
  throw new Error('central directory missing')
}
