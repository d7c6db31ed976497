/*
 * Keeps exported training calendars at the service: an export is uploaded with its date range and
 * format, listed, and downloaded again by the id from the list. `suggestName` offers file names
 * for a range and needs no saved export.
 */
import type { DateKey } from '../time'
import type { RequestOptions } from '../requests/http'
import { backgroundOptions, download, get, post, upload } from '../requests/requests'
import { readList } from './forms'

/** A training calendar that the runner exported; the service stores the file. */
export interface SavedCalendarExport {
  id: number
  title?: string | null
  dateFrom: DateKey
  dateTo: DateKey
  /** XLSX, PNG or HTML */
  format: string
  fileName: string
  createdAt?: string | null
}

export interface CalendarExportFile extends Pick<RequestOptions, 'signal'> {
  blob: Blob
  fileName: string
  dateFrom: DateKey
  dateTo: DateKey
  format: string
  title?: string
}

const path = '/statistic/training-calendar/exports'
export const calendarExportsKey = ['calendar-exports']

export const trainingCalendarExportApi = {
  list: () => readList<SavedCalendarExport>(get(path)),
  // `range` is what remains after the named fields: `dateFrom`, `dateTo` and `format`. They travel
  // as query parameters, while the form holds only the file. A field added to `CalendarExportFile`
  // would therefore be sent as a parameter, too.
  save({ blob, fileName, title, signal, ...range }: CalendarExportFile) {
    const form = new FormData()
    // A blob has no name of its own, so it is passed here.
    form.append('file', blob, fileName)
    return upload<SavedCalendarExport>(path, form, {
      signal,
      params: { ...range, title: title || undefined },
      // The callers report failures themselves.
      ...backgroundOptions,
    })
  },
  suggestName: (dateFrom: DateKey, dateTo: DateKey) =>
    post<{ withNickname: string; withoutNickname: string }>(`${path}/name-suggestion`, undefined, {
      params: { dateFrom, dateTo },
      timeout: 15_000,
      ...backgroundOptions,
    }),
  download: (id: number) => download(`${path}/${id}/content`, { mayBePage: true }),
}
