import type { DateKey } from '../time'
import { backgroundOptions, get } from '../requests/requests'

/** How the runner's days felt; `feedbackItemsOf` parses the answer. */
export const feedbackApi = {
  query: (range: { dateFrom: DateKey; dateTo: DateKey }) =>
    get<unknown>('/statistic/feedback/query', { params: range, ...backgroundOptions }),
}
