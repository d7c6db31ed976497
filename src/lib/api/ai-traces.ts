import { get } from '../requests/requests'

/** How the coach came to its answers, for the people who may review that. */
export const aiTraceReviewApi = {
  capability: () => get('/internal/ai-traces/capability'),
  list: (query: Record<string, unknown>) => get('/internal/ai-traces', { params: query }),
  get: (traceId: string) => get(`/internal/ai-traces/${encodeURIComponent(traceId)}`),
}
