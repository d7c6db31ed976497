import { activityFeedbackApi } from '@/lib/api/activity-feedback'
import { injuriesKey } from '@/lib/api/injuries'
import { mergeFields, type Form } from '@/lib/form'
import { dataOf } from '@/lib/requests/envelope'
import { cacheAnswer, useRead } from '@/lib/requests/read'
import { TRAINING_KEY, trainingKeys } from '@/lib/api/schedule'
import { bodyKey } from '@/lib/api/status'
import { useWrite } from '@/lib/requests/write'
import { feedbackFormOf, feedbackFromForm, type FeedbackForm } from './answers'

/** Reads and saves the feedback on an activity. */

export const feedbackKey = (trainResultId: number) => trainingKeys.activity(trainResultId, 'feedback')
export const feelingPromptsKey = [TRAINING_KEY, 'feeling-prompt']
/** Cache keys of what else changes with an activity's feedback */
export const keysWithFeedback = [feelingPromptsKey, bodyKey, injuriesKey]

export const useFeedback = (trainResultId: () => number) =>
  useRead(
    () => feedbackKey(trainResultId()),
    () => activityFeedbackApi.get(trainResultId()),
    { mayBeNone: true },
  )

/** Whether to ask how an activity felt; null means the latest one. */
export const useFeelingPrompt = (trainResultId: () => number | null, every?: number) =>
  useRead(
    () => [...feelingPromptsKey, trainResultId()],
    () => activityFeedbackApi.prompt(trainResultId() ?? undefined),
    { mayBeNone: true, every },
  )

const FIELD_NAMES: Partial<Record<keyof FeedbackForm, string>> = {
  completionFeeling: '完成感受',
  perceivedEffort: '体感强度',
  painPresent: '有没有疼痛',
  note: '备注',
}

/** Answers that were saved elsewhere meanwhile are kept, unless the same question was answered here. */
export function useFeedbackSaving({
  failed = '保存失败，请重试',
  form,
}: {
  failed?: string
  /** A form that shows the stored answers. Before it overwrites an answer that also changed elsewhere, it asks. */
  form?: Form<FeedbackForm>
} = {}) {
  const { write, isSending, problem } = (form ?? { useWrite }).useWrite(
    (trainResultId: number, answers: FeedbackForm) =>
      activityFeedbackApi.save(trainResultId, feedbackFromForm(answers)),
    {
      failed,
      quiet: true,
      needsRecord: true,
      touches: () => keysWithFeedback,
      async overLatest(trainResultId, answers) {
        const stored = feedbackFormOf(await dataOf(activityFeedbackApi.get(trainResultId)))
        if (!form) return [trainResultId, mergeFields(answers, feedbackFormOf(), stored)]
        return (await form.resolveConflicts(stored, FIELD_NAMES)) ? [trainResultId, form.values] : null
      },
    },
  )
  /** Resolves to true if the answers arrived */
  async function save(trainResultId: number, answers: FeedbackForm): Promise<boolean> {
    const answer = await write(trainResultId, answers)
    if (answer) await cacheAnswer(answer.data, ...feedbackKey(trainResultId))
    return answer !== null
  }
  return { save, isSending, problem }
}
