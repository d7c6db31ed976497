/*
 * Saves activities that a runner reported in the chat, and tells which drafts have already become
 * activities.
 */
import { ok, refuse, type Routes } from '../responses.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { reportedActivityId, saveReportedActivity } from '../training/coach-reported.ts'

const routes: Routes = (api) => {
  const path = '/statistic/train/chat-reported'
  api.post(path, async (c) => {
    const answer = saveReportedActivity(c.get('world'), userIdOf(c), await c.req.json())
    return answer ? ok(c, answer) : refuse(c, 'chat-activity-invalid')
  })
  api.post(`${path}/status`, async (c) => {
    const draftIds: unknown = await c.req.json()
    // Drafts without an activity drop out: for ['a', 'b'] with only 'a' saved as 12, the answer is
    // { a: 12 }. A body that isn't a list gives an empty object.
    const known = (Array.isArray(draftIds) ? draftIds : []).flatMap((draftId) => {
      const activityId = reportedActivityId(c.get('world'), userIdOf(c), draftId)
      return activityId ? [[draftId, activityId]] : []
    })
    return ok(c, Object.fromEntries(known))
  })
}

export default routes
