import { activityFeedbackApi, type ActivityFeedback } from '@/lib/api/activity-feedback'
import { mergeFields } from '@/lib/form'
import type { Delivery } from '@/lib/outbox'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { cacheAnswer, invalidate } from '@/lib/requests/read'
import { feedbackFromForm, formOf } from './answers'
import type { GuidedAnswers } from './guided-answers'
import { answersKey, keysWithFeedback } from './saving'

export const delivery: Delivery<GuidedAnswers, ActivityFeedback> = {
  async send({ trainResultId, answers, before }) {
    const stored = formOf(unwrapEnvelope(await activityFeedbackApi.get(trainResultId)).data)
    // These may arrive days later, so what was answered on another device stays, and only gaps are filled.
    const fromElsewhere = mergeFields(stored, before, formOf())
    const merged = mergeFields(fromElsewhere, formOf(), answers)
    return activityFeedbackApi.save(trainResultId, feedbackFromForm(merged))
  },
  async onArrived(feedback, { trainResultId }) {
    await cacheAnswer(feedback, ...answersKey(trainResultId))
    for (const key of keysWithFeedback) void invalidate(...key)
  },
  failed: '已答内容保存失败',
  endsRefused: true,
}
