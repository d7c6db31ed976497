import { isWhole } from '../../src/lib/checks.ts'
import { WEEK_LENGTH } from '../../src/lib/time.ts'
import { ok, refuse, type Routes } from '../answers.ts'
import { attributesOf } from '../growth/attributes.ts'
import { growing } from '../growth/experience.ts'
import { progressOf, seeComeback, snapshotOf } from '../growth/progress.ts'
import { weeklyReportOf } from '../growth/report.ts'
import { userOf } from '../sessions.ts'

/** Levels are each runner's own: nobody else is told of them. */
const routes: Routes = (api) => {
  api.get('/growth/me', (c) => ok(c, snapshotOf(c.get('world'), userOf(c))))
  api.get('/growth/tasks', (c) => ok(c, progressOf(c.get('world'), userOf(c))))
  api.get('/growth/weekly-report', (c) => ok(c, weeklyReportOf(c.get('world'), userOf(c))))
  api.get('/growth/attributes', (c) => ok(c, attributesOf(c.get('world'), userOf(c))))
  api.post('/growth/comeback-seen', (c) => ok(c, seeComeback(c.get('world'), userOf(c))))
  api.put('/growth/rhythm-target', (c) => {
    const days = Number(c.req.query('targetDays'))
    if (!isWhole(days, 1, WEEK_LENGTH)) return refuse(c, 'invalid-request')
    growing(c.get('world')).targets.set(userOf(c), days)
    return ok(c, progressOf(c.get('world'), userOf(c)))
  })
}

export default routes
