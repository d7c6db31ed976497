import { safeFileName } from '@/capture/hand-over'
import type { ProgressOptions } from '@/capture/page'
import { trainingCalendarExportApi, type SavedCalendarExport } from '@/lib/api/calendar-exports'
import { dataOf } from '@/lib/requests/envelope'
import type { TrainingCalendar } from '../content/calendar'
import { writePage, type Layout, type PageLook } from '../pages/layouts'

/** Makes a file of the training, and saves it in the runner's calendar library before it is shared or downloaded. */

export type FileFormat = 'PNG' | 'HTML' | 'XLSX'

export interface ExportedFile {
  file: Blob
  name: string
  saved: SavedCalendarExport
}

interface ExportRequest {
  calendar: TrainingCalendar
  layout: Layout
  look: PageLook
  /** Whether the app is dark now, for the theme `auto`: a picture can't adapt to the device on which it is seen. */
  isDark: boolean
}

const pageLayout = (layout: Layout) => (layout === 'text' ? 'table' : layout)

async function write(
  format: FileFormat,
  { calendar, layout, look, isDark }: ExportRequest,
  work: ProgressOptions,
) {
  if (format === 'XLSX') return (await import('../table/training-table')).trainingTable(calendar)
  if (format === 'HTML') {
    const { page } = writePage(pageLayout(layout), calendar, look, { isFile: true })
    return new Blob([page], { type: 'text/html;charset=utf-8' })
  }
  const theme = look.theme === 'auto' ? (isDark ? 'dark' : 'light') : look.theme
  const { page, width } = writePage(pageLayout(layout), calendar, { ...look, theme })
  return (await import('@/capture/page')).pictureOfPage(page, { width, ...work })
}

const LOADED_SHARE = 0.1
/** The rest of the progress is the upload to the library. */
const WRITING_SHARE = 0.7

export async function makeFile(
  format: FileFormat,
  request: ExportRequest,
  { signal, onProgress }: ProgressOptions,
): Promise<ExportedFile> {
  const { title, dateFrom, dateTo } = request.calendar
  const { yieldToBrowser } = await import('@/capture/page')
  onProgress?.(LOADED_SHARE, 1)
  await yieldToBrowser()
  const reportWritten = (done: number, total: number) =>
    onProgress?.(LOADED_SHARE + (WRITING_SHARE * done) / total, 1)
  const file = await write(format, request, { signal, onProgress: reportWritten })
  signal?.throwIfAborted()
  reportWritten(1, 1)
  const name = `${safeFileName(title || `训练日历_${dateFrom}_${dateTo}`)}.${format.toLowerCase()}`
  const upload = { blob: file, fileName: name, format, dateFrom, dateTo, title, signal }
  const saved = await dataOf(trainingCalendarExportApi.save(upload))
  if (!saved) throw new Error('保存失败，请重试')
  return { file, name, saved }
}
