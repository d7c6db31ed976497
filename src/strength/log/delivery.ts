import { strengthConditioningApi } from '@/lib/api/strength'
import { isSame } from '@/lib/form'
import { openPage } from '@/lib/navigation'
import type { OutboxDelivery } from '@/lib/outbox'
import { randomUuidV4 } from '@/lib/random-uuid'
import { answerWith, dataOf, type ApiEnvelope } from '@/lib/requests/envelope'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { findLibraryExercise } from '../library/load'
import type { StrengthLogDraft } from './draft'
import { buildStrengthLogPayload, verifyExerciseIdentity } from './payload'

interface Logged {
  trainResultId?: number | null
  alreadyThere?: boolean
}

async function logSession(draft: StrengthLogDraft): Promise<ApiEnvelope<Logged>> {
  const identities = await Promise.all(
    draft.exercises.map((exercise) => verifyExerciseIdentity(exercise, findLibraryExercise)),
  )
  const answer = await strengthConditioningApi.log(buildStrengthLogPayload(draft, identities))
  // An answer without `data` doesn't prove that the service has stored the log.
  if (answer.code === 200 && !answer.data) throw new Error('')
  return answer
}

const delivery: OutboxDelivery<StrengthLogDraft, Logged> = {
  send: logSession,
  async findSent(sent, wanted) {
    const { recorded, trainResultId: id } = await dataOf(strengthConditioningApi.draftStatus(sent.draftId))
    if (!recorded) return null
    if (isSame(sent, wanted)) return answerWith({ trainResultId: id })
    // An earlier version was stored, and the runner may not be there to say which one is right. So the changed one
    // becomes a log of its own.
    wanted.draftId = randomUuidV4()
    toast.message('改之前的那条也存上了，多余的可以删掉', {
      duration: 10_000,
      action: id === null ? undefined : { label: '去看看', onClick: () => openPage('activity', { id }) },
    })
    return null
  },
  onArrived({ trainResultId, alreadyThere }, { date }) {
    // With the id, how the session felt is read again, too: the log may answer for one that a watch recorded.
    void invalidateTraining({ days: [date], activityId: trainResultId ?? undefined })
    toast.success(alreadyThere ? '该记录已存在' : '已保存')
  },
  failed: '力量记录没存上',
}
export default delivery
