/*
 * Shows the caller the current offer of easier days and passes on whether they accept or dismiss
 * it; the offer is found by the caller's id.
 */
import { ok, refuse, type Routes } from '../responses.ts'
import { answerEasierDaysOffer, easierDaysOffer } from '../plans/adaptive.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** Easier days that the service suggests, and the runner's answer */
const routes: Routes = (api) => {
  const path = '/ai/plan-adaptive'
  api.get(`${path}/current`, (c) => ok(c, easierDaysOffer(c.get('world'), userIdOf(c))))
  api.post(`${path}/generate`, (c) => ok(c, easierDaysOffer(c.get('world'), userIdOf(c), true)))

  api.post(`${path}/:planId{[0-9]+}/accept`, (c) => {
    const changedDates = answerEasierDaysOffer(c.get('world'), userIdOf(c), true)
    // An empty list means that accepting changed no day, which is answered as an offer that is out
    // of date.
    return changedDates.length ? ok(c, { changedDates }) : refuse(c, 'plan-day-changes-stale')
  })
  api.post(`${path}/:planId{[0-9]+}/dismiss`, (c) => {
    answerEasierDaysOffer(c.get('world'), userIdOf(c), false)
    return ok(c)
  })
}

export default routes
