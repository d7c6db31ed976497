/*
 * Answers with the morning feedback for a range of dates, both given as date keys. The same day
 * may be both start and end, but a reversed range gets HTTP 400.
 */
import { isDateKey } from '../../src/lib/time.ts'
import { fail, ok, type Routes } from '../responses.ts'
import { morningFeedback } from '../body/morning-feedback.ts'
import { userIdOf } from '../sign-in-sessions.ts'

const routes: Routes = (api) => {
  api.get('/statistic/feedback/query', (c) => {
    const { dateFrom, dateTo } = c.req.query()
    if (!isDateKey(dateFrom) || !isDateKey(dateTo) || dateTo < dateFrom) return fail(c, 400, 'range-invalid')
    return ok(c, { items: morningFeedback(c.get('world'), userIdOf(c), dateFrom, dateTo) })
  })
}

export default routes
