import type { FileNotes, ImportResultItem, ImportStatus } from '@/lib/api/activity-files'
import { originalFileSize } from '@/lib/gzip-member'
import type { CollectedFile } from './collect-files'
import { activityFileType, type ActivityFileType } from './file-kinds'

/** A picked file on its way into the records: waiting, in a job of the service, or through. */
export interface ImportFile {
  id: string
  fileName: string
  fileType: ActivityFileType | 'UNKNOWN'
  size: number
  /** In which archive it lies */
  archive: string
  /** Null after the page was reloaded, when it was too large to be kept beside it */
  file: File | null
  notes: FileNotes
  /** How many activities a list from Garmin Connect sums up */
  activityCount?: number
  needsDate?: boolean
  activityDate?: string
  /** Why it is still here */
  problem?: string
  /** The runner has sent it off; it only hasn't left yet. */
  isWanted?: boolean
  jobId?: string
  result?: ImportResult
}

export interface ImportResult {
  status: ImportStatus
  errorMsg?: string | null
  activityId?: number
  /** Of the activity, as its record holds it */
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

export const isWaiting = ({ jobId, result }: ImportFile) => !jobId && !result
export const needsSportType = ({ fileType, activityCount, notes }: ImportFile) =>
  fileType === 'CSV' && activityCount === undefined && !notes.activityType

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

/** Of a job that another page or device began */
export const foreignFile = (jobId: string, item: ImportResultItem): ImportFile => ({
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
