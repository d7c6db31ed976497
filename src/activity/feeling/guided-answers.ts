import type { ActivityFeedback } from '@/lib/api/activity-feedback'
import { defineOutboxKind } from '@/lib/outbox'
import type { FeedbackForm } from './answers'

export interface GuidedAnswers {
  trainResultId: number
  answers: FeedbackForm
  /** The answers that the guide had already sent */
  before: FeedbackForm
}

/** Answers from the guide are sent even if the runner leaves it half way or closes the app. */
export const guidedAnswers = defineOutboxKind<GuidedAnswers, ActivityFeedback>(
  'guided-answers',
  async () => (await import('./guide-delivery')).delivery,
)
