import type { FeelingPrompt } from '@/lib/api/activity-feedback'
import { positiveNumberOrNull } from '@/lib/checks'
import { daysBetween, type DateKey } from '@/lib/time'
import { sportLabel } from '@/training/workout/sport'
import type { FeedbackForm } from './answers'

/** The guide asks how an activity felt, one question at a time: three, or seven if something hurt. */

export const FEEDBACK_STEPS = [
  'feeling',
  'effort',
  'pain',
  'painWhere',
  'painKind',
  'painSeverity',
  'painImpact',
] as const
export type FeedbackStep = (typeof FEEDBACK_STEPS)[number]

const STEPS_WITHOUT_PAIN = 3

export const feedbackStepCount = ({ painPresent }: Pick<FeedbackForm, 'painPresent'>): number =>
  painPresent ? FEEDBACK_STEPS.length : STEPS_WITHOUT_PAIN

/** Null after the last step */
export const nextFeedbackStep = (step: FeedbackStep, answers: Pick<FeedbackForm, 'painPresent'>) =>
  FEEDBACK_STEPS.slice(0, feedbackStepCount(answers))[FEEDBACK_STEPS.indexOf(step) + 1] ?? null

export const hasGuideAnswers = ({ completionFeeling, perceivedEffort, painPresent }: FeedbackForm): boolean =>
  [completionFeeling, perceivedEffort, painPresent].some((answer) => answer !== null)

const LAST_DAY_ASKED = 2

/**
 * Asks about an activity only on its own day and the two days after it. The day is taken from `startTime` as it is
 * written, whatever its time zone.
 */
export function shouldPromptFeedback(prompt: FeelingPrompt, today: DateKey): boolean {
  const day = /^\d{4}-\d\d-\d\d/.exec(prompt.startTime ?? '')?.[0]
  if (!prompt.promptEnabled || prompt.feedbackExists || !day) return false
  const age = daysBetween(day, today)
  return age >= 0 && age <= LAST_DAY_ASKED
}

/**
 * Describes an activity so that its runner recognises it; unknown figures are empty. The time is taken from `startTime`
 * as it is written, whatever its time zone.
 */
export function runFacts({ startTime, name, activityType, distanceKm, durationSeconds }: FeelingPrompt) {
  const seconds = positiveNumberOrNull(durationSeconds)
  return {
    time: /T(\d\d:\d\d)/.exec(startTime ?? '')?.[1] ?? '',
    title: name?.trim() || (activityType && sportLabel(activityType)) || '训练',
    km: positiveNumberOrNull(distanceKm)?.toFixed(1) ?? '',
    minutes: seconds ? `${Math.max(1, Math.round(seconds / 60))} 分钟` : '',
  }
}

/** 07:12 晨跑，10.0 公里 */
export function runPhrase(prompt: FeelingPrompt): string {
  const { time, title, km } = runFacts(prompt)
  return `${time} ${title}`.trim() + (km && `，${km} 公里`)
}
