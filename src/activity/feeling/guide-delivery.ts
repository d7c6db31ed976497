/*
 * Delivers queued answers from the guide by merging them with what the service holds at that
 * moment. `send` reads, merges and saves; `onArrived` then brings the cache up to date.
 */
import { activityFeedbackApi, type ActivityFeedback } from '@/lib/api/activity-feedback'
import { mergeFields } from '@/lib/form'
import type { OutboxDelivery } from '@/lib/outbox'
import { dataOf } from '@/lib/requests/envelope'
import { cacheAnswer, invalidate } from '@/lib/requests/read'
import { feedbackFormOf, feedbackFromForm } from './answers'
import type { GuidedAnswers } from './guided-answers'
import { feedbackKey, keysWithFeedback } from './saving'

export const delivery: OutboxDelivery<GuidedAnswers, ActivityFeedback> = {
  async send({ trainResultId, answers, before }) {
    const stored = feedbackFormOf(await dataOf(activityFeedbackApi.get(trainResultId)))
    // The guide's answers may arrive days later, so what was answered elsewhere meanwhile stays.
    const sentBefore = feedbackFormOf(feedbackFromForm(before))
    // Blanks each stored answer that equals what the guide sent before, so only answers from
    // elsewhere remain to win over the new ones.
    const fromElsewhere = mergeFields(stored, sentBefore, feedbackFormOf())
    const merged = mergeFields(fromElsewhere, feedbackFormOf(), answers)
    // Two reports of pain may be about different places, so they aren't mixed.
    const { painPresent, painPlaces, painKind, painSeverity, painImpact } = fromElsewhere
    // If pain was answered elsewhere, all five fields come from there; otherwise this is false,
    // and spreading it adds nothing.
    const pain = painPresent !== null && { painPresent, painPlaces, painKind, painSeverity, painImpact }
    return activityFeedbackApi.save(trainResultId, feedbackFromForm({ ...merged, ...pain }))
  },
  async onArrived(feedback, { trainResultId }) {
    await cacheAnswer(feedback, ...feedbackKey(trainResultId))
    for (const key of keysWithFeedback) void invalidate(...key)
  },
  failed: '已答内容保存失败',
  endsRefused: true,
}
