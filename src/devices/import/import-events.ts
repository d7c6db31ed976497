/*
 * Ties the telemetry events of one import together by a shared `attemptId`. The closure also keeps
 * `source` and `startedAt`, which `selected` and `sending` update, so what later events report
 * depends on these calls coming first.
 */
import { isNativeApp } from '@/lib/host/native'
import { trackEvent } from '@/lib/telemetry'
import type { ImportFile, ImportResult } from './import-files'

/** The telemetry events of one import, from the file picker to the result */
export type ImportAttempt = ReturnType<typeof startImportAttempt>

/**
 * Browsers offer `randomUUID` only in secure contexts; without it, the time and a random hex part
 * serve as the id.
 */
export const newAttemptId = () =>
  globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(16).slice(2)}`

/**
 * One TCX file decides for the whole list; otherwise the first file does, so FIT then CSV gives
 * 'FIT', and an empty list gives 'CSV'.
 */
function sourceOf(files: readonly ImportFile[]) {
  if (files.some(({ fileType }) => fileType === 'TCX')) return 'TCX'
  return files[0]?.fileType === 'FIT' ? 'FIT' : 'CSV'
}

export function startImportAttempt() {
  const attemptId = newAttemptId()
  const native = isNativeApp()
  let source = 'FILE'
  let startedAt = Date.now()
  return {
    picking: () => trackEvent('activity_import_started', { source, native, attemptId }),
    pickerFailed: (reason: string) =>
      trackEvent('activity_import_failed', { source, reason, native, attemptId }),
    selected(files: readonly ImportFile[], archiveCount: number) {
      source = sourceOf(files)
      const totalBytes = files.reduce((sum, { size }) => sum + size, 0)
      const fileCount = files.length
      trackEvent('activity_import_file_selected', { source, fileCount, totalBytes, archiveCount, attemptId })
    },
    sending(files: readonly ImportFile[]) {
      source = sourceOf(files)
      // Restarts the clock, so that `durationMs` leaves out the time spent on picking files.
      startedAt = Date.now()
      trackEvent('activity_import_upload_started', { source, fileCount: files.length, attemptId })
    },
    failed: (reason: string) =>
      trackEvent('activity_import_failed', {
        source,
        reason,
        native,
        durationMs: Date.now() - startedAt,
        attemptId,
      }),
    completed: (results: readonly ImportResult[]) =>
      trackEvent('activity_import_completed', {
        source,
        fileCount: results.length,
        successCount: results.filter(({ status }) => status === 'success').length,
        durationMs: Date.now() - startedAt,
        attemptId,
      }),
  }
}
