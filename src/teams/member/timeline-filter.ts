/** Which of a member's activities are shown. An empty date means no limit. */
export interface TimelineFilter {
  dateFrom: string
  dateTo: string
  sport: string
}
export const NO_FILTER: TimelineFilter = { dateFrom: '', dateTo: '', sport: 'ALL' }
