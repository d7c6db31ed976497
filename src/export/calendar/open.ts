import { definePanel } from '@/lib/panels'

/** Any room takes the training calendar out of the app; the frame shows the dialogs. */
export interface CalendarExportRequest {
  /** To make a file or a text, to see the saved ones, or to have the phone's calendar follow */
  what: 'export' | 'library' | 'subscription'
  /** This month, as a month */
  isMonth?: boolean
}

export const calendarExportPanel = definePanel<CalendarExportRequest>(
  'calendar-export',
  () => import('./CalendarExportDesk.vue'),
)
const { open } = calendarExportPanel

export const openCalendarExport = (request: { isMonth?: boolean } = {}) =>
  open({ what: 'export', ...request })
export const openCalendarLibrary = () => open({ what: 'library' })
export const openCalendarSubscription = () => open({ what: 'subscription' })
