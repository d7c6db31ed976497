import { fail, ok, refuse, type Routes } from '../answers.ts'
import { userOf } from '../sessions.ts'
import { ownActivity } from '../training/caller.ts'
import { feedbackOf } from '../training/feedback.ts'
import {
  askOfFeeling,
  feelingPrompt,
  isAskedOfFeeling,
  isFeedback,
  runToAskAbout,
} from '../training/feeling.ts'

/** What runners tell of their runs, and which run they are asked about. */
const routes: Routes = (api) => {
  const reminders = '/user/training-reminder-preferences'
  api.get(reminders, (c) =>
    ok(c, { dailyFeedbackReminderEnabled: isAskedOfFeeling(c.get('world'), userOf(c)) }),
  )
  api.put(reminders, async (c) => {
    const { dailyFeedbackReminderEnabled } = await c.req.json()
    if (typeof dailyFeedbackReminderEnabled !== 'boolean') return refuse(c, 'invalid-request')
    askOfFeeling(c.get('world'), userOf(c), dailyFeedbackReminderEnabled)
    return ok(c, { dailyFeedbackReminderEnabled })
  })

  api.get('/statistic/activity-feedback/prompt', (c) => {
    const [world, userId, id] = [c.get('world'), userOf(c), c.req.query('trainResultId')]
    const activity = id ? ownActivity(c, id) : runToAskAbout(world, userId)
    if (activity) return ok(c, feelingPrompt(world, userId, activity))
    return id ? fail(c, 404, 'train-result-not-found') : ok(c)
  })

  const ofActivity = '/statistic/activity-feedback/:id{[0-9]+}'
  api.get(ofActivity, (c) => {
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    return ok(c, feedbackOf(c.get('world')).get(activity.item.trainResult.id) ?? null)
  })
  api.put(ofActivity, async (c) => {
    const told: unknown = await c.req.json()
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (!isFeedback(told)) return refuse(c, 'invalid-request')
    const stored = { ...told, exists: true }
    feedbackOf(c.get('world')).set(activity.item.trainResult.id, stored)
    return ok(c, stored)
  })
}

export default routes
