import { computed } from 'vue'
import type { CorrectionStatus } from '@/lib/api/corrections'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import { cacheAnswer, useRead } from '@/lib/requests/read'
import { TRAINING_KEY } from '@/lib/api/schedule'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { useMessagePlace } from '../../messages/place'

interface Correction {
  id: number
  status?: CorrectionStatus
}

interface Options<Record extends Correction> {
  /** Each kind counts its own. */
  kind: 'laps' | 'heart-rate'
  correctionId: number
  activityId: number | null
  read: (id: number) => Promise<ApiEnvelope<Record>>
  apply: (id: number) => Promise<ApiEnvelope<Record>>
  discard: (id: number) => Promise<ApiEnvelope<Record>>
  revert: (id: number) => Promise<ApiEnvelope<Record>>
  failed: string
  texts: ErrorTexts
  told: { applied: () => string; reverted: string }
}

/** What a draft for the card: 待确认, 已应用, 已失效 */
const STATES = {
  DRAFT: { stage: 'open', state: '待确认' },
  APPLIED: { stage: 'done', state: '已应用' },
  REVERTED: { stage: 'past', state: '已失效' },
  DISCARDED: { stage: 'past', state: '已放弃' },
} as const

/**
 * A run that the coach would set right. Its state is the service's: what was done on another device, or by a try whose
 * answer got lost, is done here.
 */
export function useCorrection<Record extends Correction>(options: Options<Record>) {
  const { kind, correctionId, activityId, failed, texts, told } = options
  const place = useMessagePlace()
  const key = [TRAINING_KEY, 'coach-correction', kind, correctionId]
  /** What is said last of it stands in place of what was said before. */
  const notice = { id: key.join('-') }
  const { data: record, refetch } = useRead(key, () => options.read(correctionId), {
    when: () => !place.readOnly,
  })
  const known = computed(() => STATES[record.value?.status ?? 'DRAFT'] ?? STATES.DRAFT)
  const mayAct = computed(() => !place.readOnly && (record.value?.status ?? 'DRAFT') in STATES)

  const becoming = (status: CorrectionStatus) => ({
    failed,
    texts,
    needsRecord: true as const,
    onFailed: () => void refetch(),
    async findSent() {
      const answer = unwrapEnvelope(await options.read(correctionId))
      return answer.data.status === status && answer
    },
  })
  const applying = useWrite(options.apply, becoming('APPLIED'))
  const discarding = useWrite(options.discard, becoming('DISCARDED'))
  const reverting = useWrite(options.revert, becoming('REVERTED'))

  async function hold(answer: ApiEnvelope<Record> | null): Promise<boolean> {
    if (!answer) return false
    await cacheAnswer({ ...record.value, ...answer.data }, ...key)
    return true
  }
  const runChanged = () => invalidateTraining(activityId ? { activityId } : {})

  async function revert() {
    if (!(await hold(await reverting.write(correctionId)))) return
    toast.success(told.reverted, notice)
    void runChanged()
  }
  async function apply() {
    if (!(await hold(await applying.write(correctionId)))) return
    toast.success(told.applied(), notice)
    void runChanged()
  }
  async function discard() {
    if (await hold(await discarding.write(correctionId))) toast.success('已放弃草稿')
  }

  return {
    record,
    known,
    mayAct,
    apply,
    discard,
    revert,
    isBusy: computed(() => [applying, discarding, reverting].some(({ isSending }) => isSending.value)),
  }
}
