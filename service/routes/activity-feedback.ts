import type { ActivityFeedback, FeelingPrompt } from '../../src/lib/api/activity-feedback.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { daysBetween } from '../../src/lib/time.ts'
import {
  COMPLETION_FEELINGS,
  PAIN_IMPACT_OPTIONS,
  PAIN_KIND_OPTIONS,
  PAIN_SEVERITY_OPTIONS,
  PERCEIVED_EFFORT_SCALE,
} from '../../src/training/body/feedback.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { personNamed, todayOf } from '../people.ts'
import { requireUser, userOf } from '../sessions.ts'
import { dayOf, type Activity } from '../training/activity.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import { feedbackOf } from '../training/feedback.ts'
import { worldPart } from '../world.ts'

/** Whether someone is asked how training felt, where they or a test ever said so */
const remindersOf = worldPart('feeling-reminders', () => new Map<number, boolean>())

const RECENT_DAYS = 2
const LONGEST_PLACE = 40
const LONGEST_NOTE = 2000

const ANSWERS = {
  completionFeeling: COMPLETION_FEELINGS,
  perceivedEffort: PERCEIVED_EFFORT_SCALE,
  painKind: PAIN_KIND_OPTIONS,
  painSeverity: PAIN_SEVERITY_OPTIONS,
  painImpact: PAIN_IMPACT_OPTIONS,
}
const isText = (value: unknown, longest: number) =>
  typeof value === 'string' && value.trim() !== '' && value.length <= longest

function isFeedback(told: unknown): told is ActivityFeedback {
  if (!isRecord(told)) return false
  const { painPresent, painLocations, illnessPresent, note } = told
  const isKnown = Object.entries(ANSWERS).every(
    ([field, options]) => told[field] === null || options.some(({ value }) => value === told[field]),
  )
  const hasPlaces =
    Array.isArray(painLocations) && painLocations.every((place) => isText(place, LONGEST_PLACE))
  const tellsOfPain = [told.painKind, told.painSeverity, told.painImpact, painLocations].some(
    (answer) => answer !== null,
  )
  return (
    isKnown &&
    [painPresent, illnessPresent].every((answer) => [true, false, null].includes(answer as boolean | null)) &&
    (painLocations === null || hasPlaces) &&
    (note === null || isText(note, LONGEST_NOTE)) &&
    (painPresent === true || !tellsOfPain)
  )
}

/** What runners tell of their runs, and which run they are asked about. */
const routes: Routes = (api) => {
  const isAsked = (c: ServiceContext) => remindersOf(c.get('world')).get(userOf(c)) ?? true

  /** Tests meet the question only where they are about it: `POST /sample/sign-in {person, isAsked: true}`. */
  api.use('/sample/sign-in', async (c, next) => {
    const { person, isAsked: asks = false } = await c.req.json()
    const world = c.get('world')
    remindersOf(world).set(personNamed(world, person)!.id, asks)
    await next()
  })

  const reminders = '/user/training-reminder-preferences'
  api.get(reminders, requireUser, (c) => ok(c, { dailyFeedbackReminderEnabled: isAsked(c) }))
  api.put(reminders, requireUser, async (c) => {
    const { dailyFeedbackReminderEnabled } = await c.req.json()
    if (typeof dailyFeedbackReminderEnabled !== 'boolean') return refuse(c, 'invalid-request')
    remindersOf(c.get('world')).set(userOf(c), dailyFeedbackReminderEnabled)
    return ok(c, { dailyFeedbackReminderEnabled })
  })

  const promptOf = (c: ServiceContext, { item: { trainResult, summary } }: Activity): FeelingPrompt => ({
    promptEnabled: isAsked(c),
    trainResultId: trainResult.id,
    feedbackExists: feedbackOf(c.get('world')).has(trainResult.id),
    startTime: trainResult.date,
    name: trainResult.name,
    activityType: trainResult.activityType,
    distanceKm: summary?.distance ?? null,
    durationSeconds: parseDurationSeconds(summary?.exerciseTime),
  })
  const ownActivity = (c: ServiceContext, id: unknown) =>
    activityWithId(diaryOf(c.get('world'), userOf(c)), Number(id))

  api.get('/statistic/activity-feedback/prompt', requireUser, (c) => {
    const id = c.req.query('trainResultId')
    if (!id) {
      const newest = diaryOf(c.get('world'), userOf(c)).activities.at(-1)
      const today = todayOf(c.get('world'), userOf(c))
      const isRecent = newest && daysBetween(dayOf(newest), today) <= RECENT_DAYS
      return ok(c, isRecent ? promptOf(c, newest) : null)
    }
    const activity = ownActivity(c, id)
    return activity ? ok(c, promptOf(c, activity)) : fail(c, 404, 'train-result-not-found')
  })

  const ofActivity = '/statistic/activity-feedback/:id{[0-9]+}'
  api.get(ofActivity, requireUser, (c) => {
    const activity = ownActivity(c, c.req.param('id'))
    if (!activity) return fail(c, 404, 'train-result-not-found')
    return ok(c, feedbackOf(c.get('world')).get(activity.item.trainResult.id) ?? null)
  })
  api.put(ofActivity, requireUser, async (c) => {
    const told: unknown = await c.req.json()
    const activity = ownActivity(c, c.req.param('id'))
    if (!activity) return fail(c, 404, 'train-result-not-found')
    if (!isFeedback(told)) return refuse(c, 'invalid-request')
    const stored = { ...told, exists: true }
    feedbackOf(c.get('world')).set(activity.item.trainResult.id, stored)
    return ok(c, stored)
  })
}

export default routes
