import { ok, refuse, type Routes } from '../answers.ts'
import { answerEasing, easingNow } from '../plans/adaptive.ts'
import { userOf } from '../sessions.ts'

/** What the body, a race or too much running asks of the plan in the days to come, and what the runner says to it */
const routes: Routes = (api) => {
  const path = '/ai/plan-adaptive'
  api.get(`${path}/current`, (c) => ok(c, easingNow(c.get('world'), userOf(c))))
  api.post(`${path}/generate`, (c) => ok(c, easingNow(c.get('world'), userOf(c), true)))

  api.post(`${path}/:planId{[0-9]+}/accept`, (c) => {
    const changedDates = answerEasing(c.get('world'), userOf(c), true)
    return changedDates.length ? ok(c, { changedDates }) : refuse(c, 'plan-day-changes-stale')
  })
  api.post(`${path}/:planId{[0-9]+}/dismiss`, (c) => {
    answerEasing(c.get('world'), userOf(c), false)
    return ok(c)
  })
}

export default routes
