import { post, wrapInEnvelope } from '../requests/requests'

/** A mistake that a runner reports in a source; only the library's editors read it. */
export interface SourceReportTarget {
  surface: 'CHAT' | 'LIBRARY'
  title: string
  /** The place in the source */
  locator: string | null
  quote: string | null
  conversationId?: number | null
  messageId?: string | null
}

export const sourceReportApi = {
  report: (report: SourceReportTarget & { reason: string }) =>
    wrapInEnvelope(post('/kb/source-reports', report)),
}
