import type { DateKey } from '../time'
import { download, get, post, upload } from './requests'

/** A training calendar that the runner saved as a file. */
export interface SavedCalendarExport {
  id: number
  title?: string | null
  dateFrom: DateKey
  dateTo: DateKey
  /** XLSX, PNG, or a page with the details */
  format: string
  fileName: string
  createdAt?: string | null
}

export interface CalendarExportFile {
  blob: Blob
  fileName: string
  dateFrom: DateKey
  dateTo: DateKey
  format: string
  title?: string
}

const path = '/statistic/training-calendar/exports'

export const trainingCalendarExportApi = {
  list: () => get<SavedCalendarExport[]>(path),
  save({ blob, fileName, title, ...range }: CalendarExportFile) {
    const form = new FormData()
    form.append('file', blob, fileName)
    return upload<SavedCalendarExport>(path, form, { params: { ...range, title: title || undefined } })
  },
  suggestName: (dateFrom: DateKey, dateTo: DateKey) =>
    post<{ withNickname: string; withoutNickname: string }>(`${path}/name-suggestion`, undefined, {
      params: { dateFrom, dateTo },
      timeout: 15_000,
    }),
  /** The file itself. */
  download: (id: number) => download(`${path}/${id}/content`, { mayBePage: true }),
}
