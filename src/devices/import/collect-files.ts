import { activityFileType, baseNameOf, isArchive, isHealthExportFile, sniffFitFile } from './file-kinds'
import { readArchive } from './read-archive'
import { ArchiveTooLargeError, UnpackLimit } from './unpack'

/** The files that a runner has picked, sorted by kind */
export interface CollectedFiles {
  activities: CollectedFile[]
  /** Health and profile files out of a Garmin account's export */
  health: File[]
  archiveCount: number
  /** How many files were taken from archives, not counting health files. Some may turn out not to be activities. */
  extractedCount: number
  ignoredCsvCount: number
  ignoredFitCount: number
  skippedArchives: SkippedArchive[]
  unsupported: string[]
}

export interface CollectedFile {
  file: File
  /** The name of the picked archive that contains it; empty if the file itself was picked */
  archive: string
}

/** An archive that couldn't be read completely, or a damaged file from an archive */
export interface SkippedArchive {
  fileName: string
  reason:
    | 'archive-empty'
    | 'archive-unreadable'
    | 'archive-too-large'
    | 'archive-damaged'
    | 'archive-too-deep'
  extractedCount: number
}

/** Opening thousands of files at once would block the page. */
const FIT_FILES_AT_ONCE = 8

/** How many activity files have been found so far, and how much has been unpacked from the current archive */
export interface CollectProgress {
  files: number
  mebibytes: number
}

export const nothingCollected = (): CollectedFiles => ({
  activities: [],
  health: [],
  archiveCount: 0,
  extractedCount: 0,
  ignoredCsvCount: 0,
  ignoredFitCount: 0,
  skippedArchives: [],
  unsupported: [],
})

export async function collectFiles(
  picked: readonly File[],
  onProgress: (progress: CollectProgress) => void = () => {},
): Promise<CollectedFiles> {
  const usedNames: UsedNames = new Map(
    picked.filter((file) => !isArchive(file)).map(({ name }) => [name.toLowerCase(), 2]),
  )
  const collected = nothingCollected()
  for (const file of picked) {
    if (isArchive(file)) await takeArchive(file, collected, usedNames, onProgress)
    else if (isHealthExportFile(file.name)) collected.health.push(file)
    else if (activityFileType(file.name)) collected.activities.push({ file, archive: '' })
    else collected.unsupported.push(file.name)
  }
  await dropOtherFitFiles(collected)
  collected.activities = withoutRepeats(collected.activities)
  return collected
}

async function takeArchive(
  archive: File,
  collected: CollectedFiles,
  usedNames: UsedNames,
  onProgress: (progress: CollectProgress) => void,
) {
  collected.archiveCount += 1
  let extractedCount = 0
  let isEmpty = true
  let isTooDeep = false
  let mebibytes = 0
  const tell = () => onProgress({ files: collected.activities.length, mebibytes })
  const allowance = UnpackLimit.forArchive(archive, (count) => {
    mebibytes = count
    tell()
  })
  const skip = (reason: SkippedArchive['reason'], fileName = archive.name, count = extractedCount) =>
    collected.skippedArchives.push({ fileName, reason, extractedCount: count })
  try {
    for await (const found of readArchive(archive, allowance)) {
      isEmpty = false
      if (found.kind === 'other-csv') {
        collected.ignoredCsvCount += 1
        continue
      }
      if (found.kind === 'too-deep') {
        isTooDeep = true
        continue
      }
      if (found.kind === 'damaged') {
        const { path, extractedCount: count } = found
        skip(count ? 'archive-damaged' : 'archive-unreadable', baseNameOf(path), count)
        continue
      }
      const file = found.toFile(uniqueName(found.path, usedNames))
      if (found.kind === 'health') collected.health.push(file)
      else {
        collected.activities.push({ file, archive: archive.name })
        extractedCount += 1
        tell()
      }
    }
    if (isEmpty) skip('archive-empty')
    if (isTooDeep) skip('archive-too-deep')
  } catch (error) {
    if (!(error instanceof ArchiveTooLargeError)) throw error
    skip('archive-too-large')
  }
  collected.extractedCount += extractedCount
}

/** The names in use, in lower case, each with the number for its next duplicate */
type UsedNames = Map<string, number>

/** Leaves the folders out of the name, unless another file is already called the same. */
function uniqueName(path: string, used: UsedNames): string {
  const whole = path.replaceAll(/[/\\]+/g, '_')
  let name = baseNameOf(path)
  if (used.has(name.toLowerCase())) name = whole
  // Two archives may contain the same path.
  while (used.has(name.toLowerCase())) {
    const copy = used.get(whole.toLowerCase())!
    used.set(whole.toLowerCase(), copy + 1)
    name = `${copy}_${whole}`
  }
  used.set(name.toLowerCase(), 2)
  return name
}

async function dropOtherFitFiles(collected: CollectedFiles) {
  const { activities } = collected
  const kept: CollectedFile[] = []
  for (let at = 0; at < activities.length; at += FIT_FILES_AT_ONCE) {
    const batch = activities.slice(at, at + FIT_FILES_AT_ONCE)
    const kinds = await Promise.all(
      batch.map(({ file }) => (activityFileType(file.name) === 'FIT' ? sniffFitFile(file) : 'unknown')),
    )
    kept.push(...batch.filter((_, index) => kinds[index] !== 'other'))
  }
  collected.ignoredFitCount = activities.length - kept.length
  collected.activities = kept
}

const identityOf = ({ file }: CollectedFile) => [file.name, file.size, file.lastModified].join('/')

function withoutRepeats(files: readonly CollectedFile[]): CollectedFile[] {
  const seen = new Set<string>()
  return files.filter((file) => !seen.has(identityOf(file)) && seen.add(identityOf(file)))
}

// ---- Texts ----

export function skippedArchiveText({ fileName, reason, extractedCount }: SkippedArchive): string {
  if (reason === 'archive-empty') return '压缩包里没有 CSV、FIT 或 TCX 文件'
  if (reason === 'archive-unreadable')
    return `${isArchive({ name: fileName }) ? '压缩包无法打开' : '文件无法读取'}，可能已损坏或设了密码`
  if (reason === 'archive-too-deep') return '里套了三层压缩包，最里面的没有取出，请解开后再传'
  if (reason === 'archive-damaged')
    return `压缩包不完整，已取出前 ${extractedCount} 个文件，其余请重新下载后再传`
  return `压缩包过大，已取出前 ${extractedCount} 个文件，其余请拆开后再传`
}

export const ignoredFileNotes = ({ ignoredFitCount, ignoredCsvCount, health }: CollectedFiles): string[] => [
  ...(ignoredFitCount ? [`已忽略 ${ignoredFitCount} 个非运动 FIT（全天心率/睡眠/HRV 等）`] : []),
  ...(ignoredCsvCount ? [`已忽略 ${ignoredCsvCount} 个不是运动记录的 CSV`] : []),
  ...(health.length ? [`另有 ${health.length} 个佳明健康与档案文件，将一并导入`] : []),
]

export function emptyChoiceText({ ignoredFitCount, ignoredCsvCount }: CollectedFiles): string {
  if (ignoredFitCount) return '所选 FIT 均为健康监测文件，无运动记录'
  return ignoredCsvCount ? '压缩包内 CSV 均非运动记录' : '请选择 CSV、FIT、TCX 或 ZIP 文件'
}
