import { gunzipFile, isGzipMemberFile, originalFileSize } from '../gzip-member'
import { getSessionEpoch } from '../session'
import { rawErrorMessage, RefusedError, unwrapEnvelope } from '../requests/envelope'
import type { TrainResultItem } from './records'
import { upload } from '../requests/requests'
import { wait } from '../requests/transport'

/** Uploads files of activities. Most go in jobs of a few files, which the service reads in the background. */

/** What the runner entered about the activity in a file */
export interface FileNotes {
  name?: string
  description?: string
  activityType?: string
}

export type ImportStatus = 'success' | 'overwritten' | 'duplicate' | 'ignored' | 'failed'

/** The result for one file */
export interface ImportResultItem {
  fileName: string
  fileType?: string | null
  status: ImportStatus
  /** A code, or a text for the runner */
  errorMsg?: string | null
  trainData?: TrainResultItem | null
  /** For files that list several activities */
  activityCount?: number | null
  importedCount?: number | null
  overwrittenCount?: number | null
  failedCount?: number | null
}

export interface HealthImportResult {
  wellness?: Record<string, { imported?: number; updated?: number; skippedNative?: number } | null> | null
  profileFieldsApplied?: string[] | null
  profileFieldsSkipped?: string[] | null
  files?: { fileName: string; status: string }[] | null
}

const FILE_TOO_LARGE = 'file-too-large'
const QUEUE_FULL = 'train-import-queue-full'

const MAX_FILES = 8
const MAX_BYTES = 24 * 2 ** 20
const LARGEST_CONTENT = 128 * 2 ** 20
const WORTH_PACKING = 256 * 1024
const GOOD_PACKING = 0.9
const TIMEOUT_MS = 180_000
const QUEUE_PAUSE_MS = 10_000
const QUEUE_PATIENCE_MS = 30 * 60_000

/** Compresses a large file if that is possible and saves enough; its name and type stay. */
export async function gzipForUpload(file: File): Promise<File> {
  if (isGzipMemberFile(file) || file.size < WORTH_PACKING || typeof CompressionStream !== 'function')
    return file
  try {
    const packed = await new Response(file.stream().pipeThrough(new CompressionStream('gzip'))).blob()
    if (packed.size >= GOOD_PACKING * file.size) return file
    return new File([packed], file.name, { type: file.type, lastModified: file.lastModified })
  } catch {
    return file
  }
}

async function contentToSend(file: File): Promise<File | null> {
  if (originalFileSize(file) > LARGEST_CONTENT) return null
  const content = await gzipForUpload(file)
  return content.size > MAX_BYTES ? null : content
}

interface Recipient {
  userId: number
  setType?: string
}

function metadataOf(record: object): File {
  const sourceTimezone = Intl.DateTimeFormat().resolvedOptions().timeZone
  return new File([JSON.stringify({ setType: 'SINGLE', sourceTimezone, ...record })], 'metadata.json', {
    type: 'application/json',
  })
}

async function submitJob(files: readonly File[], record: object): Promise<string> {
  const form = new FormData()
  for (const file of files) form.append('files', file, file.name)
  form.append('metadata', metadataOf(record))
  const answer = await upload<{ jobId?: string }>('/statistic/train/import/jobs', form, {
    timeout: TIMEOUT_MS,
    isStored: true,
  })
  const { data } = unwrapEnvelope(answer)
  if (!data?.jobId) throw new Error('import-job-submit-failed')
  return data.jobId
}

/**
 * Sends files in as many jobs as they need. Accepted files are reported after each job, so that they are known even if
 * a later job fails. A failure or a sign-out ends the sending.
 */
export async function submitTrainImportJobs<Item extends { file: File; notes: FileNotes }>(
  items: Iterable<Item>,
  recipient: Recipient,
  on: {
    accepted: (jobId: string, items: Item[]) => void
    refused: (item: Item, code: string) => void
    /** Whether the sending is waiting because the service's queue is full */
    queueWait?: (isWaiting: boolean) => void
  },
) {
  const epoch = getSessionEpoch()
  let pack: { item: Item; content: File }[] = []
  let bytes = 0

  async function submitWhenTaken(files: File[], record: object): Promise<string> {
    const deadline = Date.now() + QUEUE_PATIENCE_MS
    let isWaiting = false
    try {
      for (;;) {
        // Another runner may have signed in meanwhile, and the files aren't theirs.
        if (getSessionEpoch() !== epoch) throw new Error('session-changed')
        try {
          return await submitJob(files, record)
        } catch (error) {
          if (rawErrorMessage(error) !== QUEUE_FULL || Date.now() > deadline) throw error
        }
        if (!isWaiting) on.queueWait?.((isWaiting = true))
        await wait(QUEUE_PAUSE_MS)
      }
    } finally {
      if (isWaiting) on.queueWait?.(false)
    }
  }

  async function sendPack() {
    if (!pack.length) return
    const sent = pack
    pack = []
    bytes = 0
    const items = sent.map(({ item }) => ({ fileName: item.file.name, ...item.notes }))
    const jobId = await submitWhenTaken(
      sent.map(({ content }) => content),
      { ...recipient, items },
    )
    on.accepted(
      jobId,
      sent.map(({ item }) => item),
    )
  }

  for (const item of items) {
    const content = await contentToSend(item.file)
    if (!content) {
      on.refused(item, FILE_TOO_LARGE)
      continue
    }
    if (pack.length === MAX_FILES || bytes + content.size > MAX_BYTES) await sendPack()
    pack.push({ item, content })
    bytes += content.size
  }
  await sendPack()
}

/** Uploads a CSV file that has no date, together with the date that the runner entered. */
export async function uploadTrainDataFromCsv(
  file: File,
  { activityDate, ...record }: Recipient & FileNotes & { activityDate: string },
) {
  let left = LARGEST_CONTENT
  const plain = await gunzipFile(file, (bytes) => {
    left -= bytes
    if (left < 0) throw new RefusedError(FILE_TOO_LARGE)
  })
  const form = new FormData()
  form.append('file', plain)
  form.append('activityDate', activityDate)
  form.append('metadata', metadataOf({ id: Date.now(), ...record }))
  return upload<TrainResultItem>('/statistic/train/csv', form, { isStored: true })
}

export function uploadGarminExport(files: readonly File[]) {
  const form = new FormData()
  for (const file of files) form.append('files', file)
  return upload<HealthImportResult>('/statistic/train/import/garmin-export', form, {
    timeout: TIMEOUT_MS,
    isStored: true,
  })
}
