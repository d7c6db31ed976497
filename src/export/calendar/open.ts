import { definePanel } from '@/lib/panels'

/** Any room can open the dialogs for exporting the training calendar. */

export interface CalendarExportRequest {
  /** A new export, the saved ones, or a subscription for the phone's calendar */
  what: 'export' | 'library' | 'subscription'
  /** Begins with this month, in the layout for months. */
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
