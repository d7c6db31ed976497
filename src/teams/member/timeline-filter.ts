/** What of somebody's training is looked for; empty days are open ends. */
export interface TimelineFilter {
  dateFrom: string
  dateTo: string
  sport: string
}
export const NO_FILTER: TimelineFilter = { dateFrom: '', dateTo: '', sport: 'ALL' }
