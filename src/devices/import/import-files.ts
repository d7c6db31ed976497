import type { FileNotes, ImportResultItem, ImportStatus } from '@/lib/api/activity-files'
import { originalFileSize } from '@/lib/gzip-member'
import { isDateKey } from '@/lib/time'
import type { CollectedFile } from './collect-files'
import { activityFileType, type ActivityFileType } from './file-kinds'
import { canRetryImport, importErrorText, needsActivityDate } from './result-texts'

/** A file during its import: waiting, in a job of the service (`jobId`), or finished (`result`) */
export interface ImportFile {
  id: string
  fileName: string
  fileType: ActivityFileType | 'UNKNOWN'
  size: number
  /** The picked archive that contains it; empty if there is none or it isn't known */
  archive: string
  /** A health or profile file. The list doesn't show it, and it is sent together with the others of its kind. */
  isHealth?: true
  /** Null if this page doesn't have the content, for example because it was too large to be saved */
  file: File | null
  notes: FileNotes
  /** Only for a list from Garmin Connect: how many activities it contains */
  activityCount?: number
  needsDate?: boolean
  activityDate?: string
  /** Why it hasn't been imported yet */
  problem?: string
  /** The runner has pressed upload, and the file hasn't returned to the list since. */
  isWanted?: boolean
  jobId?: string
  result?: ImportResult
}

export interface ImportResult {
  status: ImportStatus
  errorMsg?: string | null
  activityId?: number
  /** The activity's date as in its record; empty if there is none */
  date: string
  list?: Pick<ImportResultItem, 'importedCount' | 'overwrittenCount' | 'failedCount'>
}

export function importFileOf({ file, archive }: CollectedFile): ImportFile {
  const size = originalFileSize(file)
  return {
    id: [archive, file.name, size, file.lastModified].join('/'),
    fileName: file.name,
    fileType: activityFileType(file.name) ?? 'UNKNOWN',
    size,
    archive,
    file,
    notes: {},
  }
}

export const importFileOfHealth = (file: File): ImportFile => ({
  ...importFileOf({ file, archive: '' }),
  isHealth: true,
})

export type FileWithContent = ImportFile & { file: File }
export const hasFileContent = (file: ImportFile): file is FileWithContent => file.file !== null
export const isWaiting = ({ jobId, result }: ImportFile) => !jobId && !result
export const needsSportType = ({ fileType, activityCount, notes }: ImportFile) =>
  fileType === 'CSV' && activityCount === undefined && !notes.activityType

/** Asks the runner for details that are still missing; empty if none are. */
export function missingDetailsText(files: readonly ImportFile[]): string {
  const untyped = files.filter(needsSportType)
  if (untyped.length > 1) return `${untyped.length} 个 CSV 未选运动类型`
  if (untyped[0]) return `请为「${untyped[0].fileName}」选择运动类型`
  const isUndated = files.some(({ needsDate, activityDate }) => needsDate && !isDateKey(activityDate))
  return isUndated ? '请选择有效训练日期' : ''
}

export function resultOf(item: ImportResultItem): ImportResult {
  const { status, errorMsg, trainData, activityCount } = item
  const { importedCount, overwrittenCount, failedCount } = item
  const isKnown = ['success', 'overwritten', 'duplicate', 'ignored'].includes(status)
  return {
    status: isKnown ? status : 'failed',
    errorMsg,
    activityId: trainData?.trainResult.id,
    date: trainData?.trainResult.date ?? '',
    ...(typeof activityCount === 'number' && { list: { importedCount, overwrittenCount, failedCount } }),
  }
}

export const returnToList = (file: ImportFile, reason: string): ImportFile => ({
  ...file,
  jobId: undefined,
  isWanted: false,
  problem: reason,
})

/** Finished, or waiting again if another attempt may help */
export function withResult(file: ImportFile, item: ImportResultItem): ImportFile {
  const { errorMsg, status } = item
  const comesBack = status === 'failed' && (needsActivityDate(errorMsg) || canRetryImport(errorMsg))
  if (!comesBack) return { ...file, result: resultOf(item) }
  return { ...returnToList(file, importErrorText(errorMsg)), needsDate: needsActivityDate(errorMsg) }
}

/** A job's file that isn't on this page's list, for example because another device has sent it */
export const importFileFromJob = (jobId: string, item: ImportResultItem): ImportFile => ({
  id: `${jobId}/${item.fileName}`,
  fileName: item.fileName,
  fileType: activityFileType(item.fileName) ?? 'UNKNOWN',
  size: 0,
  archive: '',
  file: null,
  notes: {},
  jobId,
  result: resultOf(item),
})

export function fileSizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  return bytes < 2 ** 20 ? `${Math.round(bytes / 1024)} KB` : `${(bytes / 2 ** 20).toFixed(1)} MB`
}
