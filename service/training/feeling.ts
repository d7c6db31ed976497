/*
 * Picks the activity that a runner is asked about, builds the data for that prompt, and validates
 * the answer. Reminder wishes are state of the world, kept by user id, while the activity comes
 * from the runner's diary and earlier answers come from the feedback store. The validator touches
 * none of this state and looks only at the body it is given.
 */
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
import { todayOf } from '../people.ts'
import { dayOf, type Activity } from '../runs/activity.ts'
import { worldPart, type World } from '../world.ts'
import { diaryOf } from './diary.ts'
import { feedbackByActivity } from './feedback.ts'

/** Asks how an activity felt, and checks the answer */

/** Whether somebody wants to be asked, by user id; everybody does by default. */
const reminders = worldPart('feeling-reminders', () => new Map<number, boolean>())

export const wantsFeelingReminder = (world: World, userId: number): boolean =>
  reminders(world).get(userId) ?? true

export const setFeelingReminder = (world: World, userId: number, asks: boolean) =>
  void reminders(world).set(userId, asks)

/**
 * Counts calendar days, both ends allowed: a run on the 10th is still asked about on the 12th, but
 * not on the 13th.
 */
const RECENT_DAYS = 2

/** The latest activity, if it is recent enough */
export function runToAskAbout(world: World, userId: number): Activity | null {
  // Relies on the diary keeping its activities oldest first. An empty diary gives undefined here,
  // which becomes null below.
  const newest = diaryOf(world, userId).activities.at(-1)
  return newest && daysBetween(dayOf(newest), todayOf(world, userId)) <= RECENT_DAYS ? newest : null
}

/**
 * The reminder wish is passed along as a field and doesn't suppress the prompt. Looking up earlier
 * feedback can make the store generate a sample runner's answers first.
 */
export const feelingPrompt = (
  world: World,
  userId: number,
  { item: { trainResult, summary } }: Activity,
): FeelingPrompt => ({
  promptEnabled: wantsFeelingReminder(world, userId),
  trainResultId: trainResult.id,
  feedbackExists: feedbackByActivity(world).has(trainResult.id),
  startTime: trainResult.date,
  name: trainResult.name,
  activityType: trainResult.activityType,
  distanceKm: summary?.distance ?? null,
  durationSeconds: parseDurationSeconds(summary?.exerciseTime),
})

const LONGEST_PLACE = 200
const LONGEST_NOTE = 2000

const ANSWERS = {
  completionFeeling: COMPLETION_FEELINGS,
  perceivedEffort: PERCEIVED_EFFORT_SCALE,
  painKind: PAIN_KIND_OPTIONS,
  painSeverity: PAIN_SEVERITY_OPTIONS,
  painImpact: PAIN_IMPACT_OPTIONS,
}
/**
 * Trimming serves only to refuse blank text; the length limit counts surrounding spaces too.
 */
const isText = (value: unknown, longest: number) =>
  typeof value === 'string' && value.trim() !== '' && value.length <= longest

export function isFeedback(body: unknown): body is ActivityFeedback {
  if (!isRecord(body)) return false
  const { painPresent, painLocations, illnessPresent, note } = body
  // Null stands for a question left unanswered and passes for each of these fields.
  const isKnown = Object.entries(ANSWERS).every(
    ([field, options]) => body[field] === null || options.some(({ value }) => value === body[field]),
  )
  const hasPlaces =
    Array.isArray(painLocations) && painLocations.every((place) => isText(place, LONGEST_PLACE))
  // An empty list of places is not null, so it counts as describing pain.
  const describesPain = [body.painKind, body.painSeverity, body.painImpact, painLocations].some(
    (answer) => answer !== null,
  )
  // Details of pain need painPresent to be true; with false or null, all four must be null. Pain
  // without details is accepted. Places and note must be present, if only as null, because
  // undefined fails both checks.
  return (
    isKnown &&
    [painPresent, illnessPresent].every((answer) => [true, false, null].includes(answer as boolean | null)) &&
    (painLocations === null || hasPlaces) &&
    (note === null || isText(note, LONGEST_NOTE)) &&
    (painPresent === true || !describesPain)
  )
}
