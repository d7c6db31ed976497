import { post, wrapInEnvelope } from '../requests/requests'

/** Where a runner found a mistake in a source */
export interface SourceReportTarget {
  surface: 'CHAT' | 'LIBRARY'
  title: string
  /** The position in the source: 第 45 页 */
  locator: string | null
  quote: string | null
  conversationId?: number | null
  messageId?: string | null
}

export const sourceReportApi = {
  report: (report: SourceReportTarget & { reason: string }) =>
    wrapInEnvelope(post('/kb/source-reports', report)),
}
