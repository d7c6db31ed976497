import { activityFeedbackApi, type ActivityFeedback } from '@/lib/api/activity-feedback'
import { injuriesKey } from '@/lib/api/injuries'
import { holdAnswer, useRead } from '@/lib/requests/read'
import { TRAINING, trainingKeys } from '@/lib/api/schedule'
import { bodyKey } from '@/lib/api/status'
import { useWrite } from '@/lib/requests/write'

/** What was told of a run. Whoever shows it, or asks for it, follows when it changes. */

const answersKey = (trainResultId: number) => trainingKeys.activity(trainResultId, 'feedback')
const promptsKey = [TRAINING, 'feeling-prompt']

export const useFeedback = (trainResultId: () => number) =>
  useRead(
    () => answersKey(trainResultId()),
    () => activityFeedbackApi.get(trainResultId()),
  )

/** Whether to ask about a run; null is the newest. */
export const useFeelingPrompt = (trainResultId: () => number | null, every?: number) =>
  useRead(
    () => [...promptsKey, trainResultId()],
    () => activityFeedbackApi.prompt(trainResultId() ?? undefined),
    { every },
  )

export function useFeedbackSaving(failed = '保存失败，请重试') {
  const { write, isSending, problem } = useWrite(activityFeedbackApi.save, {
    failed,
    quiet: true,
    needsRecord: true,
    touches: () => [promptsKey, bodyKey, injuriesKey],
  })
  /** Answers whether it arrived. */
  async function save(trainResultId: number, feedback: Omit<ActivityFeedback, 'exists'>): Promise<boolean> {
    const answer = await write(trainResultId, feedback)
    if (answer) await holdAnswer(answer.data, ...answersKey(trainResultId))
    return answer !== null
  }
  return { save, isSending, problem }
}
