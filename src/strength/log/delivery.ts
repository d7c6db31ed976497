import { scheduleApi } from '@/lib/api/schedule'
import { strengthConditioningApi } from '@/lib/api/strength'
import { isSame } from '@/lib/form'
import type { Delivery } from '@/lib/outbox'
import { randomUuidV4 } from '@/lib/random-uuid'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { toast } from '@/lib/toast'
import { trainingChanged } from '@/training/reading'
import { findLibraryExercise } from '../library/load'
import type { StrengthLogDraft } from './draft'
import { buildStrengthLogPayload, verifyExerciseIdentity } from './payload'

interface Logged {
  alreadyThere?: boolean
}

async function logSession(draft: StrengthLogDraft): Promise<ApiEnvelope<Logged>> {
  const identities = await Promise.all(
    draft.exercises.map((exercise) => verifyExerciseIdentity(exercise, findLibraryExercise)),
  )
  const answer = await strengthConditioningApi.log(buildStrengthLogPayload(draft, identities))
  // An answer without a record may be anybody's.
  if (answer.code === 200 && !answer.data) throw new Error('')
  return answer
}

/**
 * An earlier try was stored, and the runner has gone on correcting: it makes way for what stands here now, unless a
 * watch recorded more than these sets.
 */
async function replaceStored(id: number | null, wanted: StrengthLogDraft) {
  const stored = id === null ? null : unwrapEnvelope(await scheduleApi.getTrainResultById(id)).data
  wanted.draftId = randomUuidV4()
  if (stored?.trainResult.data?.length) throw new Error('该记录已存在')
  if (stored) unwrapEnvelope(await scheduleApi.deleteTrainData(stored.trainResult.id))
}

const delivery: Delivery<StrengthLogDraft, Logged> = {
  send: logSession,
  async findLost(sent, wanted) {
    const { recorded, trainResultId } = unwrapEnvelope(
      await strengthConditioningApi.draftStatus(sent.draftId),
    ).data
    if (!recorded) return null
    if (isSame(sent, wanted)) return { code: 200, data: {} }
    await replaceStored(trainResultId, wanted)
    return null
  },
  onArrived({ alreadyThere }, { date }) {
    void trainingChanged({ days: [date] })
    toast.success(alreadyThere ? '该记录已存在' : '已保存')
  },
  failed: '力量记录没存上',
}
export default delivery
