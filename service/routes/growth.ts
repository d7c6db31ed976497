/*
 * Answers questions about the caller's growth from the world's current state, and stores two
 * things: that the comeback was seen, and how many days a week the caller aims for.
 */
import { isWholeNumber } from '../../src/lib/checks.ts'
import { WEEK_LENGTH } from '../../src/lib/time.ts'
import { ok, refuse, type Routes } from '../responses.ts'
import { attributesOf } from '../growth/attributes.ts'
import { growthRecords } from '../growth/experience.ts'
import { markComebackSeen, progressOf, snapshotOf } from '../growth/progress.ts'
import { weeklyReportOf } from '../growth/report.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** The caller's levels and points */
const routes: Routes = (api) => {
  api.get('/growth/me', (c) => ok(c, snapshotOf(c.get('world'), userIdOf(c))))
  api.get('/growth/tasks', (c) => ok(c, progressOf(c.get('world'), userIdOf(c))))
  api.get('/growth/weekly-report', (c) => ok(c, weeklyReportOf(c.get('world'), userIdOf(c))))
  api.get('/growth/attributes', (c) => ok(c, attributesOf(c.get('world'), userIdOf(c))))
  api.post('/growth/comeback-seen', (c) => ok(c, markComebackSeen(c.get('world'), userIdOf(c))))
  api.put('/growth/rhythm-target', (c) => {
    const days = Number(c.req.query('targetDays'))
    // A missing `targetDays` becomes NaN and an empty one 0. Both are refused, since the range
    // starts at 1 and ends with a full week.
    if (!isWholeNumber(days, 1, WEEK_LENGTH)) return refuse(c, 'invalid-request')
    // The target is stored first, so that the progress in the answer can already reflect it.
    growthRecords(c.get('world')).targets.set(userIdOf(c), days)
    return ok(c, progressOf(c.get('world'), userIdOf(c)))
  })
}

export default routes
