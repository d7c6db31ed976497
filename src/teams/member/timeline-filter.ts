/** What the timeline shows. An empty date means no limit. */
export interface TimelineFilter {
  dateFrom: string
  dateTo: string
  sport: string
}
export const NO_FILTER: TimelineFilter = { dateFrom: '', dateTo: '', sport: 'ALL' }
