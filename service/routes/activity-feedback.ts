/*
 * Stores how runners felt during an activity, picks the activity to ask about, and keeps the
 * choice whether to be reminded. Writing goes through `ownActivity`, so it is for the caller's own
 * activities, while reading also serves others, depending on what the runner shares with them.
 */
import { fail, ok, refuse, type Routes } from '../responses.ts'
import { people } from '../people.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { canSeeActivity, visibilityFor } from '../visibility/visibility.ts'
import { ownActivity } from '../training/own-diary.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import { feedbackByActivity } from '../training/feedback.ts'
import {
  feelingPrompt,
  isFeedback,
  runToAskAbout,
  setFeelingReminder,
  wantsFeelingReminder,
} from '../training/feeling.ts'

/** How runners felt during their activities, and about which activity the app asks them. */
const routes: Routes = (api) => {
  const reminders = '/user/training-reminder-preferences'
  api.get(reminders, (c) =>
    ok(c, { dailyFeedbackReminderEnabled: wantsFeelingReminder(c.get('world'), userIdOf(c)) }),
  )
  api.put(reminders, async (c) => {
    const { dailyFeedbackReminderEnabled } = await c.req.json()
    if (typeof dailyFeedbackReminderEnabled !== 'boolean') return refuse(c, 'invalid-request')
    setFeelingReminder(c.get('world'), userIdOf(c), dailyFeedbackReminderEnabled)
    return ok(c, { dailyFeedbackReminderEnabled })
  })

  api.get('/statistic/activity-feedback/prompt', (c) => {
    const [world, userId, id] = [c.get('world'), userIdOf(c), c.req.query('trainResultId')]
    // With an id the caller asks about a certain activity of their own; without one, the service
    // chooses a run.
    const activity = id ? ownActivity(c, id) : runToAskAbout(world, userId)
    if (activity) return ok(c, feelingPrompt(world, userId, activity))
    // An unknown id is an error, but having no run to ask about is normal and gives null.
    return id ? fail(c, 404, 'train-result-not-found') : ok(c)
  })

  const ofActivity = '/statistic/activity-feedback/:id{[0-9]+}'
  /**
   * Feedback says how somebody's body felt, so others may only read it if they may respond to the runner's injuries.
   */
  api.get(ofActivity, (c) => {
    const [world, id] = [c.get('world'), Number(c.req.param('id'))]
    const ownerId = runnerOfActivity(id)
    // The owner follows from the id alone, which may be made up, so the diary is only opened for
    // somebody who exists.
    const activity = people(world).has(ownerId) && activityWithId(diaryOf(world, ownerId), id)
    const visibility = visibilityFor(world, userIdOf(c), ownerId)
    // Hidden and missing activities get the same answer, so it doesn't tell whether the activity
    // exists.
    if (!activity || !canSeeActivity(visibility, activity)) return fail(c, 404, 'train-result-not-found')
    // Here the reader may see the activity but not the runner's health, so the refusal can name
    // the reason.
    if (!visibility.isOwn && !visibility.mayRespond) return refuse(c, 'health-not-shared')
    return ok(c, feedbackByActivity(world).get(id) ?? null)
  })
  api.put(ofActivity, async (c) => {
    const feedback: unknown = await c.req.json()
    const activity = ownActivity(c)
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (!isFeedback(feedback)) return refuse(c, 'invalid-request')
    // `exists` comes last, so that a value in the request can't replace it.
    const stored = { ...feedback, exists: true }
    feedbackByActivity(c.get('world')).set(activity.item.trainResult.id, stored)
    return ok(c, stored)
  })
}

export default routes
