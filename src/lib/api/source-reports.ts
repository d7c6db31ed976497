import { post, wrapped } from '../requests/requests'

/** What a runner finds wrong in a source; only those who keep the library read it. */
export interface SourceReportTarget {
  surface: 'CHAT' | 'LIBRARY'
  title: string
  /** Where in it */
  locator: string | null
  quote: string | null
  conversationId?: number | null
  messageId?: string | null
}

export const sourceReportApi = {
  report: (report: SourceReportTarget & { reason: string }) => wrapped(post('/kb/source-reports', report)),
}
